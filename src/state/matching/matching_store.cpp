/*
 * Turns the server's matching packets into the state that a matching window reads. Apply picks a
 * handler by packet key; the handler reads the body into local values, checks them and only then
 * assigns members, so a bad packet throws before anything changes. Room details must come before a
 * roster or a member change, which are checked but dropped while there is no room. Install and
 * ClearRoom keep the roster, its owner and the confirmed membership in step. Callers can notice
 * changes by comparing the revision and epoch counters.
 */
#include "state/matching/matching_store.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "runtime/text.h"
#include "state/matching/matching_requests.h"
#include "state/packet_checks.h"
#include "state/party/party_records.h"

namespace orvessa {
namespace {

constexpr int TitleLimit = 256, HighestClass = 65535, HighestLevel = 255, RemovedMode = 2, LastMode = 2;
constexpr int OwnPackets[] = {MatchingOpcode::Rooms,  MatchingOpcode::RoomDetails,   MatchingOpcode::Roster,
                              MatchingOpcode::Closed, MatchingOpcode::MemberChanged, MatchingOpcode::Invitation,
                              MatchingOpcode::Waiters};
using NameSet = std::set<std::string, OrderNoCase>;

std::string ReadName(WireReader& reader) {
  std::string name = reader.S(MaximumPlayerNameLength);
  Demand(IsPlayerName(name), "Invalid matching name");
  return name;
}

std::string ReadTitle(WireReader& reader) {
  std::string title = reader.S(TitleLimit);
  Demand(title.find_first_of("\r\n") == title.npos, "Invalid matching title");
  return title;
}

std::int32_t ReadClass(WireReader& reader) {
  const std::int32_t classId = reader.D();
  Demand(Between(classId, 0, HighestClass), "Invalid matching class");
  return classId;
}

std::int32_t ReadLevel(WireReader& reader) {
  const std::int32_t level = reader.D();
  Demand(Between(level, 1, HighestLevel), "Invalid matching level");
  return level;
}

// Serves both the list rows and the room details. The capacity limit is the 64 members that the
// store can hold, wider than the 2–9 that MatchingRoomSettings allows.
void CheckRoom(const auto& room) {
  Demand(room.id >= 1 && Between(room.capacity, 1, PartyMatchingStore::MaximumMembers) && room.minLevel >= 1 &&
             room.minLevel <= room.maxLevel && room.maxLevel <= HighestLevel,
         "Invalid matching room");
}

MatchingRoomMember ReadMember(WireReader& reader, bool full) {
  MatchingRoomMember member;
  member.id = reader.D();
  member.name = ReadName(reader);
  member.classId = ReadClass(reader);
  member.level = ReadLevel(reader);
  member.location = reader.D();
  member.status = reader.D();
  Demand(member.id >= 1 && member.location >= 0 && Between(member.status, 0, MatchingRoomMember::Bound),
         "Invalid matching member");
  // Roster entries carry one more integer than member changes do. Reading it for a change would
  // run past the end of that packet.
  if (full) Demand(reader.D() == 0, "Unsupported matching timed instances");
  return member;
}

bool HasEveryNameOnce(const MatchingRoster& roster) {
  NameSet names;
  return std::ranges::all_of(roster, [&names](const auto& entry) { return names.insert(entry.second.name).second; });
}

}  // namespace

MatchingRoomSettings::MatchingRoomSettings(std::string title, std::int32_t capacity, std::int32_t minLevel,
                                           std::int32_t maxLevel, std::int32_t lootRule)
    : title(std::move(title)), capacity(capacity), minLevel(minLevel), maxLevel(maxLevel), lootRule(lootRule) {
  // The parameter `title` has been moved from by now, so the check must use this->title.
  if (!PartyMatchingRequests::ValidTitle(this->title) || !Between(capacity, MinimumCapacity, MaximumCapacity) ||
      minLevel < 1 || minLevel > maxLevel || maxLevel > MaximumLevel || !Between(lootRule, 0, PartyLootRule::Last))
    throw ArgumentError(L::T("Проверь название, 2–9 мест, уровни 1–255 и правило добычи"));
}

bool MatchingRoomSettings::Match(const MatchingRoom& room) const {
  return std::tie(title, capacity, minLevel, maxLevel, lootRule) ==
         std::tie(room.title, room.capacity, room.minLevel, room.maxLevel, room.lootRule);
}

double PartyMatchingStore::Now() const { return clock->Now(); }

bool PartyMatchingStore::Apply(ByteSpan packet, double age) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize && IsMagnitude(age), "Invalid matching frame");
  const int key = PacketKey(packet);
  // Foreign packets are turned away before the body is read and before any counter moves, and the
  // switch below therefore needs no default.
  if (std::ranges::count(OwnPackets, key) == 0) return false;
  WireReader reader = BodyOf(packet);
  // -1 stays for packets that have no mode, so a removal (mode 2) can't be carried over from an
  // earlier packet.
  int mode = -1;
  switch (key) {
    case MatchingOpcode::Rooms: ApplyRooms(reader); break;
    case MatchingOpcode::RoomDetails: ApplyRoom(reader); break;
    case MatchingOpcode::Roster: mode = ApplyRoster(reader); break;
    case MatchingOpcode::MemberChanged: mode = ApplyMember(reader); break;
    case MatchingOpcode::Invitation: ApplyInvitation(reader, age); break;
    case MatchingOpcode::Waiters: ApplyWaiters(reader); break;
    case MatchingOpcode::Closed:
      // Trailing bytes must be rejected before the room is cleared, or a bad packet would lose the
      // room.
      reader.End();
      ClearRoom();
      break;
  }
  // Reached only when the handler didn't throw, so these fields describe the last accepted packet,
  // including a roster that was dropped for lack of a room.
  lastPacket = key;
  lastMemberMode = mode;
  lastPacketAge = age;
  ++revision;
  return true;
}

