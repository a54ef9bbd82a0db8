#pragma once

#include <cstdint>
#include <map>
#include <optional>

#include "state/inventory/inventory_records.h"

namespace orvessa {

// Turns the server's notices of an item's reuse into deadlines. Times are monotonic seconds; one that is not finite
// throws ArgumentError.
class InventoryItemCooldowns {
 public:
  static constexpr std::size_t MaximumEntries = 4096;
  struct Running {
    double left, length;
  };

  // `ageSeconds`: how long the notice has waited.
  void Observe(const ItemCooldown& value, double now, double ageSeconds);
  // Without a `reuseGroup`, the group last announced for the item is used.
  std::optional<Running> Progress(std::int32_t itemId, std::optional<std::int32_t> reuseGroup, double now) const;
  // Returns the remaining time in whole seconds, rounded up.
  int Remaining(std::int32_t itemId, std::optional<std::int32_t> reuseGroup, double now) const;
  void Reset() { *this = {}; }

  std::size_t TrackedDeadlines() const { return deadlines.size(); }
  std::size_t TrackedItems() const { return itemKeys.size(); }

 private:
  using Key = std::pair<bool, std::int32_t>;  // true with a group's id, false with an item's id
  struct Deadline {
    double at, length;
  };

  static Key KeyOf(std::int32_t itemId, std::int32_t group) { return {group >= 0, group >= 0 ? group : itemId}; }
  void MakeRoomForDeadline(double now);
  void MakeRoomForItem(double now);

  std::map<Key, Deadline> deadlines;
  std::map<std::int32_t, Key> itemKeys;
};

}  // namespace orvessa
