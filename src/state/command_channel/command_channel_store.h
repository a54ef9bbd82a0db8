#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "protocol/wire_reader.h"
#include "state/opcodes.h"

namespace orvessa {

struct CommandChannelOpcode {
  enum : int {
    Open = Extended(0x12),
    Close = Extended(0x13),
    AskJoin = Extended(0x1A),
    Info = Extended(0x31),
    PartyMembers = Extended(0x4C),
    PartyUpdate = Extended(0x5C),
  };
};

struct CommandChannelParty {
  std::string leaderName;
  std::int32_t leaderId = 0, memberCount = 0;

  bool operator==(const CommandChannelParty&) const = default;
};

struct CommandChannelMember {
  std::string name;
  std::int32_t objectId = 0, classId = 0;

  bool operator==(const CommandChannelMember&) const = default;
};

// Several parties under one leader. Times are those of the caller's clock. Main thread.
class CommandChannelStore {
 public:
  static constexpr double InvitationSeconds = 15;
  static constexpr int MaximumParties = 64, MaximumMembers = 32;
  using Members = std::vector<CommandChannelMember>;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet, double now = 0, double packetAgeSeconds = 0);
  // To be called right before the members of that leader's party are requested.
  void ExpectMembers(std::int32_t leaderId) { expectedMembersOf = leaderId; }
  // Clears everything; generations go on counting.
  void Reset();

  bool InChannel() const { return inChannel; }
  bool RosterKnown() const { return rosterKnown; }
  const std::string& LeaderName() const { return leaderName; }  // empty while unknown
  std::int32_t MemberCount() const { return memberCount; }
  const std::vector<CommandChannelParty>& Parties() const { return parties; }
  // Returns null until that party's members have arrived.
  const Members* MembersOf(std::int32_t leaderId) const;

  // Name of the player who invites the own party. It stays when the deadline passes without an answer.
  const std::optional<std::string>& Inviter() const { return inviter; }
  double InvitationDeadline() const { return invitationDeadline; }
  std::int64_t InvitationGeneration() const { return invitationGeneration; }
  // Consumes the invitation. Returns false unless the one of this generation is still pending.
  bool TakeInvitation(std::int64_t generation);

  std::int64_t Revision() const { return revision; }
  std::int64_t MembershipRevision() const { return membershipRevision; }

  bool operator==(const CommandChannelStore&) const = default;

 private:
  void ApplyInfo(WireReader& reader);
  void ApplyMembers(WireReader& reader);
  void ApplyUpdate(WireReader& reader);
  void Join();
  void Leave();
  std::vector<CommandChannelParty>::iterator Find(std::int32_t leaderId);

  std::vector<CommandChannelParty> parties;
  std::map<std::int32_t, Members> members;  // by their leader
  bool inChannel = false, rosterKnown = false;
  std::string leaderName;
  std::int32_t memberCount = 0, expectedMembersOf = 0;
  std::optional<std::string> inviter;
  double invitationDeadline = 0;
  std::int64_t invitationGeneration = 0, revision = 0, membershipRevision = 0;
};

}  // namespace orvessa
