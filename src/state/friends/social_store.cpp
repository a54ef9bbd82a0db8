/*
 * Applies server packets about friends, quests and the clan to one store. Apply picks a handler by
 * the opcode byte; the handler reads and checks its fields and then replaces the state. Friends
 * and quests are immutable snapshots: a change is made on a copy and published as a new pointer,
 * so a snapshot that someone still holds does not change. Clan packets go on to the own clan, and
 * some of them also settle a pending clan invitation. The revision tells readers that something
 * may have changed.
 */
#include "state/friends/social_store.h"

#include <set>

#include "runtime/text.h"
#include "state/packet_checks.h"
#include "state/world/world_state.h"

namespace orvessa {
namespace {

constexpr std::int32_t AddAction = 1, RemoveAction = 3;
// Size of the packet with a ship's position, which has the opcode of an added clan member. The latter is always longer.
constexpr std::size_t VehiclePositionSize = 21;

// Reads the fields with which every packet about one friend begins.
Friend ReadFriendHead(WireReader& reader) {
  Friend entry{.id = reader.D(), .name = reader.S(SocialTextLimit), .online = SocialFlag(reader.D())};
  // Read apart from the initializer, since it follows the online flag on the wire, while Friend
  // declares it before the name and designators must keep the order of declaration.
  entry.worldId = reader.D();
  return entry;
}

Friend ReadShortFriend(WireReader& reader) {
  Friend entry = ReadFriendHead(reader);
  entry.classId = reader.D();
  entry.level = reader.D();
  return entry;
}

Friend ReadFullFriend(WireReader& reader) {
  Friend entry = ReadFriendHead(reader);
  // The full record has the level before the class, the short one has them the other way round.
  entry.level = reader.D();
  entry.classId = reader.D();
  Demand(reader.H() == 0, "Unsupported friend trailer");
  return entry;
}

bool IsValid(const Friend& entry) {
  return entry.id >= 1 && entry.worldId >= 0 && Between(entry.level, 0, MaximumLevel);
}

// Returns `friends` without the one of this name and id. An `id` of 0 matches any.
FriendMap Without(FriendMap friends, std::string_view name, std::int32_t id) {
  // The map was passed by value, so this removes from a copy and the published snapshot stays as
  // it was.
  friends.RemoveIf(
      [&](std::int32_t key, const Friend& entry) { return EqualsNoCase(entry.name, name) && (id == 0 || key == id); });
  return friends;
}

FriendMap With(FriendMap friends, const Friend& entry) {
  friends.Set(entry.id, entry);
  // The limit is checked after the insertion, on the copy: a 1500th friend passes, while a 1501st
  // throws and only the copy is lost.
  Demand(friends.size() <= SocialStore::MaximumFriends, "Friend count exceeds limit");
  return friends;
}

}  // namespace

bool SocialStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid social frame");
  WireReader reader(packet);
  // Stays true for handlers that return nothing; only the identity and overview packets can report
  // that they changed nothing, and then the revision stays.
  bool changed = true;
  switch (reader.C()) {
    case SocialOpcode::FriendList: ApplyFriendList(reader, /*full=*/false); break;
    case SocialOpcode::FullFriendList: ApplyFriendList(reader, /*full=*/true); break;
    case SocialOpcode::FriendAdded: ApplyFriendAdded(reader); break;
    case SocialOpcode::FriendRemoved: ApplyFriendRemoved(reader); break;
    case SocialOpcode::FriendStatus: ApplyFriendStatus(reader); break;
    case SocialOpcode::FriendDelta: ApplyFriendDelta(reader); break;
    case SocialOpcode::FriendInvitation: ApplyFriendInvitation(reader); break;
    case SocialOpcode::QuestList: ApplyQuests(reader); break;
    case SocialOpcode::ClanInvitation: ApplyClanInvitation(reader); break;
    case SocialOpcode::ClanJoined: ApplyClanJoined(reader); break;
    case SocialOpcode::NoClan:
      reader.End();
      clanInvitation.Reset();
      own.Join(0);
      break;
    case SocialOpcode::ClanRoster:
      // The roster goes first: if it is rejected, the exception leaves the invitation as it was.
      own.ApplyRoster(reader);
      clanInvitation.Joined();
      break;
    case SocialOpcode::ClanMemberAdded:
      // The size includes the opcode byte. Returning false before anything is changed leaves the
      // packet to another handler.
      if (packet.size() == VehiclePositionSize) return false;
      own.ApplyMemberAdded(reader);
      break;
    case SocialOpcode::ClanMemberChanged: own.ApplyMemberChanged(reader); break;
    case SocialOpcode::ClanMemberDeleted: own.ApplyMemberDeleted(reader); break;
    case SocialOpcode::ClanIdentity: changed = own.ApplyIdentity(reader); break;
    case SocialOpcode::ClanOverview: changed = own.ApplyOverview(reader); break;
    default: return false;
  }
  if (changed) ++revision;
  return true;
}

