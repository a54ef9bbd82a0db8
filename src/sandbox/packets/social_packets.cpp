/*
 * Builds the packets for parties and clans: invitations, rosters, member values, positions and
 * votes. Points writes the six gauge values for both PartyMembers and PartyMemberStats, so their
 * order is the same in both. Clan and alliance names pass through Spoken to appear in the player's
 * language, while the names of people are written as they are.
 */
#include "sandbox/packets/social_packets.h"

#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/spoken.h"
#include "state/friends/social_store.h"

namespace orvessa::packets {
namespace {

// Has six bits set, as many as the values that Points writes; a value added or removed there needs
// a new mask.
constexpr int PointsMask = 0x3F;

WireWriter& Points(WireWriter& w, const PartyMember& m) {
  return w.D(m.cp).D(m.maxCp).D(m.hp).D(m.maxHp).D(m.mp).D(m.maxMp);
}

}  // namespace

Bytes PartyInvitation(std::string_view inviter, std::int32_t rule) {
  return Begin(PartyOpcode::Invitation).S(inviter).D(rule).Bytes();
}

Bytes PartyJoinAnswer(bool accepted) { return Words(PartyOpcode::JoinAnswer, {accepted, 0}); }

Bytes PartyMembers(std::int32_t leaderId, std::int32_t rule, std::span<const PartyMember> members) {
  WireWriter w = Begin(PartyOpcode::Roster);
  // The member count takes one byte here, but 32 bits in PartyPositions.
  w.D(leaderId).C(rule).C(int(members.size()));
  for (const PartyMember& m : members)
    Points(w.D(m.id).S(m.name), m).D(0).C(m.level).H(m.classId).C(1).H(m.race).D(0).D(0);
  return w.Bytes();
}

Bytes PartyMemberStats(const PartyMember& member) {
  return Points(Begin(PartyOpcode::MemberStats).D(member.id).H(PointsMask), member).Bytes();
}

Bytes PartyPositions(std::span<const PartyMember> members) {
  WireWriter w = Begin(PartyOpcode::Positions);
  w.D(int(members.size()));
  for (const PartyMember& member : members) w.D(member.id).B(At(member.position));
  return w.Bytes();
}

Bytes PartyVoteRequest(std::string_view requester, std::int32_t rule) {
  return Begin(PartyOpcode::LootVoteRequest).S(requester).D(rule).Bytes();
}

Bytes PartyVoteResult(bool accepted, std::int32_t rule) { return Words(PartyOpcode::LootVoteResult, {accepted, rule}); }

Bytes ClanInvitation(const orvessa::ClanInvitation& invitation) {
  return Begin(SocialOpcode::ClanInvitation)
      .D(invitation.inviterId)
      .S(invitation.inviterName)
      .S(Spoken(invitation.clanName))
      .D(0)
      .S("")
      .Bytes();
}

Bytes ClanRoster(const Clan& unit) {
  // value() throws if there is no overview. members is dereferenced below, so it has to be present
  // too.
  const ClanOverview& o = unit.overview.value();
  WireWriter w = Begin(SocialOpcode::ClanRoster);
  // The first field is 0 for the main unit and 1 for any other.
  w.D(unit.type != Clan::MainUnit).D(o.id).D(o.serverId).D(unit.type).S(Spoken(unit.name)).S(unit.leader);
  w.D(o.crestId).D(o.level).D(o.castleId).D(0).D(o.clanHallId).D(0).D(o.rank).D(o.reputation).D(0).D(0);
  w.D(o.allyId).S(Spoken(o.allyName)).D(o.allyCrestId).D(o.atWar).D(0).D(int(unit.members->size()));
  for (const ClanMember& m : *unit.members)
    w.S(m.name).D(m.level).D(m.classId).D(m.sex).D(m.race).D(m.objectId).D(m.sponsored).C(m.online);
  return w.Bytes();
}

// serverId comes first here, while ClanRoster writes id before it.
Bytes ClanIdentity(const PledgeInfo& identity) {
  return Begin(SocialOpcode::ClanIdentity)
      .D(identity.serverId)
      .D(identity.id)
      .S(Spoken(identity.name))
      .S(Spoken(identity.allyName))
      .Bytes();
}

}  // namespace orvessa::packets
