/*
 * Builds the packets for matching rooms and command channels. Each function starts a writer with
 * its opcode, appends the fields in a fixed order and returns the finished bytes. Nothing is kept
 * between calls, so the caller passes complete records each time. A list is preceded by its number
 * of entries, which must match what the loop then writes. Room titles pass through Spoken, while
 * the names of people are written as given.
 */
#include "sandbox/packets/gathering_packets.h"

#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/spoken.h"

namespace orvessa::packets {
namespace {

// Hands back the writer it was given, so that MatchingRoster can add a zero after each record and
// MatchingMemberChanged can finish at once.
WireWriter& Member(WireWriter& w, const MatchingRoomMember& m) {
  return w.D(m.id).S(m.name).D(m.classId).D(m.level).D(m.location).D(m.status);
}

}  // namespace

Bytes MatchingRooms(std::span<const MatchingRoomSummary> rooms) {
  WireWriter w = Begin(MatchingOpcode::Rooms);
  const int count = int(rooms.size());
  // The count goes out twice: three rooms give 3, 3 and then three records.
  w.D(count).D(count);
  for (const MatchingRoomSummary& r : rooms) {
    w.D(r.id).S(Spoken(r.title)).D(r.location).D(r.minLevel).D(r.maxLevel).D(r.capacity).S(r.leaderName);
    w.D(int(r.members.size()));
    // Each room carries its own member count, so a room without members writes 0 and the next room
    // follows directly.
    for (const MatchingListedMember& member : r.members) w.D(member.classId).S(member.name);
  }
  return w.D(0).D(0).Bytes();
}

Bytes MatchingRoomDetails(const MatchingRoom& r) {
  return Begin(MatchingOpcode::RoomDetails)
      .D(r.id)
      .D(r.capacity)
      .D(r.minLevel)
      .D(r.maxLevel)
      .D(r.lootRule)
      .D(r.location)
      .S(Spoken(r.title))
      .Bytes();
}

Bytes MatchingRoster(std::span<const MatchingRoomMember> members) {
  WireWriter w = Begin(MatchingOpcode::Roster);
  w.D(0).D(int(members.size()));
  for (const MatchingRoomMember& member : members) Member(w, member).D(0);
  return w.Bytes();
}

Bytes MatchingMemberChanged(int mode, const MatchingRoomMember& member) {
  // Member returns a reference to the temporary writer, which lives only until the end of this
  // statement, so Bytes() must be called here.
  return Member(Begin(MatchingOpcode::MemberChanged).D(mode), member).Bytes();
}

Bytes MatchingInvitation(std::string_view requester, std::string_view roomTitle) {
  return Begin(MatchingOpcode::Invitation).S(requester).S(Spoken(roomTitle)).Bytes();
}

Bytes MatchingWaiters(std::span<const MatchingWaiter> waiters) {
  WireWriter w = Begin(MatchingOpcode::Waiters);
  const int count = int(waiters.size());
  w.D(count).D(count);
  for (const MatchingWaiter& waiter : waiters) w.S(waiter.name).D(waiter.classId).D(waiter.level).D(-1).D(0);
  return w.Bytes();
}

Bytes ChannelInvitation(std::string_view inviter) {
  return Begin(CommandChannelOpcode::AskJoin).S(inviter).D(0).Bytes();
}

Bytes ChannelInfo(std::string_view leader, int players, std::span<const CommandChannelParty> parties) {
  WireWriter w = Begin(CommandChannelOpcode::Info);
  // The number of players comes from the caller and is not added up from the parties below.
  w.S(leader).D(0).D(players).D(int(parties.size()));
  for (const CommandChannelParty& party : parties) w.S(party.leaderName).D(party.leaderId).D(party.memberCount);
  return w.Bytes();
}

Bytes ChannelPartyMembers(std::span<const CommandChannelMember> members) {
  WireWriter w = Begin(CommandChannelOpcode::PartyMembers);
  w.D(int(members.size()));
  for (const CommandChannelMember& member : members) w.S(member.name).D(member.objectId).D(member.classId);
  return w.Bytes();
}

Bytes ChannelPartyUpdate(const CommandChannelParty& party, bool present) {
  return Begin(CommandChannelOpcode::PartyUpdate)
      .S(party.leaderName)
      .D(party.leaderId)
      .D(party.memberCount)
      .D(present)
      .Bytes();
}

}  // namespace orvessa::packets
