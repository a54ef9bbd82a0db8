/*
 * Holds the player's rights in his clan and runs one query at a time about its ranks and members.
 * Bind adopts the rights that world and social store agree on, and a change there clears the
 * answers. A query goes through Begin, QueryBytes and Apply, which parses a packet into a local
 * value and stores it only if the pending query asked for it. An answer, Cancel and ObserveTimeout
 * all free the slot through Answered. The revision grows when a query starts or ends and on a
 * reset, the epoch only on a reset.
 */
#include "state/clan/clan_management_store.h"

#include <algorithm>

#include "runtime/text.h"
#include "state/clan/clan_management_requests.h"
#include "state/packet_checks.h"
#include "state/world/world_state.h"

namespace orvessa {
namespace {

constexpr int TitleLimit = 128, LargestClan = 1500;

std::string ReadName(WireReader& reader) {
  std::string name = reader.S(SocialTextLimit);
  Demand(!IsBlank(name), "Clan member name");
  return name;
}

// Passes the rank through, so that a value can be checked as it is read. Members may have rank 0,
// while rows about ranks start at 1.
std::int32_t Ranked(std::int32_t rank, int lowest, const char* rule = "Clan rank") {
  Demand(Between(rank, lowest, ClanManagementStore::Ranks), rule);
  return rank;
}

}  // namespace

// Returns null unless the world and the social store agree on the player's clan.
Snapshot<ClanAuthority> ClanManagementStore::Candidate() const {
  const WorldEntity* owner = world->Player();
  const bool agreed = owner && owner->clanAuthority && owner->clanAuthority->ownerId == owner->objectId &&
                      owner->clanMembershipKnown && owner->clanId == owner->clanAuthority->clanId &&
                      social->ClanMembershipKnown() && social->ClanId() == owner->clanId;
  return agreed ? owner->clanAuthority : nullptr;
}

void ClanManagementStore::Bind() {
  Snapshot<ClanAuthority> next = Candidate();
  if (next == authority) return;
  // A null candidate is a change too, so losing the rights clears the data as well.
  authority = std::move(next);
  ResetData();
}

void ClanManagementStore::Require() const {
  if (!Ready()) throw InvalidOperationError("Clan authority has not been received or changed");
}

void ClanManagementStore::ResetData() {
  pending.reset();
  member.reset();
  memberRoster.reset();
  memberPower.reset();
  gradeCounts.clear();
  rankPrivileges.clear();
  ++epoch;
  ++revision;
}

void ClanManagementStore::Reset() {
  authority.reset();
  ResetData();
}

bool ClanManagementStore::IsUnit(std::int32_t number) {
  constexpr std::int32_t Units[] = {
      ClanUnitNumber::Main, ClanUnitNumber::Academy, ClanUnitNumber::Elite, 200, 1001, 1002, 2001, 2002};
  return std::ranges::count(Units, number) > 0;
}

const Clan* ClanManagementStore::MainUnit() const {
  if (!Ready()) return nullptr;
  const Snapshot<Clan>* unit = social->ClanUnits()->Find(ClanUnitNumber::Main);
  return unit && (*unit)->id == authority->clanId ? unit->get() : nullptr;
}

// The same member may be listed both in the main unit and in another.
const ClanMember* ClanManagementStore::FindMember(std::string_view name) const {
  if (!Ready() || name.empty()) return nullptr;
  const ClanMember* found = nullptr;
  for (const auto& [type, unit] : *social->ClanUnits()) {
    if (unit->id != authority->clanId) continue;
    for (const ClanMember& each : *unit->members) {
      if (!EqualsNoCase(each.name, name)) continue;
      // Ids are compared only when both rows have one: 0 and 57 pass, 57 and 57 pass, 57 and 58
      // throw.
      Demand(!found || found->objectId < 1 || each.objectId < 1 || found->objectId == each.objectId,
             "Ambiguous clan member identity");
      // The last match wins. The pointer leads into the social store's roster and does not own it.
      found = &each;
    }
  }
  return found;
}

Snapshot<ClanQuery> ClanManagementStore::Begin(ClanQueryKind kind, std::string_view name, std::int32_t rank,
                                               double now) {
  using enum ClanQueryKind;
  Require();
  if (pending) throw InvalidOperationError("Another clan query is pending");
  // An infinite start would never time out, and a NaN would time out at once, because the `<` in
  // ObserveTimeout would be false.
  RequireArgument(std::isfinite(now) && now >= 0, "now");
  if ((kind == Member || kind == MemberPower) && !FindMember(name)) throw ArgumentError("Known clan member required");
  RequireArgument(kind != RankPower || Between(rank, 1, Ranks), "rank");
  pending = std::make_shared<const ClanQuery>(kind, std::string(name), rank, ClanUnitNumber::Main, now);
  ++revision;
  return pending;
}

Bytes ClanManagementStore::QueryBytes(const Snapshot<ClanQuery>& query) const {
  Require();
  if (!query || query != pending) throw InvalidOperationError("Clan query context changed");
  return ClanManagementRequests::Query(*query);
}

void ClanManagementStore::Answered() {
  pending.reset();
  ++revision;
}

// A stale query is ignored, so its holder cannot end the one that has replaced it.
void ClanManagementStore::Cancel(const Snapshot<ClanQuery>& query) {
  if (query && query == pending) Answered();
}

bool ClanManagementStore::ObserveTimeout(double now) {
  // A query started at 100 is still open at 114.9 and ends at 115; an answer after that is
  // dropped.
  if (!pending || now - pending->started < AnswerSeconds) return false;
  Answered();
  return true;
}

bool ClanManagementStore::ExpectsOf(ClanQueryKind kind, std::string_view name) const {
  // Expects comes first because it guarantees that `pending` is not null. The member must also
  // still be in the roster, which may have changed since Begin.
  return Expects(kind) && EqualsNoCase(pending->name, name) && FindMember(name);
}

bool ClanManagementStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Clan management frame");
  const auto apply = [&](void (ClanManagementStore::*read)(WireReader&)) {
    WireReader reader = BodyOf(packet);
    (this->*read)(reader);
    // True even when the handler has discarded the answer, since the packet still belonged to this
    // store.
    return true;
  };
  switch (PacketKey(packet)) {
    case ClanManagementOpcode::MemberDetails: return apply(&ClanManagementStore::ApplyMember);
    case ClanManagementOpcode::MemberPower: return apply(&ClanManagementStore::ApplyMemberPower);
    case ClanManagementOpcode::GradeCounts: return apply(&ClanManagementStore::ApplyGradeCounts);
    case ClanManagementOpcode::RankPrivileges: return apply(&ClanManagementStore::ApplyRankPrivileges);
    default: return false;
  }
}

