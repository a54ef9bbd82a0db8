#pragma once

#include <array>
#include <functional>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

struct ActorState;
struct WorldEntity;
class WorldState;

// The four actors that are offered as targets without a tap. Close ones come first, the others by their distance, which
// counts double to the side and triple behind the view. Ranges are in the server's units.
class NearbyTargetSelection {
 public:
  static constexpr int MaximumTargets = 4;
  static constexpr double InteractionRange = 100, MonsterRange = 900, CloseRange = 150;

  void Select(const WorldState& world, const ActorState& actors, Vec3 viewForward);
  int Count() const { return count; }
  // Throws RangeError unless `rank` is from 0 to Count() - 1.
  int IdAt(int rank) const;
  // Returns the best monster that is usable; 0 without one.
  int FirstMonster(const std::function<bool(int)>& usable) const;

  // These return false for a missing actor.
  static bool Monster(const WorldEntity* actor);
  static bool Listable(const WorldEntity* player, const WorldEntity* actor);
  static bool InRange(const WorldEntity* player, const WorldEntity* actor);
  static bool InSelectionRange(const WorldEntity* player, const WorldEntity* actor);

 private:
  struct Candidate {
    bool far;
    double score;
    int id;
    bool monster;
    auto operator<=>(const Candidate&) const = default;
  };

  std::array<Candidate, MaximumTargets> candidates{};
  int count = 0;
};

struct CombatTargeting {
  static constexpr double NextTargetRadius = 1200;

  // Returns the next farther monster in sight after the current target; after the farthest, the nearest. 0 without one.
  static int Next(const WorldState& world, const ActorState& actors, int currentTarget,
                  const std::function<bool(int)>& inSight);
};

}  // namespace orvessa
