/*
 * Decodes the server's answers about opening boxes one after another, with a separate revision for
 * each of the three packet kinds, so an answer equal to the last one still shows as new.
 */
#include "state/auto_peel/auto_peel_store.h"

namespace orvessa {

bool ItemAutoPeelStore::Apply(ByteSpan packet) {
  const int key = PacketKey(packet);
  if (key != AutoPeelOpcode::Ready && key != AutoPeelOpcode::Result && key != AutoPeelOpcode::Stopped) return false;
  WireReader reader = BodyOf(packet);
  if (key == AutoPeelOpcode::Ready) {
    const bool accepted = reader.C() != 0;
    const std::int32_t objectId = reader.D();
    reader.End();
    readyAccepted = accepted;
    readyObjectId = objectId;
    ++readyRevision;
  } else if (key == AutoPeelOpcode::Result) {
    constexpr int UnusedBytes = 6;
    // Braced initializers run from left to right, so these reads follow the wire order: success,
    // total, remaining.
    Result result{reader.C() != 0, reader.Q(), reader.Q(), {}};
    for (int left = reader.Count(RewardLimit); left > 0; --left) {
      result.rewards.push_back({reader.D(), reader.Q()});
      reader.Skip(UnusedBytes);
    }
    reader.End();
    last = std::move(result);
    ++resultRevision;
  } else {
    reader.C();
    reader.End();
    ++stopRevision;
  }
  return true;
}

void ItemAutoPeelStore::Reset() {
  readyAccepted = false;
  readyObjectId = 0;
  last = {};
}

}  // namespace orvessa
