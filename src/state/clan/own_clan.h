#pragma once

#include <optional>
#include <string>

#include "state/clan/clan_records.h"

namespace orvessa {

using ClanUnitMap = OrderedMap<std::int32_t, Snapshot<Clan>>;  // by type
using PledgeInfoMap = OrderedMap<std::int64_t, PledgeInfo>;    // by key, the oldest first

// The clan side of SocialStore: the player's clan, and the clans that were looked up. Readers are expected right after
// the opcode. A DataError leaves everything unchanged.
class OwnClan {
 public:
  static constexpr int MaximumUnits = 32, MaximumMembers = 1500, MaximumPledgeLookups = 128;

  // Forgets everything about the previous clan. An `id` of 0 means no clan.
  void Join(std::int32_t id);
  void ApplyRoster(WireReader& reader);
  void ApplyMemberAdded(WireReader& reader);
  void ApplyMemberChanged(WireReader& reader);
  void ApplyMemberDeleted(WireReader& reader);
  // Both return whether anything has changed.
  bool ApplyIdentity(WireReader& reader);
  bool ApplyOverview(WireReader& reader);

  bool operator==(const OwnClan&) const = default;

  std::int32_t clanId = 0;
  bool membershipKnown = false;
  Snapshot<Clan> clan;  // the main unit; until it is known, the first that came
  Snapshot<ClanUnitMap> units = std::make_shared<const ClanUnitMap>();
  std::optional<PledgeInfo> identity;
  std::optional<ClanOverview> overview;
  Snapshot<PledgeInfoMap> pledgeInfos = std::make_shared<const PledgeInfoMap>();
  OrderedMap<std::int32_t, std::string> pledgeNames;

 private:
  void UpdateMembers(std::string_view name, const ClanMember* replacement, std::int32_t type);
  void CaptureRosterOverview(const ClanOverview& figures, const std::optional<PledgeInfo>& named);
  void RefreshUnits(const std::optional<PledgeInfo>& named);
  void Publish(ClanUnitMap next);
  bool OwnPledge(std::int32_t serverId, std::int32_t id) const;
  bool RememberPledge(const PledgeInfo& info);
};

}  // namespace orvessa
