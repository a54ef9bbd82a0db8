#pragma once

#include <limits>
#include <optional>
#include <string>
#include <string_view>

#include "runtime/clock.h"
#include "state/party/party_records.h"

namespace orvessa {

// The player's party, the invitation to one, and the vote on its loot rule. An `actorId` is the own character's object
// id as the caller knows it. An expired invitation or vote counts as gone in every query; the two Observe functions
// remove it.
class PartyStore {
 public:
  static constexpr int MaximumMembers = 9, PartyCapacity = 9;  // the own character included
  static constexpr double LootVoteTimeoutSeconds = 30, InvitationTimeoutSeconds = 15;

  explicit PartyStore(Clock& clock = Clock::System()) : clock(&clock) {}

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet, double packetAgeSeconds = 0);
  // Resets the store when `actorId` is another character than before.
  void ObserveActor(std::int32_t actorId);
  // Clears everything; generations and revisions go on counting.
  void Reset();

  // ---- The party
  bool InParty() const { return leaderId > 0; }
  std::int32_t ActorId() const { return ownId; }
  std::int32_t LeaderId() const { return leaderId; }
  std::int32_t LootRule() const { return lootRule; }
  const Snapshot<PartyRoster>& Members() const { return members; }
  int PartySize(std::int32_t actorId) const;
  bool Owns(std::int32_t actorId) const { return actorId >= 1 && actorId == ownId; }
  bool CanInvite(std::int32_t actorId, std::string_view targetName) const;
  bool CanManage(std::int32_t actorId, std::int32_t targetId) const;
  // Throws InvalidOperationError, with a message for the player, when the action is not possible.
  PartyMemberAction CaptureAction(PartyMemberActionKind kind, std::int32_t actorId, std::int32_t targetId) const;
  bool IsCurrent(const PartyMemberAction& action) const;

  // ---- The invitation to the player
  const std::optional<std::string>& Inviter() const { return inviter; }
  std::int64_t InvitationGeneration() const { return invitationGeneration; }
  bool InvitationExpired() const { return invitationExpired; }
  std::int32_t InviteLootRule() const { return inviteLootRule; }
  int InvitationSecondsRemaining() const;
  bool CanAnswerInvitation(std::int32_t actorId, std::int64_t generation) const;
  bool ObserveInvitation();
  bool DismissInvitation(std::int64_t generation);
  void DismissInvitation();

  // ---- The vote
  const std::optional<PartyLootVote>& LootVote() const { return lootVote; }
  bool LootVoteExpired() const { return lootVoteExpired; }
  int LootVoteSecondsRemaining() const;
  bool CanRequestLootRule(std::int32_t actorId, std::int32_t rule) const;
  bool CanAnswerLootVote(std::int32_t actorId, std::int64_t generation) const;
  bool MarkLootVoteAnswered(std::int32_t actorId, std::int64_t generation);
  bool ObserveLootVote();

  // ---- The server's latest answers, for a window that waits. -1: none, 0: no, 1: yes
  int LastJoinResponse() const { return lastJoinResponse; }
  int LastLootResult() const { return lastLootResult; }
  int LastPartyPacket() const { return lastPacketKey; }  // a PartyOpcode; 0 for none
  double LastPartyPacketAgeSeconds() const { return lastPacketAge; }

  std::int64_t Revision() const { return revision; }
  std::int64_t StatsRevision() const { return statsRevision; }
  std::int64_t ViewRevision() const { return revision - statsRevision; }  // without stats and positions
  std::int64_t OwnerEpoch() const { return ownerEpoch; }
  std::int64_t MembershipRevision() const { return membershipRevision; }
  std::int64_t JoinResponseRevision() const { return joinResponseRevision; }
  std::int64_t LootResultRevision() const { return lootResultRevision; }

  bool operator==(const PartyStore&) const = default;

 private:
  static constexpr double Never = -std::numeric_limits<double>::infinity();

  void ApplyInvitation(WireReader& reader, double age);
  void ApplyJoinAnswer(WireReader& reader);
  void ApplyRoster(WireReader& reader);
  void ApplyMemberAdded(WireReader& reader);
  void ApplyEnd(WireReader& reader);
  void ApplyMemberRemoved(WireReader& reader);
  void ApplyStats(WireReader& reader);
  void ApplyPositions(WireReader& reader);
  void ApplyVoteRequest(WireReader& reader, double age);
  void ApplyVoteResult(WireReader& reader, double age);
  void InstallParty(PartyRoster roster, std::int32_t leader, std::int32_t rule);
  void Publish(PartyRoster roster);
  void MembershipChanged();
  void ClearVote();
  bool InvitationPending() const { return inviter && Now() < invitationDeadline; }
  double Now() const;

  Clock* clock;
  std::int32_t ownId = 0, leaderId = 0, lootRule = 0;
  Snapshot<PartyRoster> members = std::make_shared<const PartyRoster>();

  std::optional<std::string> inviter;
  std::int32_t inviteLootRule = 0;
  std::int64_t invitationGeneration = 0;
  double invitationDeadline = 0;
  bool invitationExpired = false;

  std::optional<PartyLootVote> lootVote;
  std::int64_t nextVote = 0;
  bool voteRequestTaken = false, lootVoteExpired = false;
  double lastLootCompletionAt = Never;

  int lastJoinResponse = -1, lastLootResult = -1, lastPacketKey = 0;
  double lastPacketAge = 0;
  std::int64_t revision = 0, statsRevision = 0, ownerEpoch = 0, membershipRevision = 0;
  std::int64_t joinResponseRevision = 0, lootResultRevision = 0;
};

}  // namespace orvessa
