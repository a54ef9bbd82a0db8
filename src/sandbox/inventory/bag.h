#pragma once

#include <map>

#include "sandbox/world/feature.h"

namespace orvessa::sandbox {

// What the players carry. Every change is told to its owner.
class Bag final : public Feature {
 public:
  static constexpr std::int32_t Money = 57;

  explicit Bag(World& world);

  static std::int64_t Count(const Actor& player, std::int32_t itemId);
  // What he carries and does not wear; null otherwise.
  static const InventoryItem* Loose(const Actor& player, std::int32_t objectId);
  void Give(Actor& player, std::int32_t itemId, std::int64_t count = 1);
  // The same with a thing as it is, with its enchantment. Stacks join.
  void Receive(Actor& player, InventoryItem item);
  // What comes out of a box of that kind. The box itself is taken elsewhere.
  std::map<std::int32_t, std::int64_t> GiveContents(Actor& player, std::int32_t boxId);
  // False, and nothing is taken, when he has fewer.
  bool Take(Actor& player, std::int32_t itemId, std::int64_t count = 1);
  // The same from one stack or piece, which he does not wear.
  bool TakeFrom(Actor& player, std::int32_t objectId, std::int64_t count);
  // Puts on an item that he carries, and takes off what is in its way. False for what cannot be worn.
  bool Wear(Actor& player, std::int32_t objectId);
  // Its enchantment, its augmentation: what makes no other item of it.
  void Rework(Actor& player, std::int32_t objectId, const std::function<void(InventoryItem&)>& change);
  // Also what he wears.
  void Destroy(Actor& player, std::int32_t objectId);
  // Whatever he wears on any of these body parts.
  void TakeOff(Actor& player, std::uint64_t bodyParts);
  // As it is in a bag: one for each piece of what can be worn, else a stack.
  static InventoryItem Record(std::int32_t objectId, std::int32_t itemId, std::int64_t count);

  void Entered(Actor& player) override;

  // What happens when he uses it; it is not taken from him.
  void OnUse(std::int32_t itemId, std::function<void(Actor& player)> use) { uses[itemId] = std::move(use); }
  // Uses what cannot be worn. False for what has no use now.
  std::function<bool(Actor& player, std::int32_t itemId)> consume;

 private:
  void Use(Request request);
  // Gives it to him first, unless he has one.
  void WearOneOf(Actor& player, std::int32_t itemId);
  void Change(Actor& player, std::uint64_t bodyParts, std::int32_t objectId);

  std::map<std::int32_t, std::function<void(Actor&)>> uses;
  // By player and item: the last stack of it. The next one takes its id, and so its place on the bar.
  std::map<std::pair<std::int32_t, std::int32_t>, std::int32_t> usedUp;
};

}  // namespace orvessa::sandbox
