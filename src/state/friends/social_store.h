#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "state/clan/clan_invitation_store.h"
#include "state/clan/own_clan.h"

namespace orvessa {

class WorldState;

struct SocialOpcode {
  enum : int {
    ClanInvitation = 0x2C,
    ClanJoined = 0x2D,
    FriendAdded = 0x55,
    FriendRemoved = 0x57,
    FriendList = 0x58,
    FriendStatus = 0x59,
    ClanRoster = 0x5A,
    ClanMemberAdded = 0x5B,  // shared: a ship's position is always shorter
    ClanMemberChanged = 0x5C,
    ClanMemberDeleted = 0x5D,
    FullFriendList = 0x75,
    FriendDelta = 0x76,
    FriendInvitation = 0x7D,
    QuestList = 0x86,
    NoClan = 0x88,
    ClanIdentity = 0x89,
    ClanOverview = 0x8E,
  };
};

struct Friend {
  std::int32_t id = 0;
  std::int32_t worldId = 0;  // the object id; 0 while offline
  std::int32_t level = 0, classId = 0;
  std::string name;
  bool online = false;

  bool operator==(const Friend&) const = default;
};
using FriendMap = OrderedMap<std::int32_t, Friend>;

// What a packet has said about one friendship.
struct FriendNews {
  enum class Kind { Added, NotAdded, Removed, NotRemoved };

  Kind kind = Kind::NotAdded;
  std::string name;

  bool operator==(const FriendNews&) const = default;
};

struct Quest {
  std::int32_t id = 0, flags = 0;
};

// The player's friends, quests and clan. No snapshot but Clan() is ever null. Main thread only.
class SocialStore {
 public:
  static constexpr int MaximumFriends = 1500, MaximumQuests = 2000;
  using QuestMask = std::array<Byte, 128>;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  void Reset();
  // Returns whether this is a change. A `clanId` of 0 means no clan.
  bool ObserveClanMembership(std::int32_t clanId);
  void DismissFriendInvitation(std::string_view expectedInviter);

  const Snapshot<FriendMap>& Friends() const { return friends; }
  const std::optional<std::string>& FriendInviter() const { return friendInviter; }
  // Returns the news of the last packet FriendAdded, FriendRemoved or FriendDelta.
  const FriendNews& LastFriendNews() const { return friendNews; }
  const Snapshot<std::vector<Quest>>& Quests() const { return quests; }
  const QuestMask& CompletedQuestMask() const { return completedQuestMask; }

  std::int32_t ClanId() const { return own.clanId; }
  bool ClanMembershipKnown() const { return own.membershipKnown; }
  // The player's clan. Until the server has reported his membership, the clan that his character displays.
  std::int32_t OwnClanId(const WorldState& world) const;
  const Snapshot<Clan>& Clan() const { return own.clan; }
  const Snapshot<ClanUnitMap>& ClanUnits() const { return own.units; }
  const std::optional<PledgeInfo>& ClanIdentity() const { return own.identity; }
  const std::optional<ClanOverview>& ClanOverview() const { return own.overview; }

  // Looked-up clans. PledgeInfo returns null for an unknown clan; the pointer is valid until the next packet.
  const Snapshot<PledgeInfoMap>& PledgeInfos() const { return own.pledgeInfos; }
  const PledgeInfo* PledgeInfo(std::int32_t serverId, std::int32_t id) const {
    return own.pledgeInfos->Find(PledgeInfo::KeyOf(serverId, id));
  }
  const std::string* PledgeName(std::int32_t clanId) const { return own.pledgeNames.Find(clanId); }

  std::int64_t Revision() const { return revision; }
  bool operator==(const SocialStore&) const = default;

  ClanInvitationStore clanInvitation;

 private:
  void ApplyFriendList(WireReader& reader, bool full);
  void ApplyFriendAdded(WireReader& reader);
  void ApplyFriendRemoved(WireReader& reader);
  void ApplyFriendStatus(WireReader& reader);
  void ApplyFriendDelta(WireReader& reader);
  void ApplyFriendInvitation(WireReader& reader);
  void ApplyQuests(WireReader& reader);
  void ApplyClanInvitation(WireReader& reader);
  void ApplyClanJoined(WireReader& reader);
  void Publish(FriendMap next);

  Snapshot<FriendMap> friends = std::make_shared<const FriendMap>();
  std::optional<std::string> friendInviter;
  FriendNews friendNews;
  Snapshot<std::vector<Quest>> quests = std::make_shared<const std::vector<Quest>>();
  QuestMask completedQuestMask{};
  OwnClan own;
  std::int64_t revision = 0;
};

}  // namespace orvessa
