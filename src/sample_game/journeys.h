#pragma once

#include <span>

#include "sample_game/places.h"

// Quests, destinations, raid bosses and hunting grounds.
namespace orvessa::sample {

struct QuestStage {
  Text title, description, target;
  Point at;
  bool teleport = false;     // the server takes one there
  int beast = 0, kills = 0;  // without a beast the giver is to be told
};

struct Quest {
  int id, minLevel, maxLevel;  // a highest level of 0: none
  int after;                   // the quest that must be done before; 0: none
  int giver;                   // a townsman
  Text title, intro, requirement;
  Text offer, reminder, thanks;  // what its giver says
  std::span<const QuestStage> stages;
  int reward;  // in ostra
};

std::span<const Quest> TownQuests();
// Null for an id that the game does not have.
const Quest* FindQuest(int id);
// Where a townsman stands.
Point PlaceOfTownsman(int templateId);

struct Destination {
  int id, price, minLevel, maxLevel;  // a least level of 0: for everybody
  Point at;
  Text name;
  bool town = false;
};

struct DestinationGroup {
  int id;
  Text name;
  std::span<const Destination> places;
};

inline constexpr int FreeTeleportLevel = 10;
std::span<const DestinationGroup> DestinationGroups();
const Destination* FindDestination(int id);

struct RaidBoss {
  int id, level;
  int respawnHours, spreadHours;
  Point at;
  int destination;  // next to it
  Text name, place;
};

std::span<const RaidBoss> RaidBosses();

// A ground that lets each player in for a time.
struct TimedGround {
  int id, minLevel, maxLevel;
  int minutes;  // a day or a week
  bool daily;
  int fee;  // in ostra
  Point at;
  Text name;
};

std::span<const TimedGround> TimedGrounds();

}  // namespace orvessa::sample
