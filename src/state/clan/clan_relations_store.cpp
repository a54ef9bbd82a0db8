/*
 * Keeps the wars and the alliance of the player's clan, together with an invitation to an
 * alliance. Apply hands a packet to its parser, which reads and checks everything before it
 * changes a field. The two war lists arrive in separate packets, and RebuildWars merges what is
 * there after each. Wars and alliance each remember the clan they were received for, so that
 * ObserveClan can drop those of another one. The invitation has a revision of its own.
 */
#include "state/clan/clan_relations_store.h"

#include <algorithm>
#include <map>

#include "runtime/text.h"
#include "state/clan/clan_records.h"
#include "state/packet_checks.h"

namespace orvessa {
namespace {

// Size of a packet that has the invitation's opcode but holds only a number, and belongs to another store.
constexpr std::size_t ForeignInvitationSize = 5;
constexpr int UnusedWarFields = 5;

// Blank names pass here; the callers reject them where a name is required.
std::string ReadName(WireReader& reader) { return reader.S(SocialTextLimit); }

AllianceClan ReadClan(WireReader& reader) {
  AllianceClan clan{.name = ReadName(reader)};
  // Unused, but reading it keeps the following fields aligned.
  reader.D();
  clan.level = reader.D();
  clan.leader = ReadName(reader);
  clan.total = reader.D();
  clan.online = reader.D();
  Demand(!IsBlank(clan.name) && Between(clan.level, 0, MaximumLevel) && clan.total >= 0 && clan.online >= 0,
         "Alliance clan row");
  return clan;
}

}  // namespace

// Looks at the opcode alone, so it also accepts the short packet that Apply declines.
bool ClanRelationsStore::Handles(ByteSpan packet) {
  const int key = PacketKey(packet);
  return key == ClanRelationOpcode::AllianceInfo || key == ClanRelationOpcode::AllianceInvitation ||
         key == ClanRelationOpcode::WarList;
}

bool ClanRelationsStore::Apply(ByteSpan packet, std::int32_t clanId) {
  switch (PacketKey(packet)) {
    case ClanRelationOpcode::AllianceInfo: ApplyAlliance(packet, clanId); return true;
    case ClanRelationOpcode::WarList: ApplyWars(packet, clanId); return true;
    case ClanRelationOpcode::AllianceInvitation:
      if (packet.size() == ForeignInvitationSize) return false;
      ApplyInvitation(packet);
      return true;
    default: return false;
  }
}

void ClanRelationsStore::ApplyAlliance(ByteSpan packet, std::int32_t clanId) {
  WireReader reader = BodyOf(packet);
  AllianceInfo next{.name = ReadName(reader)};
  next.total = reader.D();
  next.online = reader.D();
  next.leaderClan = ReadName(reader);
  next.leaderName = ReadName(reader);
  for (int left = reader.Count(MaximumAllianceClans); left > 0; --left) next.clans.push_back(ReadClan(reader));
  reader.End();
  Demand(next.total >= 0 && next.online >= 0, "Alliance totals");
  std::ranges::sort(next.clans, OrderNoCase(), &AllianceClan::name);
  alliance = std::move(next);
  allianceKnown = true;
  allianceClanId = clanId;
  ++revision;
}

void ClanRelationsStore::ApplyInvitation(ByteSpan packet) {
  WireReader reader = BodyOf(packet);
  AllyInvitation next{.requestorId = reader.D(), .allyName = ReadName(reader)};
  // Skips a name to reach that of the requestor.
  ReadName(reader);
  next.requestorName = ReadName(reader);
  reader.End();
  Demand(next.requestorId >= 1 && !IsBlank(next.requestorName), "Invalid alliance invitation");
  invitation = std::make_shared<const AllyInvitation>(std::move(next));
  ++invitationRevision;
}

void ClanRelationsStore::ApplyWars(ByteSpan packet, std::int32_t clanId) {
  WireReader reader = BodyOf(packet);
  const std::int32_t tab = reader.D();
  Demand(Between(tab, 0, 1), "Clan war list tab");
  std::vector<std::string> names;
  std::map<std::string, int, OrderNoCase> seen;
  for (int left = reader.Count(MaximumWars); left > 0; --left) {
    names.push_back(ReadName(reader));
    for (int i = 0; i < UnusedWarFields; ++i) reader.D();
    // Compared without case, so `Wolves` and `WOLVES` in one list are an error.
    Demand(!IsBlank(names.back()) && seen.emplace(names.back(), 0).second, "Clan war row");
  }
  reader.End();
  // The other list still belongs to the former clan and must go before the new one is stored, or
  // RebuildWars would merge the wars of two clans.
  if (std::exchange(warClanId, clanId) != clanId) DropWars();
  (tab == 0 ? declared : attackers) = std::move(names);
  RebuildWars();
  ++revision;
}

void ClanRelationsStore::RebuildWars() {
  // Each name collects bits: with A and B declared and B and C attacking, A gets 1, B 3 and C 2,
  // and the result is B, A, C. Names stay sorted within each side, and a list that has not arrived
  // counts as empty.
  std::map<std::string, int, OrderNoCase> sides;
  for (const std::string& name : declared.value_or(std::vector<std::string>())) sides[name] |= 1;
  for (const std::string& name : attackers.value_or(std::vector<std::string>())) sides[name] |= 2;
  wars.clear();
  for (const ClanWarSide wanted : {ClanWarSide::Mutual, ClanWarSide::Declared, ClanWarSide::Attacker}) {
    for (const auto& [name, side] : sides) {
      if (ClanWarSide(side) == wanted) wars.push_back({name, wanted});
    }
  }
  mutualCount = int(std::ranges::count(wars, ClanWarSide::Mutual, &ClanWar::side));
}

// Leaves the revision to the callers, which may change more in the same step.
void ClanRelationsStore::DropWars() {
  declared.reset();
  attackers.reset();
  wars.clear();
  mutualCount = 0;
}

void ClanRelationsStore::ObserveClan(std::int32_t clanId) {
  const bool foreignWars = (declared || attackers) && clanId != warClanId;
  const bool foreignAlliance = allianceKnown && clanId != allianceClanId;
  if (foreignWars) DropWars();
  if (foreignAlliance) ForgetAlliance();
  // ForgetAlliance has already advanced the revision, so one call advances it at most once.
  if (foreignWars && !foreignAlliance) ++revision;
}

void ClanRelationsStore::NoAlliance(std::int32_t clanId) {
  // Being known to have no alliance differs from not being known; repeating it for the same clan
  // changes nothing.
  if (allianceKnown && !alliance && allianceClanId == clanId) return;
  alliance.reset();
  allianceClanId = clanId;
  allianceKnown = true;
  ++revision;
}

void ClanRelationsStore::ForgetAlliance() {
  if (!std::exchange(allianceKnown, false)) return;
  alliance.reset();
  ++revision;
}

void ClanRelationsStore::ClearInvitation() {
  if (!invitation) return;
  invitation.reset();
  ++invitationRevision;
}

void ClanRelationsStore::Reset() {
  if (!declared && !attackers && !allianceKnown && !invitation) return;
  DropWars();
  // Not done through ForgetAlliance, which would advance the revision a second time.
  alliance.reset();
  allianceKnown = false;
  ClearInvitation();
  ++revision;
}

}  // namespace orvessa
