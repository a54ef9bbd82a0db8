#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

namespace orvessa {

// The actors that were once seen in connection with an object: the riders of a ship, or those who aim at a target.
// Entries are never removed singly, so callers must check that an entry still holds, and the owner rebuilds the index
// when it is crowded.
class IdIndex {
 public:
  void Add(std::int32_t object, std::int32_t actor);
  void Clear();
  bool IsCrowded() const { return entries - rebuiltWith >= CrowdedAt; }
  // Called after a rebuild: the present entries are all valid, and do not count as crowding however many they are.
  void Rebuilt() { rebuiltWith = entries; }

  // Visits the object's actors in the order in which they were added. `visit` must not change the index.
  template <class Visit>
  void ForEach(std::int32_t object, Visit visit) const {
    const auto found = lists.find(object);
    if (found == lists.end()) return;
    for (const std::int32_t actor : found->second) visit(actor);
  }
  void Forget(std::int32_t object);

 private:
  using Lists = std::unordered_map<std::int32_t, std::vector<std::int32_t>>;
  static constexpr std::ptrdiff_t CrowdedAt = 4096;

  Lists lists;
  std::vector<Lists::node_type> spare;  // emptied lists with their memory
  std::ptrdiff_t entries = 0, rebuiltWith = 0;
};

}  // namespace orvessa
