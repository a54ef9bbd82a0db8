#pragma once

#include <map>

#include "sandbox/world/feature.h"

namespace orvessa::sandbox {

// The players' items. Every change is sent to the owner.
class Bag final : public Feature {
 public:
  static constexpr std::int32_t Money = 57;

  explicit Bag(World& world);

  static std::int64_t Count(const Actor& player, std::int32_t itemId);
  // Returns an item that the player carries but does not wear, else null.
  static const InventoryItem* Loose(const Actor& player, std::int32_t objectId);
  void Give(Actor& player, std::int32_t itemId, std::int64_t count = 1);
  // Gives a particular item, including its enchantment. Stacks are joined, and wearable items are given one by one.
  void Receive(Actor& player, InventoryItem item);
  // Gives the contents of a box of that kind, and returns them. The caller removes the box itself.
  std::map<std::int32_t, std::int64_t> GiveContents(Actor& player, std::int32_t boxId);
  // Returns false, and takes nothing, when the player has fewer.
  bool Take(Actor& player, std::int32_t itemId, std::int64_t count = 1);
  // Takes from one stack or one piece that is not worn. Returns what was taken, including its enchantment, or nothing
  // when there is less.
  std::optional<InventoryItem> TakeFrom(Actor& player, std::int32_t objectId, std::int64_t count);
  // Puts on an item that he carries, and takes off what is in its way. Returns false for what cannot be worn.
  bool Wear(Actor& player, std::int32_t objectId);
  // Changes an item's properties, such as its enchantment or augmentation, but not its kind.
  void Rework(Actor& player, std::int32_t objectId, const std::function<void(InventoryItem&)>& change);
  // Removes the item, even if it is worn.
  void Destroy(Actor& player, std::int32_t objectId);
  // Takes off everything that is worn on any of these body parts.
  void TakeOff(Actor& player, std::uint64_t bodyParts);
  // Returns the record of an item in a bag. Wearable items are not stacked.
  static InventoryItem Record(std::int32_t objectId, std::int32_t itemId, std::int64_t count);

  void Entered(Actor& player) override;

  // Sets what happens when a player uses the item. Using it does not remove it.
  void OnUse(std::int32_t itemId, std::function<void(Actor& player)> use) { uses[itemId] = std::move(use); }
  // Uses an item that cannot be worn. Returns false when it has no use now.
  std::function<bool(Actor& player, std::int32_t itemId)> consume;

 private:
  void Use(Request request);
  // Puts on the item, and first gives it to a player who has none.
  void WearOneOf(Actor& player, std::int32_t itemId);
  void Change(Actor& player, std::uint64_t bodyParts, std::int32_t objectId);

  std::map<std::int32_t, std::function<void(Actor&)>> uses;
  // Last object id of a used-up stack, by player and item. The next stack gets the same id, and so keeps its place on
  // the shortcut bar.
  std::map<std::pair<std::int32_t, std::int32_t>, std::int32_t> usedUp;
};

}  // namespace orvessa::sandbox
