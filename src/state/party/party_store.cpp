/*
 * Keeps the player's party, a pending invitation and a vote on the loot rule in step with the
 * server. Apply picks a handler by packet key; the handler reads and checks the whole packet
 * before it changes a field, so one that throws leaves the store as it was. Rosters are replaced
 * by new immutable copies. A change of membership goes through MembershipChanged, which ends the
 * vote and outdates captured actions. Packet ages are subtracted from the clock, so deadlines
 * count from the time of sending. ObserveActor sets the own character, without whom vote requests
 * are ignored.
 */
#include "state/party/party_store.h"

#include <algorithm>
#include <set>

#include "runtime/numbers.h"
#include "state/player_name.h"

namespace orvessa {
namespace {

constexpr int TextLimit = 64;
// A vote request that the server wrote this much before the latest result still counts as written after it.
constexpr double VoteOrderSlackSeconds = 0.001;

// The members' statistics, in the order of the packet and of the low bits of the stats mask.
constexpr std::int32_t PartyMember::* Stats[] = {&PartyMember::cp,    &PartyMember::maxCp, &PartyMember::hp,
                                                 &PartyMember::maxHp, &PartyMember::mp,    &PartyMember::maxMp};
// Bits 0 to 5 select the entries of Stats, so the others begin at 0x040. A mask of MaskEnd or more
// has unknown bits and is refused.
constexpr int LevelBit = 0x040, ClassBit = 0x080, UnusedByteBit = 0x100, UnusedNumberBit = 0x200, MaskEnd = 0x400;

// The values, 0 and 1, are compared with a byte of the packet, so the order matters.
enum class MemberForm { Short, Full };

std::int32_t Distribution(std::int32_t rule) {
  Demand(Between(rule, 0, PartyLootRule::Last), "Unknown party loot rule");
  return rule;
}

void Zero(std::int32_t value) { Demand(value == 0, "Unsupported party component"); }

void Validate(const PartyMember& member) {
  Demand(member.id >= 1 && std::ranges::all_of(Stats, [&](auto stat) { return member.*stat >= 0; }),
         "Invalid party member stats");
}

PartyMember ReadMember(WireReader& reader, MemberForm form) {
  // Designated initializers are evaluated in order, so the id is read before the name.
  PartyMember member{.id = reader.D(), .name = reader.S(TextLimit)};
  for (const auto stat : Stats) member.*stat = reader.D();
  Zero(reader.D());
  member.level = reader.C();
  member.classId = reader.H();
  Demand(reader.C() == int(form), "Unsupported party member flag");
  member.race = reader.H();
  Zero(reader.D());
  // The full form ends with one more number than the short one.
  if (form == MemberForm::Full) Zero(reader.D());
  Demand(IsPlayerName(member.name), "Invalid party member name");
  Validate(member);
  return member;
}

// The roster leaves out the own character, hence the size must stay below the capacity. The leader
// is either the own character or listed. While that character is unknown, this part is skipped,
// and ObserveActor makes up for it.
void ValidateRoster(const PartyRoster& roster, std::int32_t leader, std::int32_t actorId) {
  const bool fitsActor = actorId < 1 || (!roster.Contains(actorId) && (leader == actorId || roster.Contains(leader)));
  Demand(roster.size() < PartyStore::PartyCapacity && fitsActor, "Invalid party roster");
  // Names must differ by more than case, because requests and votes identify members by name. The
  // views point into the roster, which outlives this set.
  std::set<std::string_view, OrderNoCase> names;
  for (const auto& [id, member] : roster) Demand(names.insert(member.name).second, "Duplicate party member name");
}

// Rounds up, so 0.2 seconds left still shows 1, and 0 appears only once the deadline is reached.
int SecondsUntil(double deadline, double now) { return TruncateTo<int>(std::ceil(std::max(0.0, deadline - now))); }

}  // namespace

bool PartyStore::Apply(ByteSpan packet, double packetAgeSeconds) {
  Demand(IsMagnitude(packetAgeSeconds), "Invalid party packet age");
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid party frame");
  const int key = PacketKey(packet);
  if (key == WirePacket::ServerExtended) return false;  // too short for a sub-opcode
  WireReader reader = BodyOf(packet);
  switch (key) {
    case PartyOpcode::Invitation: ApplyInvitation(reader, packetAgeSeconds); break;
    case PartyOpcode::JoinAnswer: ApplyJoinAnswer(reader); break;
    case PartyOpcode::Roster: ApplyRoster(reader); break;
    case PartyOpcode::MemberAdded: ApplyMemberAdded(reader); break;
    case PartyOpcode::Ended: ApplyEnd(reader); break;
    case PartyOpcode::MemberRemoved: ApplyMemberRemoved(reader); break;
    case PartyOpcode::MemberStats: ApplyStats(reader); break;
    case PartyOpcode::Positions: ApplyPositions(reader); break;
    case PartyOpcode::LootVoteRequest: ApplyVoteRequest(reader, packetAgeSeconds); break;
    case PartyOpcode::LootVoteResult: ApplyVoteResult(reader, packetAgeSeconds); break;
    default: return false;
  }
  lastPacketKey = key;
  lastPacketAge = packetAgeSeconds;
  // Statistics and positions have a revision of their own, in addition to the general one.
  if (key == PartyOpcode::MemberStats || key == PartyOpcode::Positions) ++statsRevision;
  // Rises for each accepted packet, even if its handler found nothing to change, as for the
  // removal of an unknown member.
  ++revision;
  return true;
}

void PartyStore::ApplyInvitation(WireReader& reader, double age) {
  std::string name = reader.S(TextLimit);
  const std::int32_t rule = Distribution(reader.D());
  reader.End();
  Demand(IsPlayerName(name), "Invalid party inviter");
  // Now may throw, so it is called before any field changes. A packet that is 2 seconds old leaves
  // 2 seconds less to answer.
  invitationDeadline = Now() + InvitationTimeoutSeconds - age;
  // Rises even for an invitation that arrives expired, so an answer meant for the previous one no
  // longer matches.
  ++invitationGeneration;
  inviteLootRule = rule;
  invitationExpired = age >= InvitationTimeoutSeconds;
  inviter = invitationExpired ? std::nullopt : std::optional(std::move(name));
}

void PartyStore::ApplyJoinAnswer(WireReader& reader) {
  const bool accepted = CheckedFlag(reader.D(), "Invalid party answer");
  // Two more numbers follow only when this one is not 0.
  if (reader.D() != 0) {
    Zero(reader.D());
    Zero(reader.D());
  }
  reader.End();
  lastJoinResponse = accepted;
  ++joinResponseRevision;
}

void PartyStore::ApplyRoster(WireReader& reader) {
  const std::int32_t leader = reader.D(), rule = Distribution(reader.C());
  const int count = reader.C();
  Demand(leader >= 1 && count <= MaximumMembers, "Invalid party header");
  PartyRoster roster;
  for (int i = 0; i < count; ++i) {
    const PartyMember member = ReadMember(reader, MemberForm::Full);
    Demand(roster.Add(member.id, member), "Duplicate party member");
  }
  reader.End();
  ValidateRoster(roster, leader, ownId);
  InstallParty(std::move(roster), leader, rule);
}

void PartyStore::ApplyMemberAdded(WireReader& reader) {
  const std::int32_t leader = reader.D(), rule = Distribution(reader.D());
  const PartyMember member = ReadMember(reader, MemberForm::Short);
  reader.End();
  Demand(leader >= 1, "Invalid party leader");
  PartyRoster roster = *members;
  // Replaces a member with the same id instead of failing. The new record has no position until
  // the next positions packet.
  roster.Set(member.id, member);
  ValidateRoster(roster, leader, ownId);
  InstallParty(std::move(roster), leader, rule);
}

void PartyStore::ApplyEnd(WireReader& reader) {
  reader.End();
  InstallParty({}, 0, 0);
}

void PartyStore::ApplyMemberRemoved(WireReader& reader) {
  const std::int32_t id = ReadId(reader, "Invalid party member removal");
  // The name is read only to get past it.
  reader.S(TextLimit);
  reader.End();
  PartyRoster roster = *members;
  // An unknown id leaves the membership revision alone, so captured actions and a running vote
  // stay valid.
  if (!roster.Remove(id)) return;
  Publish(std::move(roster));
  MembershipChanged();
}

void PartyStore::ApplyStats(WireReader& reader) {
  const std::int32_t id = reader.D(), mask = reader.H();
  Demand(id >= 1 && mask < MaskEnd, "Unsupported party stat mask");
  const PartyMember* known = members->Find(id);
  // An unknown member is decoded into a temporary record, so that the packet is fully checked
  // before it is dropped.
  PartyMember member = known ? *known : PartyMember{.id = id};
  for (std::size_t bit = 0; bit < std::size(Stats); ++bit) {
    // Only the selected values are in the packet. Mask 0x045 brings cp, hp and, below, the level;
    // the rest keeps its old values.
    if (mask >> bit & 1) member.*Stats[bit] = reader.D();
  }
  if (mask & LevelBit) member.level = reader.C();
  if (mask & ClassBit) member.classId = reader.H();
  if (mask & UnusedByteBit) Zero(reader.C());
  if (mask & UnusedNumberBit) Zero(reader.D());
  reader.End();
  Validate(member);
  if (!known) return;
  PartyRoster roster = *members;
  roster.Set(id, std::move(member));
  Publish(std::move(roster));
}

void PartyStore::ApplyPositions(WireReader& reader) {
  PartyRoster roster = *members;
  std::set<std::int32_t> seen;
  for (int left = reader.Count(MaximumMembers); left > 0; --left) {
    const std::int32_t id = reader.D();
    const WorldPosition position = WorldPosition::Read(reader);
    // An id may appear once per packet. Ids outside the roster are skipped, but their positions
    // must still be read.
    Demand(id >= 1 && seen.insert(id).second, "Invalid party position");
    if (PartyMember* member = roster.Find(id)) {
      member->position = position;
      member->hasPosition = true;
    }
  }
  reader.End();
  Publish(std::move(roster));
}

void PartyStore::ApplyVoteRequest(WireReader& reader, double age) {
  std::string requester = reader.S(TextLimit);
  const std::int32_t rule = Distribution(reader.D());
  reader.End();
  Demand(IsPlayerName(requester), "Invalid party loot requester");

  const double sentAt = Now() - age;
  const PartyMember* leader = members->Find(leaderId);
  // The roster lacks the own character, so a leader's own proposal is not found here and opens no
  // vote.
  if (ownId < 1 || !leader || !EqualsNoCase(leader->name, requester)) return;
  // Takes one request until ClearVote, and none older than the latest result. After a result at
  // 100.0, a request sent at 99.9995 still passes, while one sent at 99.9 is dropped.
  if (voteRequestTaken || lastLootCompletionAt > sentAt + VoteOrderSlackSeconds) return;
  voteRequestTaken = true;
  lastLootResult = -1;
  // An expired request opens no vote, but still counts as taken.
  lootVoteExpired = age >= LootVoteTimeoutSeconds;
  if (!lootVoteExpired) lootVote = {++nextVote, std::move(requester), rule, sentAt + LootVoteTimeoutSeconds};
}

void PartyStore::ApplyVoteResult(WireReader& reader, double age) {
  const std::int32_t result = reader.D(), rule = Distribution(reader.D());
  reader.End();
  CheckedFlag(result, "Invalid party loot result");
  if (!InParty()) return;
  // A result that was delayed must not move this time back.
  lastLootCompletionAt = std::max(lastLootCompletionAt, Now() - age);
  // The server's rule is stored whatever the result was.
  lootRule = rule;
  lastLootResult = result;
  ++lootResultRevision;
  ClearVote();
}

void PartyStore::InstallParty(PartyRoster roster, std::int32_t leader, std::int32_t rule) {
  Publish(std::move(roster));
  leaderId = leader;
  lootRule = rule;
  // Any new party state settles the invitation.
  inviter.reset();
  MembershipChanged();
}

void PartyStore::Publish(PartyRoster roster) { members = std::make_shared<const PartyRoster>(std::move(roster)); }

void PartyStore::MembershipChanged() {
  ++membershipRevision;
  ClearVote();
  lastLootCompletionAt = Never;
}

void PartyStore::ClearVote() {
  lootVote.reset();
  voteRequestTaken = lootVoteExpired = false;
}

// Throws for an invalid time, which would otherwise spoil deadlines and comparisons.
double PartyStore::Now() const {
  const double now = clock->Now();
  if (!IsMagnitude(now)) throw InvalidOperationError("Invalid party clock");
  return now;
}

// Changing from one known character to another drops the whole party. From 0, a roster that came
// early is kept, once it proves to fit the character; if it does not, the error leaves ownId
// unchanged.
void PartyStore::ObserveActor(std::int32_t actorId) {
  RequireArgument(actorId >= 0, "actorId");
  if (actorId == ownId) return;
  if (ownId != 0) {
    Reset();
  } else {
    if (InParty()) ValidateRoster(*members, leaderId, actorId);
    ClearVote();
    ++ownerEpoch;
  }
  ownId = actorId;
  ++revision;
}

// The revisions and the epoch rise instead of returning to 0, so actions captured earlier cannot
// become current again.
void PartyStore::Reset() {
  InstallParty({}, 0, 0);
  ownId = inviteLootRule = lastPacketKey = 0;
  invitationExpired = false;
  invitationDeadline = lastPacketAge = 0;
  lastJoinResponse = lastLootResult = -1;
  ++ownerEpoch;
  ++revision;
}

int PartyStore::PartySize(std::int32_t actorId) const {
  // Adds the own character, whom the roster omits: three members and a known actor give 4, and
  // with actor 0 the result is 3.
  return InParty() ? int(members->size()) + (actorId >= 1 && !members->Contains(actorId)) : 0;
}

bool PartyStore::CanInvite(std::int32_t actorId, std::string_view targetName) const {
  if (!Owns(actorId) || !IsPlayerName(targetName) || InvitationPending()) return false;
  // Outside a party anyone may invite; inside, only the leader while there is room.
  if (InParty() && (actorId != leaderId || PartySize(actorId) >= PartyCapacity)) return false;
  return std::ranges::none_of(*members, [&](const auto& entry) { return EqualsNoCase(entry.second.name, targetName); });
}

bool PartyStore::CanManage(std::int32_t actorId, std::int32_t targetId) const {
  return Owns(actorId) && actorId == leaderId && members->Contains(targetId);
}

// Records the epoch and membership revision, so that IsCurrent can tell after the player's
// confirmation whether the action still fits the party.
PartyMemberAction PartyStore::CaptureAction(PartyMemberActionKind kind, std::int32_t actorId,
                                            std::int32_t targetId) const {
  RequireArgument(kind <= PartyMemberActionKind::Transfer, "kind");
  const bool leaving = kind == PartyMemberActionKind::Leave;
  if (!Owns(actorId) || !InParty() || !(leaving || CanManage(actorId, targetId)))
    throw InvalidOperationError(L::T("Состав группы или лидер изменился"));
  return {.kind = kind,
          .actorId = actorId,
          .targetId = leaving ? 0 : targetId,
          .targetName = leaving ? "" : members->Find(targetId)->name,
          .leaderId = leaderId,
          .ownerEpoch = ownerEpoch,
          .membershipRevision = membershipRevision};
}

// Leader and names change only together with the membership revision.
bool PartyStore::IsCurrent(const PartyMemberAction& action) const {
  return Owns(action.actorId) && InParty() && action.ownerEpoch == ownerEpoch &&
         action.membershipRevision == membershipRevision;
}

int PartyStore::InvitationSecondsRemaining() const { return inviter ? SecondsUntil(invitationDeadline, Now()) : 0; }

// The generation ties the answer to the invitation that the player saw, not to a newer one.
bool PartyStore::CanAnswerInvitation(std::int32_t actorId, std::int64_t generation) const {
  return Owns(actorId) && !InParty() && InvitationPending() && generation == invitationGeneration;
}

// Notices an invitation whose time ran out. It returns true once, as the inviter is then gone.
bool PartyStore::ObserveInvitation() {
  if (!inviter || InvitationPending()) return false;
  invitationExpired = true;
  DismissInvitation();
  return true;
}

bool PartyStore::DismissInvitation(std::int64_t generation) {
  if (!inviter || generation != invitationGeneration) return false;
  DismissInvitation();
  return true;
}

void PartyStore::DismissInvitation() {
  inviter.reset();
  ++revision;
}

int PartyStore::LootVoteSecondsRemaining() const { return lootVote ? SecondsUntil(lootVote->deadline, Now()) : 0; }

bool PartyStore::CanRequestLootRule(std::int32_t actorId, std::int32_t rule) const {
  // A vote needs someone else in the party, a rule that differs from the current one, and no vote
  // in progress.
  return Owns(actorId) && actorId == leaderId && Between(rule, 0, PartyLootRule::Last) && PartySize(actorId) > 1 &&
         rule != lootRule && !lootVote;
}

bool PartyStore::CanAnswerLootVote(std::int32_t actorId, std::int64_t generation) const {
  // More than 0 seconds implies that a vote exists, so it can be dereferenced behind this test.
  return Owns(actorId) && LootVoteSecondsRemaining() > 0 && !lootVote->answered && lootVote->generation == generation;
}

bool PartyStore::MarkLootVoteAnswered(std::int32_t actorId, std::int64_t generation) {
  if (!CanAnswerLootVote(actorId, generation)) return false;
  // The vote itself stays until its result, its deadline or a change of membership; only a second
  // answer is barred.
  lootVote->answered = true;
  ++revision;
  return true;
}

bool PartyStore::ObserveLootVote() {
  if (!lootVote || LootVoteSecondsRemaining() > 0) return false;
  // ClearVote would not do here: it also resets voteRequestTaken and the expired flag, and a
  // repeated request could reopen the vote.
  lootVote.reset();
  lootVoteExpired = true;
  ++revision;
  return true;
}

}  // namespace orvessa
