#pragma once

#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "state/inventory/inventory_item.h"
#include "state/lobby/character_slot.h"
#include "state/messages/system_message.h"
#include "state/world/world_entity.h"

namespace orvessa::sandbox {

// An actor in the world, as the server knows it. Times are seconds on the servers' clock.
struct Actor {
  enum class Role { Player, Townsman, Guard, Beast, Pet };

  std::int32_t Id() const { return body.objectId; }
  // Sends a packet to the actor's client, if it has one.
  void Tell(const Bytes& packet) const {
    if (tell) tell(packet);
  }
  void Tell(std::int32_t messageId, std::vector<SystemMessageArgument> arguments = {}) const;

  // The action to perform as soon as the actor is close enough to another actor or to a place.
  struct Errand {
    std::int32_t targetId;
    std::optional<WorldPosition> place;
    double reach;
    std::function<void(Actor& self, Actor& other)> then;
  };

  Role role = Role::Player;
  WorldEntity body;
  WorldPosition home;
  // While the actor moves: where and when it left for the body's destination.
  WorldPosition origin;
  double leftAt = 0;
  std::optional<WorldPosition> goal;    // end of its current way, after this leg or more
  std::optional<WorldPosition> onward;  // next destination after `goal`, around an obstacle
  std::optional<Errand> errand;
  double castingUntil = 0;    // also while stunned
  std::int32_t targetId = 0;  // the selected actor
  std::int32_t foeId = 0;     // the actor that it fights
  double busyUntil = 0;       // time of its next blow, movement or return from death

  // Players only.
  std::int32_t partnerId = 0;  // the townsman whom he has talked to last
  bool watches = false;        // watches from a place where he can do nothing else
  std::function<void(const Bytes&)> tell;
  std::vector<InventoryItem> items;
  std::vector<std::pair<std::int32_t, std::string>> siblings;  // the other characters of his account
  std::map<int, int> learnedSkills;  // levels taught by a mentor, if higher than the player's own
  std::map<int, int> skillSteps;     // the sub-levels of his enchanted skills
};

// Creates a player with the stats of his level and a traveller's items.
Actor PlayerFrom(const CharacterSlot& character);
// Sets attack and defence according to the actor's level and equipment.
void FitFigures(Actor& actor);
// Sets the points, attack and defence that belong to the player's level.
void GrowWithLevel(Actor& player);
// Returns the packet that describes the actor to others when they first see it.
Bytes InfoPacket(const Actor& actor);
Bytes HealthPacket(const WorldEntity& body);
inline SystemMessageArgument NumberArgument(std::int64_t number) {
  return {.type = SystemMessageArgument::LongNumber, .number = number};
}

}  // namespace orvessa::sandbox
