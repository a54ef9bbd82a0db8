#pragma once

#include <optional>

#include "protocol/wire_reader.h"
#include "runtime/clock.h"
#include "state/matching/matching_records.h"

namespace orvessa {

// Rooms in which players who look for a party find each other. A room is not a party. Main thread.
class PartyMatchingStore {
 public:
  static constexpr int MaximumRooms = 512, MaximumMembers = 64, MaximumWaiters = 1024;
  static constexpr double InvitationSeconds = 15;

  explicit PartyMatchingStore(Clock& clock = Clock::System()) : clock(&clock) {}

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet, double packetAgeSeconds = 0);
  // Resets the store when `actorId` is another character than before.
  void ObserveActor(std::int32_t actorId);
  void Reset();

  const std::vector<MatchingRoomSummary>& Rooms() const { return rooms; }
  const std::vector<MatchingWaiter>& Waiters() const { return waiters; }
  const std::optional<MatchingRoom>& Room() const { return room; }
  const MatchingRoster& Members() const { return members; }
  bool HasMemberNamed(std::string_view name) const;
  std::int32_t ActorId() const { return ownId; }
  std::int32_t OwnerId() const { return ownerId; }
  // True once the server has listed the character among the members of his room.
  bool MembershipConfirmed() const { return membershipConfirmed; }
  bool CanOwnRoom() const { return membershipConfirmed && ownId == ownerId; }
  // True while the server has the character on its waiting list.
  bool WaitingEnrollmentKnown() const { return enrolled; }
  void ForgetWaitingEnrollment();

  // An expired invitation cannot be answered any more; ObserveInvitation removes it.
  const std::optional<MatchingInvitation>& Invitation() const { return invitation; }
  bool ObserveInvitation();
  int InvitationSecondsRemaining() const;
  bool CanAnswerInvitation(std::int64_t generation) const;
  bool DismissInvitation(std::int64_t generation);

  // The kind of the last packet, for a window that waits for an answer.
  int LastPacket() const { return lastPacket; }  // a MatchingOpcode; 0 for none
  int LastMemberMode() const { return lastMemberMode; }
  double LastPacketAgeSeconds() const { return lastPacketAge; }

  std::int64_t Revision() const { return revision; }
  std::int64_t OwnerEpoch() const { return ownerEpoch; }      // changes with the character
  std::int64_t RoomEpoch() const { return roomEpoch; }        // changes with the room
  std::int64_t RoomRevision() const { return roomRevision; }  // changes with the room's details
  std::int64_t MembersRevision() const { return membersRevision; }

  bool operator==(const PartyMatchingStore&) const = default;

 private:
  void ApplyRooms(WireReader& reader);
  void ApplyRoom(WireReader& reader);
  // Both return the packet's mode.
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
