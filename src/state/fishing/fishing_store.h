#pragma once

#include <unordered_map>

#include "runtime/clock.h"
#include "state/opcodes.h"
#include "state/world/world_position.h"

namespace orvessa {

struct FishingOpcode {
  enum : int {
    LineCast = Extended(0x001E),
    Ended = Extended(0x001F),
    FightBegins = Extended(0x0027),
    FightUpdate = Extended(0x0028),
    LineState = Extended(0x015A),
    WaterCheck = Extended(0x017C),
  };
};

struct FishingRequests {
  static constexpr int AutoFishOpcode = Extended(0x0105);
  static Bytes AutoFish(bool start);
};

enum class FishingOutcome { None, Lost, Caught, Stopped };
enum class FishingMotion { Cast, Wait, Reel, Pump, End };

// The server's answer whether the own character can fish where he stands.
struct FishingWaterProbe {
  static constexpr double CurrentSeconds = 5;

  bool Current(double now) const { return known && now >= observedSeconds && now - observedSeconds <= CurrentSeconds; }
  bool operator==(const FishingWaterProbe&) const = default;

  bool known = false, eligible = false;
  double observedSeconds = 0;
};

struct FishingActor {
  std::int32_t objectId = 0;
  bool lineCast = false;
  bool sessionObserved = false;  // true from the start of his fishing until he stops
  WorldPosition bait{};
  FishingOutcome outcome = FishingOutcome::None;  // outcome of the last attempt
  FishingMotion motion = FishingMotion::Cast;
  std::int32_t timeSeconds = 0, fishHp = 0;  // of the fight
  double motionSeconds = 0;                  // when the motion began
  std::int64_t revision = 0;

  bool operator==(const FishingActor&) const = default;
};

// The characters that fish, as reported by the server.
class FishingStore {
 public:
  static constexpr std::size_t MaximumActors = 1024;  // the own character is kept beyond that

  explicit FishingStore(const Clock& clock = Clock::System()) : clock(&clock) {}

  // Returns whether it was a fishing packet. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet, std::int32_t playerId, double ageSeconds);
  void Forget(std::int32_t id) { revision += std::int64_t(actors.erase(id)); }
  void InvalidateWater();
  void Reset();

  double Now() const { return clock->Now(); }
  // Returns null for a character that does not fish. The pointer is valid until the next change.
  const FishingActor* Actor(std::int32_t id) const;
  bool IsEmpty() const { return actors.empty(); }
  const FishingWaterProbe& WaterProbe() const { return water; }
  bool AtFishingWater() const { return water.eligible && water.Current(Now()); }
  std::int64_t Revision() const { return revision; }
  // Counts how often the server has said whether the own character's line is cast.
  std::int64_t OwnLineRevision() const { return ownLineRevision; }

  bool operator==(const FishingStore&) const = default;

 private:
  void CheckWater(WireReader& reader, std::int32_t playerId, double at);

  const Clock* clock;
  std::unordered_map<std::int32_t, FishingActor> actors;
  FishingWaterProbe water;
  std::int64_t revision = 0, ownLineRevision = 0;
};

}  // namespace orvessa
