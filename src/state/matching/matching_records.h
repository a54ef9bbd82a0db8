#pragma once

#include <string>
#include <vector>

#include "runtime/collections.h"
#include "state/opcodes.h"

namespace orvessa {

struct MatchingOpcode {
  enum : int {
    Rooms = 0x9C,
    RoomDetails = 0x9D,
    Roster = Extended(0x0008),
    Closed = Extended(0x0009),
    MemberChanged = Extended(0x000A),
    Invitation = Extended(0x0035),
    Waiters = Extended(0x0036),
  };
};

struct MatchingListedMember {
  std::string name;
  std::int32_t classId = 0;

  bool operator==(const MatchingListedMember&) const = default;
};

// A row of the room list.
struct MatchingRoomSummary {
  std::int32_t id = 0, location = 0, minLevel = 0, maxLevel = 0, capacity = 0;
  std::string title, leaderName;
  std::vector<MatchingListedMember> members;

  bool operator==(const MatchingRoomSummary&) const = default;
};

// The room that the character is in.
struct MatchingRoom {
  std::int32_t id = 0, capacity = 0, minLevel = 0, maxLevel = 0, lootRule = 0, location = 0;
  std::string title;

  bool operator==(const MatchingRoom&) const = default;
};

struct MatchingRoomMember {
  // Bound: a member who is in the owner's party, and therefore can neither be expelled nor leave.
  enum Status : std::int32_t { Ordinary, Owner, Bound };

  std::int32_t id = 0, classId = 0, level = 0, location = 0, status = Ordinary;
  std::string name;

  bool operator==(const MatchingRoomMember&) const = default;
};
using MatchingRoster = OrderedMap<std::int32_t, MatchingRoomMember>;

// A player without a room who looks for a party.
struct MatchingWaiter {
  std::string name;
  std::int32_t classId = 0, level = 0;

  bool operator==(const MatchingWaiter&) const = default;
};

struct MatchingInvitation {
  std::int64_t generation = 0;
  std::string requester, roomTitle;
  double deadline = 0;

  bool operator==(const MatchingInvitation&) const = default;
};

// The settings that the owner chooses for a room. The constructor throws ArgumentError, with a message for the player,
// for invalid ones.
struct MatchingRoomSettings {
  static constexpr int MinimumCapacity = 2, MaximumCapacity = 9, MaximumLevel = 255;

  MatchingRoomSettings(std::string title, std::int32_t capacity, std::int32_t minLevel, std::int32_t maxLevel,
                       std::int32_t lootRule);
  bool Match(const MatchingRoom& room) const;

  std::string title;
  std::int32_t capacity, minLevel, maxLevel, lootRule;
};

}  // namespace orvessa
