/*
 * Tells which drops are near enough to pick up, and collects the nearest few in a sorted array of
 * fixed size.
 */
#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "state/world/world_lifecycle.h"

namespace orvessa {

inline constexpr int GroundItemPickupRange = 300;  // server units

inline bool IsGroundItemInPickupRange(WorldPosition player, WorldPosition item) {
  return SquaredDistance(player, item) <= GroundItemPickupRange * GroundItemPickupRange;
}

// Keeps the nearest of the items that it is offered. At equal distance, the smaller id comes first.
template <std::size_t Capacity>
class NearestDrops {
 public:
  struct Entry {
    double squaredDistance;
    int objectId;
    // Compares in the order of the fields, so the distance must stay before the id.
    auto operator<=>(const Entry&) const = default;
  };

  void Offer(const Entry& entry) {
    if (count == Capacity && !(entry < entries.back())) return;
    count = std::min(count + 1, Capacity);
    const auto last = entries.begin() + count - 1;
    *last = entry;
    // Moves the new last entry to its place: 10, 30 and then 20 become 10, 20, 30. In a full array
    // it has overwritten the farthest.
    std::rotate(std::upper_bound(entries.begin(), last, entry), last, last + 1);
  }

  std::span<const Entry> Sorted() const { return std::span(entries).first(count); }
  bool Contains(int objectId) const { return std::ranges::count(Sorted(), objectId, &Entry::objectId) > 0; }

 private:
  std::array<Entry, Capacity> entries{};
  std::size_t count = 0;
};

}  // namespace orvessa