void SocialStore::ApplyFriendList(WireReader& reader, bool full) {
  FriendMap next;
  for (int left = reader.Count(MaximumFriends); left > 0; --left) {
    const Friend entry = full ? ReadFullFriend(reader) : ReadShortFriend(reader);
    // A repeated id fails the whole list, as an invalid record does, and the old list stays.
    Demand(IsValid(entry) && next.Add(entry.id, entry), "Invalid friend record");
  }
  reader.End();
  Publish(std::move(next));
}

void SocialStore::ApplyFriendAdded(WireReader& reader) {
  const bool accepted = SocialFlag(reader.D());
  const Friend entry = ReadFullFriend(reader);
  reader.End();
  // A refusal is read to its end as well, for the name in the news, but its record is not checked
  // by IsValid. The inviter is cleared in both cases.
  if (accepted) {
    Demand(IsValid(entry), "Invalid added friend");
    Publish(With(*friends, entry));
  }
  friendInviter.reset();
  friendNews = {accepted ? FriendNews::Kind::Added : FriendNews::Kind::NotAdded, entry.name};
}

void SocialStore::ApplyFriendRemoved(WireReader& reader) {
  const bool removed = SocialFlag(reader.D());
  const std::string name = reader.S(SocialTextLimit);
  reader.End();
  // This packet has no id, so the friend is found by name alone.
  if (removed) Publish(Without(*friends, name, 0));
  friendNews = {removed ? FriendNews::Kind::Removed : FriendNews::Kind::NotRemoved, name};
}

void SocialStore::ApplyFriendStatus(WireReader& reader) {
  const bool online = SocialFlag(reader.D());
  const std::string name = reader.S(SocialTextLimit);
  // The id is on the wire only when the friend went offline; reading it for an online friend would
  // run past the fields.
  const std::int32_t offlineId = online ? 0 : reader.D();
  reader.End();
  FriendMap next = *friends;
  for (auto& [id, entry] : next) {
    // Going online is matched by name alone, going offline by name and id. Friend 7 gets the world
    // id 7 when he comes online and 0 when he leaves.
    if (!EqualsNoCase(entry.name, name) || (!online && id != offlineId)) continue;
    entry.online = online;
    entry.worldId = online ? id : 0;
  }
  Publish(std::move(next));
}

void SocialStore::ApplyFriendDelta(WireReader& reader) {
  const std::int32_t action = reader.D();
  Friend entry = ReadFriendHead(reader);
  reader.End();
  // The world id must agree with the flag: friend 7 is valid online with 7 or offline with 0, but
  // not offline with 7.
  const bool placed = entry.online ? entry.id != 0 && entry.worldId == entry.id : entry.worldId == 0;
  Demand((action == AddAction || action == RemoveAction) && entry.id >= 0 && !entry.name.empty() && placed,
         "Invalid friend delta");
  if (action == RemoveAction) {
    // An id of 0 is allowed here and makes Without go by the name only; an addition refuses it
    // below.
    Publish(Without(*friends, entry.name, entry.id));
  } else {
    Demand(entry.id != 0, "Invalid added friend identity");
    if (const Friend* known = friends->Find(entry.id)) {
      Demand(EqualsNoCase(known->name, entry.name), "Friend identity changed");
      // A delta has neither level nor class, so those of a known friend are carried over. A new
      // friend starts with 0 for both.
      entry.level = known->level;
      entry.classId = known->classId;
    }
    Publish(With(*friends, entry));
  }
  friendNews = {action == RemoveAction ? FriendNews::Kind::Removed : FriendNews::Kind::Added, entry.name};
}

