#pragma once

#include <vector>

#include "state/requests.h"

namespace orvessa {

struct AutoPeelOpcode {
  enum : int { Ready = Extended(0x303), Result = Extended(0x304), Stopped = Extended(0x305) };
};
struct AutoPeelRequest {
  enum : int { Ready = Extended(0x244), Peel = Extended(0x245), Stop = Extended(0x246) };
};

struct ItemAutoPeelReward {
  std::int32_t itemId = 0;
  std::int64_t count = 0;

  bool operator==(const ItemAutoPeelReward&) const = default;
};

// The server's latest answers about opening boxes one after another. Callers detect a new answer by its revision.
class ItemAutoPeelStore {
 public:
  static constexpr int RewardLimit = 256;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  // Clears everything but the revisions.
  void Reset();

  bool ReadyAccepted() const { return readyAccepted; }
  std::int32_t ReadyObjectId() const { return readyObjectId; }
  std::int64_t ReadyRevision() const { return readyRevision; }
  bool LastSuccess() const { return last.success; }
  std::int64_t LastTotal() const { return last.total; }
  std::int64_t LastRemaining() const { return last.remaining; }
  const std::vector<ItemAutoPeelReward>& LastRewards() const { return last.rewards; }
  std::int64_t ResultRevision() const { return resultRevision; }
  std::int64_t StopRevision() const { return stopRevision; }

  bool operator==(const ItemAutoPeelStore&) const = default;

 private:
  // The result of opening one box.
  struct Result {
    bool success = false;
    std::int64_t total = 0, remaining = 0;
    std::vector<ItemAutoPeelReward> rewards;
    bool operator==(const Result&) const = default;
  };

  bool readyAccepted = false;
  std::int32_t readyObjectId = 0;
  Result last;
  std::int64_t readyRevision = 0, resultRevision = 0, stopRevision = 0;
};

struct ItemAutoPeelRequests {
  static Bytes Ready(std::int32_t objectId) { return BeginRequest(AutoPeelRequest::Ready).D(objectId).Bytes(); }
  // Opens one box. `total` and `remaining` count the boxes of the whole run.
  static Bytes Peel(std::int32_t objectId, std::int64_t total, std::int64_t remaining) {
    RequireArgument(remaining >= 1 && total >= remaining, "remaining");
    return BeginRequest(AutoPeelRequest::Peel).D(objectId).Q(total).Q(remaining).Bytes();
  }
  static Bytes Stop() { return BeginRequest(AutoPeelRequest::Stop).C(0).Bytes(); }
};

}  // namespace orvessa
