#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "protocol/wire_reader.h"
#include "runtime/collections.h"

namespace orvessa {

// Longest name, in 16-bit units, in any packet about clans or friends.
inline constexpr int SocialTextLimit = 64;
inline constexpr int MaximumLevel = 255;

// Checks and converts a field of those packets that must be 0 or 1.
bool SocialFlag(std::int32_t value);

struct ClanMember {
  std::string name;
  std::int32_t level = 0, classId = 0, sex = 0, race = 0;
  std::int32_t objectId = 0;  // 0 while offline
  bool sponsored = false, online = false;

  // Reads the fields from the name to the object id.
  static ClanMember Read(WireReader& reader);
  void ReadFlags(WireReader& reader);
  bool operator==(const ClanMember&) const = default;
};

// The public figures of a clan. An id of 0 means none.
struct ClanOverview {
  std::int32_t id = 0, serverId = 0, crestId = 0, level = 0, castleId = 0, clanHallId = 0, rank = 0, reputation = 0;
  std::int32_t allyId = 0, allyCrestId = 0;
  std::string allyName;
  bool atWar = false;

  // Reads the fields from the crest to the reserved field behind the war flag.
  static ClanOverview Read(WireReader& reader, std::int32_t id, std::int32_t serverId);
  static void ReadReserved(WireReader& reader);
  bool operator==(const ClanOverview&) const = default;
};

// A clan's identity, as returned by a look-up.
struct PledgeInfo {
  // Throws DataError for invalid values.
  PledgeInfo(std::int32_t serverId, std::int32_t id, std::string name, std::string allyName);

  static constexpr std::int64_t KeyOf(std::int32_t serverId, std::int32_t id) {
    return std::int64_t(serverId) << 32 | std::uint32_t(id);
  }
  std::int64_t Key() const { return KeyOf(serverId, id); }
  bool operator==(const PledgeInfo&) const = default;

  std::int32_t serverId, id;
  std::string name, allyName;
};

// One unit of the player's clan.
struct Clan {
  static constexpr std::int32_t MainUnit = 0;

  std::int32_t id = 0, serverId = 0, type = MainUnit, level = 0, reputation = 0, allyId = 0;
  std::string name, leader, allyName;
  Snapshot<std::vector<ClanMember>> members = std::make_shared<const std::vector<ClanMember>>();
  std::optional<ClanOverview> overview;

  Clan WithMembers(std::vector<ClanMember> next) const;
  Clan WithOverview(const std::optional<ClanOverview>& next) const;
  // Only the main unit takes over the clan's name.
  Clan WithIdentity(const PledgeInfo& identity, const std::optional<ClanOverview>& next) const;
};

}  // namespace orvessa
