#pragma once

#include <optional>

#include "protocol/wire_reader.h"
#include "runtime/clock.h"
#include "state/matching/matching_records.h"

namespace orvessa {

// Rooms in which players who look for a party find each other. A room is no party. Main thread.
class MainPartyMatchingState {
 public:
  static constexpr int MaximumRooms = 512, MaximumMembers = 64, MaximumWaiters = 1024;
  static constexpr double InvitationSeconds = 15;

  explicit MainPartyMatchingState(Clock& clock = Clock::System()) : clock(&clock) {}

  // Whether the packet belonged here. After a DataError nothing has changed.
  bool Apply(ByteSpan packet, double packetAgeSeconds = 0);
  // Another character than before resets the store.
  void ObserveActor(std::int32_t actorId);
  void Reset();

  const std::vector<MatchingRoomSummary>& Rooms() const { return rooms; }
  const std::vector<MatchingWaiter>& Waiters() const { return waiters; }
  const std::optional<MatchingRoom>& Room() const { return room; }
  const MatchingRoster& Members() const { return members; }
  bool HasMemberNamed(std::string_view name) const;
  std::int32_t ActorId() const { return ownId; }
  std::int32_t OwnerId() const { return ownerId; }
  // The server has listed the character in his room.
  bool MembershipConfirmed() const { return membershipConfirmed; }
  bool CanOwnRoom() const { return membershipConfirmed && ownId == ownerId; }
  // The server holds the character in its waiting list.
  bool WaitingEnrollmentKnown() const { return enrolled; }
  void ForgetWaitingEnrollment();

  // One that has lapsed counts as gone; Observe removes it.
  const std::optional<MatchingInvitation>& Invitation() const { return invitation; }
  bool ObserveInvitation();
  int InvitationSecondsRemaining() const;
  bool CanAnswerInvitation(std::int64_t generation) const;
  bool DismissInvitation(std::int64_t generation);

  // What the last packet was, for a window that waits.
  int LastPacket() const { return lastPacket; }  // a MatchingOpcode; 0 for none
  int LastMemberMode() const { return lastMemberMode; }
  double LastPacketAgeSeconds() const { return lastPacketAge; }

  std::int64_t Revision() const { return revision; }
  std::int64_t OwnerEpoch() const { return ownerEpoch; }      // of the character
  std::int64_t RoomEpoch() const { return roomEpoch; }        // of the room
  std::int64_t RoomRevision() const { return roomRevision; }  // of its details
  std::int64_t MembersRevision() const { return membersRevision; }

  bool operator==(const MainPartyMatchingState&) const = default;

 private:
  void ApplyRooms(WireReader& reader);
  void ApplyRoom(WireReader& reader);
  // These two give the packet's mode.
  int ApplyRoster(WireReader& reader);
  int ApplyMember(WireReader& reader);
  void ApplyInvitation(WireReader& reader, double age);
  void ApplyWaiters(WireReader& reader);
  void Install(MatchingRoster roster, std::int32_t owner);
  void ClearRoom();
  double Now() const;

  Clock* clock;
  std::int32_t ownId = 0, ownerId = 0;
  std::vector<MatchingRoomSummary> rooms;
  std::vector<MatchingWaiter> waiters;
  std::optional<MatchingRoom> room;
  MatchingRoster members;
  bool membershipConfirmed = false, enrolled = false;
  std::optional<MatchingInvitation> invitation;
  std::int64_t nextInvitation = 0;
  int lastPacket = 0, lastMemberMode = -1;
  double lastPacketAge = 0;
  std::int64_t revision = 0, ownerEpoch = 0, roomEpoch = 0, roomRevision = 0, membersRevision = 0;
};

}  // namespace orvessa
