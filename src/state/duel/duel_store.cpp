/*
 * Tracks a duel from the request through preparation and fighting to its end, along with the
 * opponents' stats. Apply moves the phase by opcode, and Prepare also notes an opponent's name
 * when it gets one. New opponents raise both revision and statsRevision, so readers can tell a
 * changed list from changed points.
 */
#include "state/duel/duel_store.h"

#include <algorithm>

#include "runtime/text.h"
#include "state/packet_checks.h"

namespace orvessa {
namespace {

constexpr int NameLimit = 64;

// Ends the reading, so it must come after all other fields of a packet.
bool ReadLastFlag(WireReader& reader) {
  const std::int32_t value = reader.D();
  reader.End();
  return CheckedFlag(value, "Invalid duel flag");
}

}  // namespace

bool DuelStore::Apply(ByteSpan packet) {
  const int key = PacketKey(packet);
  if (!Between(key, DuelOpcode::AskStart, DuelOpcode::UserInfo)) return false;
  WireReader reader = BodyOf(packet);
  switch (key) {
    case DuelOpcode::AskStart: {
      std::string name = reader.S(NameLimit);
      const bool party = ReadLastFlag(reader);
      Demand(!IsBlank(name), "Empty duel requester");
      requester = std::move(name);
      requestParty = party;
      ++requestGeneration;
      ++revision;
      break;
    }
    case DuelOpcode::Ready:
      partyDuel = ReadLastFlag(reader);
      // A late Ready must not turn a running fight back into preparation. The empty name leaves
      // pendingOpponent as it is.
      if (phase == DuelPhase::None) Prepare("");
      break;
    case DuelOpcode::Start:
      partyDuel = ReadLastFlag(reader);
      phase = DuelPhase::Fighting;
      ++revision;
      break;
    case DuelOpcode::End:
      ReadLastFlag(reader);
      phase = DuelPhase::None;
      partyDuel = false;
      pendingOpponent.clear();
      opponents.clear();
      ++revision;
      break;
    case DuelOpcode::UserInfo: ApplyOpponent(reader); break;
  }
  return true;
}

void DuelStore::ApplyOpponent(WireReader& reader) {
  DuelOpponent next{reader.S(NameLimit), reader.D(), reader.D(), reader.D(), reader.D(),
                    reader.D(),          reader.D(), reader.D(), reader.D(), reader.D()};
  reader.End();
  // A negative level or maximum refuses the packet, while negative current points are only raised
  // below: hp of -5 becomes 0.
  Demand(!IsBlank(next.name) && next.objectId >= 1 && std::min({next.level, next.maxHp, next.maxMp, next.maxCp}) >= 0,
         "Invalid duel opponent");
  for (std::int32_t* points : {&next.hp, &next.mp, &next.cp}) *points = std::max(*points, 0);
  const auto known = std::ranges::find(opponents, next.objectId, &DuelOpponent::objectId);
  if (known == opponents.end()) {
    Demand(opponents.size() < MaximumOpponents, "Duel opponent count exceeds limit");
    opponents.push_back(std::move(next));
    // Only a new opponent changes the list, so updates of a known one raise statsRevision alone.
    ++revision;
  } else {
    *known = std::move(next);
  }
  ++statsRevision;
}

void DuelStore::Prepare(std::string_view opponent) {
  if (!IsBlank(opponent) && opponent != pendingOpponent) {
    pendingOpponent = opponent;
    ++revision;
  }
  if (phase != DuelPhase::None) return;
  phase = DuelPhase::Preparing;
  ++revision;
}

bool DuelStore::DismissRequest(std::int64_t generation) {
  if (!requester || generation != requestGeneration) return false;
  requester.reset();
  ++revision;
  return true;
}

void DuelStore::Reset() {
  DuelStore fresh;
  // Counting on prevents a generation from before the reset from matching a later request.
  fresh.requestGeneration = requestGeneration;
  fresh.revision = revision + 1;
  fresh.statsRevision = statsRevision + 1;
  *this = std::move(fresh);
}

}  // namespace orvessa