void PartyMatchingStore::ApplyRooms(WireReader& reader) {
  std::vector<MatchingRoomSummary> next(reader.Count(MaximumRooms));
  Demand(reader.D() == std::ssize(next), "Inconsistent matching room counts");
  std::set<std::int32_t> seen;
  for (MatchingRoomSummary& each : next) {
    each.id = reader.D();
    each.title = ReadTitle(reader);
    each.location = reader.D();
    each.minLevel = reader.D();
    each.maxLevel = reader.D();
    each.capacity = reader.D();
    CheckRoom(each);
    Demand(each.location >= 0 && seen.insert(each.id).second, "Invalid room list identity");
    each.leaderName = ReadName(reader);
    each.members.resize(reader.Count(MaximumMembers));
    NameSet names;
    for (MatchingListedMember& member : each.members) {
      member.classId = ReadClass(reader);
      member.name = ReadName(reader);
      Demand(names.insert(member.name).second, "Duplicate listed matching member");
    }
  }
  const std::int32_t parties = reader.D(), players = reader.D();
  reader.End();
  Demand(parties >= 0 && players >= 0, "Invalid matching global counts");
  rooms = std::move(next);
  // The server puts a character without a room on the waiting list when it requests the list of rooms.
  enrolled = !room;
}

void PartyMatchingStore::ApplyRoom(WireReader& reader) {
  // Braces evaluate their elements from left to right, so the reads follow the packet. Reordering
  // the fields of MatchingRoom would put values into the wrong ones.
  MatchingRoom next{reader.D(), reader.D(), reader.D(), reader.D(), reader.D(), reader.D(), ReadTitle(reader)};
  reader.End();
  CheckRoom(next);
  Demand(Between(next.lootRule, 0, PartyLootRule::Last) && next.location >= 0, "Invalid matching detail");
  // An update of the same room keeps the roster and roomEpoch: a new title for room 5 raises
  // roomRevision alone among the room counters, while moving from 5 to 8 drops room 5's members
  // first.
  if (!room || room->id != next.id) ClearRoom();
  room = std::move(next);
  invitation.reset();  // only a player without a room can accept one
  enrolled = false;
  ++roomRevision;
}

int PartyMatchingStore::ApplyRoster(WireReader& reader) {
  const std::int32_t mode = reader.D();
  const int count = reader.Count(MaximumMembers);
  Demand(Between(mode, 0, LastMode), "Invalid matching roster mode");
  MatchingRoster next;
  NameSet names;
  std::int32_t owner = 0;
  for (int i = 0; i < count; ++i) {
    MatchingRoomMember member = ReadMember(reader, /*full=*/true);
    Demand(!next.Contains(member.id) && names.insert(member.name).second, "Duplicate matching member");
    if (member.status == MatchingRoomMember::Owner) {
      Demand(owner == 0, "Multiple matching owners");
      owner = member.id;
    }
    next.Set(member.id, std::move(member));
  }
  reader.End();
  Demand(owner != 0, "Matching owner missing");
  if (!room) return mode;
  Install(std::move(next), owner);
  enrolled = false;
  return mode;
}