void ClanManagementStore::ApplyMember(WireReader& reader) {
  // Braces evaluate left to right, so this is the wire order. The rank comes after the title there
  // but is declared before it, and is therefore read separately.
  ClanMemberDetails next{.unit = reader.D(), .name = ReadName(reader), .title = reader.S(TitleLimit)};
  next.rank = reader.D();
  next.unitName = reader.S(SocialTextLimit);
  next.sponsor = reader.S(SocialTextLimit);
  reader.End();
  Ranked(next.rank, 0);
  Demand(IsUnit(next.unit), "Clan member unit");
  if (!ExpectsOf(ClanQueryKind::Member, next.name)) return;
  member = std::move(next);
  memberRoster = social->ClanUnits();
  Answered();
}

void ClanManagementStore::ApplyMemberPower(WireReader& reader) {
  ClanMemberPower next{.rank = reader.D(), .name = ReadName(reader)};
  next.privileges = reader.D();
  reader.End();
  Ranked(next.rank, 0);
  if (!ExpectsOf(ClanQueryKind::MemberPower, next.name)) return;
  memberPower = std::move(next);
  Answered();
}

void ClanManagementStore::ApplyGradeCounts(WireReader& reader) {
  const int rows = reader.Count(Ranks);
  // Nine rows of two 4-byte numbers leave exactly 72 bytes, which also rules out trailing data
  // without a call to End.
  Demand(rows == Ranks && reader.Remaining() == rows * 8, "Clan grade count");
  RankMap next;
  for (int i = 0; i < rows; ++i) {
    const std::int32_t rank = Ranked(reader.D(), 1, "Clan grade row"), members = reader.D();
    // Nine rows with distinct ranks from 1 to 9 cover every rank, so a repeated rank would mean a
    // missing one.
    Demand(Between(members, 0, LargestClan) && next.emplace(rank, members).second, "Clan grade row");
  }
  if (!Expects(ClanQueryKind::Grades)) return;
  gradeCounts = std::move(next);
  Answered();
}

void ClanManagementStore::ApplyRankPrivileges(WireReader& reader) {
  const std::int32_t rank = Ranked(reader.D(), 1), action = reader.D(), privileges = reader.D();
  reader.End();
  Demand(Between(action, 0, 1), "Clan rank query action");
  // An answer with action 1 is well formed but never stored. Privileges of ranks queried earlier
  // stay in the map until ResetData.
  if (action != 0 || !Expects(ClanQueryKind::RankPower) || pending->rank != rank) return;
  rankPrivileges[rank] = privileges;
  Answered();
}

}  // namespace orvessa