void SocialStore::ApplyFriendInvitation(WireReader& reader) {
  std::string name = reader.S(SocialTextLimit);
  reader.End();
  Demand(!IsBlank(name), "Empty friend inviter");
  friendInviter = std::move(name);
}

void SocialStore::ApplyQuests(WireReader& reader) {
  const int count = reader.H();
  Demand(count <= MaximumQuests, "Quest count exceeds frame budget");
  std::vector<Quest> next;
  std::set<std::int32_t> seen;
  for (int i = 0; i < count; ++i) {
    const Quest& quest = next.emplace_back(Quest{reader.D(), reader.D()});
    // The set catches a quest that is listed twice.
    Demand(quest.id >= 1 && seen.insert(quest.id).second, "Invalid quest record");
  }
  const ByteSpan mask = reader.View(int(completedQuestMask.size()));
  reader.End();
  // The list and the mask change only after End(), so they come from the same packet.
  quests = std::make_shared<const std::vector<Quest>>(std::move(next));
  std::ranges::copy(mask, completedQuestMask.begin());
}

void SocialStore::ApplyClanInvitation(WireReader& reader) {
  ClanInvitation invitation{reader.D(), reader.S(SocialTextLimit), reader.S(SocialTextLimit)};
  Demand(reader.D() == 0 && reader.S(SocialTextLimit).empty(), "Unsupported clan invitation trailer");
  reader.End();
  Demand(invitation.inviterId >= 1 && !IsBlank(invitation.inviterName) && !IsBlank(invitation.clanName),
         "Invalid clan invitation");
  clanInvitation.Offer(std::make_shared<const ClanInvitation>(std::move(invitation)));
}

void SocialStore::ApplyClanJoined(WireReader& reader) {
  const std::int32_t id = ReadId(reader, "Invalid joined clan");
  reader.End();
  // When the clan is new, this raises the revision and Apply raises it again, say from 5 to 7, so
  // readers must compare revisions for equality and not count them.
  ObserveClanMembership(id);
  // Needed although ObserveClanMembership does the same: that one returns early when the clan was
  // already known.
  clanInvitation.Joined();
}

void SocialStore::Publish(FriendMap next) { friends = std::make_shared<const FriendMap>(std::move(next)); }

void SocialStore::Reset() {
  Publish({});
  friendInviter.reset();
  quests = std::make_shared<const std::vector<Quest>>();
  completedQuestMask = {};
  own = {};
  clanInvitation.Reset();
  ++revision;
}

bool SocialStore::ObserveClanMembership(std::int32_t clanId) {
  RequireArgument(clanId >= 0, "clanId");
  // Before the first report even a clan id of 0 is a change, from unknown to no clan.
  if (own.membershipKnown && own.clanId == clanId) return false;
  own.Join(clanId);
  if (clanId != 0) clanInvitation.Joined();
  ++revision;
  return true;
}

void SocialStore::DismissFriendInvitation(std::string_view expectedInviter) {
  // The name protects a newer invitation: if B has invited since A was shown, dismissing A leaves
  // B in place. Without an inviter nothing happens.
  if (friendInviter != expectedInviter) return;
  friendInviter.reset();
  ++revision;
}

std::int32_t SocialStore::OwnClanId(const WorldState& world) const {
  // A known id of 0 is an answer too and wins over the clan that the character displays.
  if (own.membershipKnown) return own.clanId;
  return world.Player() ? world.Player()->clanId : 0;
}

}  // namespace orvessa
