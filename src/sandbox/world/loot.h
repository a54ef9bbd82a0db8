#pragma once

#include <map>

#include "sandbox/world/feature.h"
#include "state/world/world_lifecycle.h"

namespace orvessa::sandbox {

// Experience needed from this level to the next.
constexpr std::int64_t ExperienceOfLevel(int level) { return 200 * level; }

// Items on the ground, and the player's rewards for a beast that he has killed.
class Loot final : public Feature {
 public:
  explicit Loot(World& world);

  // `discardedBy` is the player who has thrown the item away; 0 for loot.
  void Drop(const Actor& source, const InventoryItem& item, std::int32_t discardedBy = 0);
  // The player walks to the item and takes it. Returns false when there is no item with that id.
  bool PickUp(Actor& player, std::int32_t objectId);
  // Leaves what the player himself has thrown away, unless he has tried to pick it up again.
  bool PickUpNearest(Actor& player, double reach);

  void Entered(Actor& player) override;
  void Tick() override;
  void Died(Actor& victim, Actor* killer) override;

 private:
  struct Lying {
    GroundItem item;
    InventoryItem content;  // what its taker gets
    double until;
    std::int32_t discardedBy = 0, claimedBy = 0;
  };

  static bool CanReach(const Actor& player, const GroundItem& thing);
  void Take(Actor& taker, const Lying& thing);

  void GainExperience(Actor& player, std::int64_t amount);

  std::map<std::int32_t, Lying> lying;
};

}  // namespace orvessa::sandbox
