#pragma once

#include <cstdint>
#include <string>

#include "runtime/collections.h"
#include "state/opcodes.h"
#include "state/world/world_position.h"

namespace orvessa {

struct PartyOpcode {
  enum : int {
    Invitation = 0x39,
    JoinAnswer = 0x3A,
    Roster = 0x4E,
    MemberAdded = 0x4F,
    Ended = 0x50,
    MemberRemoved = 0x51,
    MemberStats = 0x52,
    Positions = 0xBA,
    LootVoteRequest = Extended(0x00C1),
    LootVoteResult = Extended(0x00C2),
  };
};

struct PartyLootRule {
  enum : std::int32_t { Finder, Random, RandomWithSpoil, ByTurn, ByTurnWithSpoil, Last = ByTurnWithSpoil };

  // Returns the translated name of a loot rule.
  static std::string Name(std::int32_t rule);
};

struct PartyMember {
  std::int32_t id = 0, level = 0, classId = 0, race = 0;
  std::int32_t cp = 0, maxCp = 0, hp = 0, maxHp = 0, mp = 0, maxMp = 0;
  std::string name;
  WorldPosition position;
  bool hasPosition = false;

  bool operator==(const PartyMember&) const = default;
};

// Members by object id, in the server's order, without the own character.
using PartyRoster = OrderedMap<std::int32_t, PartyMember>;

enum class PartyMemberActionKind { Leave, Kick, Transfer };

// An action that the player is asked to confirm, and the party that it was meant for.
struct PartyMemberAction {
  PartyMemberActionKind kind = PartyMemberActionKind::Leave;
  std::int32_t actorId = 0, targetId = 0;
  std::string targetName;
  std::int32_t leaderId = 0;
  std::int64_t ownerEpoch = 0, membershipRevision = 0;
};

// The leader's proposal of another loot rule. Any change of the roster ends it.
struct PartyLootVote {
  std::int64_t generation = 0;
  std::string requester;
  std::int32_t proposedRule = 0;
  double deadline = 0;
  bool answered = false;

  bool operator==(const PartyLootVote&) const = default;
};

}  // namespace orvessa
