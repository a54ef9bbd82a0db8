#pragma once

#include <cstdint>

namespace orvessa {

// A player's rights in a clan.
struct MainClanAuthority {
  std::int32_t ownerId = 0, clanId = 0, pledgeType = 0;
  std::int32_t privileges = 0;  // bits of MainClanPrivilege
  bool leader = false;

  bool Allows(std::int32_t privilege) const { return clanId >= 1 && (leader || (privilege & privileges) != 0); }
  bool Same(const MainClanAuthority* other) const { return other && *this == *other; }
  bool operator==(const MainClanAuthority&) const = default;
};

}  // namespace orvessa
