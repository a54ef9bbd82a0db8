/*
 * Works out when a failed load may be tried again, and sorts the time until equipment was
 * published into counters. The two parts share no state.
 */
#include "actors/prefetch/appearance_retry.h"

#include <algorithm>
#include <string_view>

#include "measure/game_performance.h"
#include "runtime/cancel.h"

namespace orvessa {
namespace {

constexpr int MostDoublings = 5, LongestWaitSeconds = 30;

struct Bucket {
  std::int64_t mostMicroseconds;
  std::string_view armor, weapon;
};
constexpr Bucket Buckets[] = {
    {100'000, "Actors.ArmorPublicationLe100ms", "Actors.WeaponPublicationLe100ms"},
    {500'000, "Actors.ArmorPublicationLe500ms", "Actors.WeaponPublicationLe500ms"},
    {2'000'000, "Actors.ArmorPublicationLe2s", "Actors.WeaponPublicationLe2s"},
    {10'000'000, "Actors.ArmorPublicationLe10s", "Actors.WeaponPublicationLe10s"},
    {std::numeric_limits<std::int64_t>::max(), "Actors.ArmorPublicationOver10s", "Actors.WeaponPublicationOver10s"},
};

}  // namespace

void AppearanceRetry::Failed(const std::exception& error, double now) {
  // Other errors leave `next` alone. After Started it is Never, so Due stays false.
  if (!dynamic_cast<const IoError*>(&error) && !dynamic_cast<const TimeoutError*>(&error) &&
      !dynamic_cast<const CancelledError*>(&error))
    return;
  // The cap keeps the shift small: the first failure gives 1 << 1 = 2 seconds, and the fifth and
  // later ones give 32, cut to 30.
  attempts = std::min(attempts + 1, MostDoublings);
  next = now + std::min(LongestWaitSeconds, 1 << attempts);
}

void AppearancePublicationLatency::Record(Of what, std::int64_t started) {
  const std::int64_t took = PerformanceWallUs(started);
  const bool armor = what == Of::Armor;
  GamePerformance::Counter(armor ? "Actors.ArmorRequestToPublishUs" : "Actors.WeaponRequestToPublishUs", took);
  // Finds the first limit that is not below the time, so 100'000 falls into the first bucket and
  // 100'001 into the second. The limits must ascend, and the last is the largest possible value,
  // so there is always a match.
  const Bucket& bucket = *std::ranges::lower_bound(Buckets, took, {}, &Bucket::mostMicroseconds);
  GamePerformance::Increment(armor ? bucket.armor : bucket.weapon);
}

std::int64_t PerformanceWallUs(std::int64_t started) { return (Nanoseconds() - started) / 1000; }

}  // namespace orvessa
