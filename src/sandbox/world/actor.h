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

// Somebody in the world, as the server knows them. Times are seconds on the servers' clock.
struct Actor {
  enum class Role { Player, Townsman, Guard, Beast, Pet };

  std::int32_t Id() const { return body.objectId; }
  // To its client, if it has one.
  void Tell(const Bytes& packet) const {
    if (tell) tell(packet);
  }
  void Tell(std::int32_t messageId, std::vector<SystemMessageArgument> arguments = {}) const;

  // What it will do when it has come near somebody, or near a place.
  struct Errand {
    std::int32_t targetId;
    std::optional<WorldPosition> place;
    double reach;
    std::function<void(Actor& self, Actor& other)> then;
  };

  Role role = Role::Player;
  WorldEntity body;
  WorldPosition home;
  // While it moves, it has left `origin` at that time for the body's destination.
  WorldPosition origin;
  double leftAt = 0;
  std::optional<WorldPosition> goal;    // where its way ends, after this leg or more
  std::optional<WorldPosition> onward;  // where it goes from there, past what stands between
  std::optional<Errand> errand;
  double castingUntil = 0;    // or stunned
  std::int32_t targetId = 0;  // whom it has selected
  std::int32_t foeId = 0;     // whom it fights
  double busyUntil = 0;       // its next blow, whim or rebirth

  // Players only.
  bool watches = false;  // from a place where he can do nothing else
  std::function<void(const Bytes&)> tell;
  std::vector<InventoryItem> items;
  std::vector<std::pair<std::int32_t, std::string>> siblings;  // the other characters of his account
  std::map<int, int> learnedSkills;  // their levels, where a mentor has taught him more than he had
  std::map<int, int> skillSteps;     // the sub-levels of his enchanted skills
};

// With the stats of its level and a traveller's things.
Actor PlayerFrom(const CharacterSlot& character);
// Attack and defence: those of its level and of what it wears.
void FitFigures(Actor& actor);
// What a player's level gives him: his points, and his figures.
void GrowWithLevel(Actor& player);
// What others are told about it when they first see it.
Bytes InfoPacket(const Actor& actor);
Bytes HealthPacket(const WorldEntity& body);
inline SystemMessageArgument NumberArgument(std::int64_t number) {
  return {.type = SystemMessageArgument::LongNumber, .number = number};
}

}  // namespace orvessa::sandbox
