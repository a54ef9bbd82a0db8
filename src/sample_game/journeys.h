#pragma once

#include <span>

#include "sample_game/places.h"

// Quests, destinations, raid bosses and hunting grounds.
namespace orvessa::sample {

struct QuestStage {
  Text title, description, target;
  Point at;
  bool teleport = false;     // the server offers a teleport to it
  int beast = 0, kills = 0;  // number of kills; without a beast the player talks to the giver
};

struct Quest {
  int id, minLevel, maxLevel;  // `maxLevel` 0: no limit
  int after;                   // the quest that must be done before; 0: none
  int giver;                   // template id of a townsman
  Text title, intro, requirement;
  Text offer, reminder, thanks;  // lines of the giver
  Text rumour;                   // how Kort mentions the quest; empty for his own
  std::span<const QuestStage> stages;
  int reward;  // in ostra
};

std::span<const Quest> TownQuests();
// Returns null for an unknown id.
const Quest* FindQuest(int id);

struct Destination {
  int id, price, minLevel, maxLevel;  // `minLevel` 0: for everybody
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
  int destination;  // id of the destination next to it
  Text name, place;
};

std::span<const RaidBoss> RaidBosses();

// A hunting ground that each player may use for a limited time.
struct TimedGround {
  int id, minLevel, maxLevel;
  int minutes;  // for each day or week
  bool daily;
  int fee;  // in ostra
  Point at;
  Text name;
};

std::span<const TimedGround> TimedGrounds();

}  // namespace orvessa::sample
