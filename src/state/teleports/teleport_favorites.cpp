/*
 * Replaces the favourite destinations with those of a server packet once the whole packet has been
 * checked. Reset marks the list as unknown, which differs from a known list that is empty.
 */
#include "state/teleports/teleport_favorites.h"

#include <unordered_set>

#include "state/packet_checks.h"

namespace orvessa {

bool TeleportFavorites::Apply(ByteSpan packet) {
  if (PacketKey(packet) != TeleportOpcode::Favorites) return false;
  WireReader reader = BodyOf(packet);
  Demand(reader.C() <= 1, "Teleport favourites flag");
  const int count = reader.Count(MaximumIds);
  // Three ids need exactly 12 bytes.
  Demand(reader.Remaining() == 4 * count, "Teleport favourites length");
  std::vector<std::int32_t> next;
  std::unordered_set<std::int32_t> seen;
  for (int i = 0; i < count; ++i) {
    const std::int32_t id = reader.D();
    Demand(id >= 0, "Teleport favourite id");
    // The first occurrence keeps its place: 5, 9, 5 becomes 5, 9.
    if (seen.insert(id).second) next.push_back(id);
  }
  ids = std::move(next);
  known = true;
  ++revision;
  return true;
}

void TeleportFavorites::Reset() {
  ids.clear();
  known = false;
  ++revision;
}

}  // namespace orvessa
