#pragma once

#include <cstdint>

namespace orvessa {

// A player's rights in a clan.
struct ClanAuthority {
  std::int32_t ownerId = 0, clanId = 0, pledgeType = 0;
  std::int32_t privileges = 0;  // bits of ClanPrivilege
  bool leader = false;

  bool Allows(std::int32_t privilege) const { return clanId >= 1 && (leader || (privilege & privileges) != 0); }
  bool Same(const ClanAuthority* other) const { return other && *this == *other; }
  bool operator==(const ClanAuthority&) const = default;
};

}  // namespace orvessa
