/*
 * Names the rights in a clan as single-bit masks, to be combined with `|` and tested with `&`.
 */
#pragma once

#include <cstdint>

namespace orvessa {

// The bits of ClanAuthority::privileges.
struct ClanPrivilege {
  enum : std::int32_t {
    Invite = 1 << 1,
    Titles = 1 << 2,
    WarehouseSearch = 1 << 3,
    ManageRanks = 1 << 4,
    War = 1 << 5,
    Dismiss = 1 << 6,
    Crest = 1 << 7,
    MasterRights = 1 << 8,
    Levels = 1 << 9,
    HallEntry = 1 << 10,
    HallFunctions = 1 << 11,
    HallAuction = 1 << 12,
    HallDismiss = 1 << 13,
    HallSetFunctions = 1 << 14,
    CastleEntry = 1 << 15,
    Manor = 1 << 16,
    Siege = 1 << 17,
    CastleFunctions = 1 << 18,
    CastleDismiss = 1 << 19,
    Taxes = 1 << 20,
    Mercenaries = 1 << 21,
    CastleSetFunctions = 1 << 22,
    // Bits 1 to 22, which are all the rights above; Unsupported is the rest, bit 0 and bits 23 to
    // 31.
    All = 0x7FFFFE,
    Unsupported = ~All,
  };
  // Number of bits set in All.
  static constexpr int Count = 22;
};

}  // namespace orvessa
