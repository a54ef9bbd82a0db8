#pragma once

#include <cstdint>
#include <vector>

#include "state/opcodes.h"

namespace orvessa {

struct TeleportOpcode {
  enum : int { Favorites = Extended(0x266) };
};

// The destinations that the server keeps as the character's favourites.
class TeleportFavorites {
 public:
  static constexpr int MaximumIds = 4096;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  void Reset();

  const std::vector<std::int32_t>& Ids() const { return ids; }  // in the server's order, without duplicates
  bool Known() const { return known; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const TeleportFavorites&) const = default;

 private:
  std::vector<std::int32_t> ids;
  bool known = false;
  std::int64_t revision = 0;
};

}  // namespace orvessa