int PartyMatchingStore::ApplyMember(WireReader& reader) {
  const std::int32_t mode = reader.D();
  MatchingRoomMember member = ReadMember(reader, /*full=*/false);
  reader.End();
  Demand(Between(mode, 0, LastMode), "Invalid matching delta mode");
  if (!room) return mode;
  // The change is made on a copy, because the size and name checks need the result and may still
  // throw.
  MatchingRoster next = members;
  // The old owner loses the role unless this packet confirms it. With owner 7, an Ordinary update
  // or a removal of 7 gives 0, and an Owner update of 9 gives 9.
  std::int32_t owner = ownerId == member.id ? 0 : ownerId;
  if (mode == RemovedMode) {
    next.Remove(member.id);
  } else {
    if (member.status == MatchingRoomMember::Owner) owner = member.id;
    next.Set(member.id, std::move(member));
  }
  Demand(std::ssize(next) <= MaximumMembers, "Matching room exceeds limit");
  Demand(HasEveryNameOnce(next), "Duplicate matching delta name");
  Install(std::move(next), owner);
  return mode;
}

void PartyMatchingStore::Install(MatchingRoster roster, std::int32_t owner) {
  members = std::move(roster);
  ownerId = owner;
  // ownId may still be 0 if the roster arrives first; ObserveActor then repeats the lookup.
  membershipConfirmed = ownId >= 1 && members.Contains(ownId);
  ++membersRevision;
}

void PartyMatchingStore::ApplyInvitation(WireReader& reader, double age) {
  MatchingInvitation next{.requester = ReadName(reader), .roomTitle = ReadTitle(reader)};
  reader.End();
  next.generation = ++nextInvitation;
  // The packet's age counts against the 15 seconds: at age 4 there are 11 left. At 15 or more, the
  // older invitation is removed and none replaces it.
  next.deadline = Now() + InvitationSeconds - age;
  invitation.reset();
  if (age < InvitationSeconds) invitation = std::move(next);
}

void PartyMatchingStore::ApplyWaiters(WireReader& reader) {
  std::vector<MatchingWaiter> next(reader.Count(MaximumWaiters));
  Demand(reader.D() == std::ssize(next), "Inconsistent matching waiting counts");
  NameSet names;
  for (MatchingWaiter& waiter : next) {
    waiter.name = ReadName(reader);
    waiter.classId = ReadClass(reader);
    waiter.level = ReadLevel(reader);
    const std::int32_t first = reader.D(), second = reader.D();
    Demand(first == -1 && second == 0 && names.insert(waiter.name).second, "Unsupported matching waiting data");
  }
  reader.End();
  waiters = std::move(next);
}

// Leaves `revision` to its callers; the room list, the waiters and the invitation stay too.
void PartyMatchingStore::ClearRoom() {
  room.reset();
  members = {};
  ownerId = 0;
  membershipConfirmed = enrolled = false;
  ++roomEpoch;
  ++roomRevision;
  ++membersRevision;
}

void PartyMatchingStore::ObserveActor(std::int32_t actorId) {
  if (actorId == ownId) return;
  // With no character known before, a room that arrived early is kept for the new one, and
  // membership is worked out from the roster already held.
  if (ownId != 0) {
    Reset();
  } else {
    ++ownerEpoch;
  }
  ownId = actorId;
  membershipConfirmed = room && members.Contains(actorId);
  ++revision;
}

// nextInvitation keeps counting, so a generation remembered from before the reset can't match a
// later invitation.
void PartyMatchingStore::Reset() {
  ClearRoom();
  ownId = 0;
  ++ownerEpoch;
  rooms.clear();
  waiters.clear();
  invitation.reset();
  lastPacket = 0;
  lastMemberMode = -1;
  lastPacketAge = 0;
  ++revision;
}

void PartyMatchingStore::ForgetWaitingEnrollment() {
  enrolled = false;
  ++revision;
}

bool PartyMatchingStore::HasMemberNamed(std::string_view name) const {
  return std::ranges::any_of(members, [name](const auto& entry) { return EqualsNoCase(entry.second.name, name); });
}

// ---- The invitation

bool PartyMatchingStore::ObserveInvitation() {
  if (!invitation || Now() < invitation->deadline) return false;
  invitation.reset();
  ++revision;
  return true;
}

int PartyMatchingStore::InvitationSecondsRemaining() const {
  // Rounds up, so 0.2 seconds shows as 1, and 0 appears only once the deadline is reached.
  return invitation ? TruncateTo<int>(std::ceil(std::max(0.0, invitation->deadline - Now()))) : 0;
}

bool PartyMatchingStore::CanAnswerInvitation(std::int64_t generation) const {
  return ownId >= 1 && !room && invitation && invitation->generation == generation && Now() < invitation->deadline;
}

// On a mismatch the invitation stays, so a caller that still holds an older generation can't
// remove a newer invitation.
bool PartyMatchingStore::DismissInvitation(std::int64_t generation) {
  if (!invitation || invitation->generation != generation) return false;
  invitation.reset();
  ++revision;
  return true;
}

}  // namespace orvessa
