#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "protocol/wire_reader.h"
#include "state/opcodes.h"

namespace orvessa {

struct DuelOpcode {
  enum : int {
    AskStart = Extended(0x4D),
    Ready = Extended(0x4E),
    Start = Extended(0x4F),
    End = Extended(0x50),
    UserInfo = Extended(0x51),
  };
};

enum class DuelPhase { None, Preparing, Fighting };

struct DuelOpponent {
  std::string name;
  std::int32_t objectId = 0, classId = 0, level = 0;
  std::int32_t hp = 0, maxHp = 0, mp = 0, maxMp = 0, cp = 0, maxCp = 0;

  bool operator==(const DuelOpponent&) const = default;
};

// The challenge to the own character, and the duel that he fights. Main thread.
class DuelStore {
 public:
  static constexpr int MaximumOpponents = 9;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  // Called when a system message announces a duel. `opponent` may be empty.
  void Prepare(std::string_view opponent);
  // Drops the challenge. Returns false unless the one of this generation is still pending.
  bool DismissRequest(std::int64_t generation);
  // Clears everything; generations go on counting.
  void Reset();

  DuelPhase Phase() const { return phase; }
  bool PartyDuel() const { return partyDuel; }
  const std::vector<DuelOpponent>& Opponents() const { return opponents; }
  const std::string& PendingOpponent() const { return pendingOpponent; }  // known by name only; may be empty

  const std::optional<std::string>& Requester() const { return requester; }
  bool RequestParty() const { return requestParty; }
  std::int64_t RequestGeneration() const { return requestGeneration; }

  std::int64_t Revision() const { return revision; }
  std::int64_t StatsRevision() const { return statsRevision; }

  bool operator==(const DuelStore&) const = default;

 private:
  void ApplyOpponent(WireReader& reader);

  DuelPhase phase = DuelPhase::None;
  bool partyDuel = false, requestParty = false;
  std::vector<DuelOpponent> opponents;
  std::string pendingOpponent;
  std::optional<std::string> requester;
  std::int64_t requestGeneration = 0, revision = 0, statsRevision = 0;
};

}  // namespace orvessa
