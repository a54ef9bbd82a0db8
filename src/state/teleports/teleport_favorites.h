#pragma once

#include <cstdint>
#include <vector>

#include "state/opcodes.h"

namespace orvessa {

struct TeleportOpcode {
  enum : int { Favorites = Extended(0x266) };
};

// The destinations that the server keeps as the character's favourites.
class MainTeleportFavorites {
 public:
  static constexpr int MaximumIds = 4096;

  // Whether the packet belonged here. After a DataError nothing has changed.
  bool Apply(ByteSpan packet);
  void Reset();

  const std::vector<std::int32_t>& Ids() const { return ids; }  // as the server lists them, each once
  bool Known() const { return known; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const MainTeleportFavorites&) const = default;

 private:
  std::vector<std::int32_t> ids;
  bool known = false;
  std::int64_t revision = 0;
};

}  // namespace orvessa
