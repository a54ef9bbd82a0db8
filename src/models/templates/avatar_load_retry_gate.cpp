/*
 * Remembers failed jobs with the time at which each may be tried again. Failed lengthens the
 * pause, Succeeded forgets the job, and a job without an entry is ready at once.
 */
#include "models/templates/avatar_load_retry_gate.h"

#include <algorithm>
#include <cmath>

#include "runtime/errors.h"

namespace orvessa {
namespace {

constexpr int MostAttempts = 5;
constexpr double FirstPause = 5, LongestPause = 60;

}  // namespace

AvatarLoadRetryGate::AvatarLoadRetryGate(int capacity) : capacity(capacity) {
  if (capacity < 1 || capacity > LargestCapacity) throw RangeError("The capacity is out of range", "capacity");
}

bool AvatarLoadRetryGate::Ready(std::string_view job, double now) const {
  const auto found = failures.find(job);
  return found == failures.end() || now >= found->second.due;
}

void AvatarLoadRetryGate::Failed(std::string_view job, double now) {
  if (job.empty() || !std::isfinite(now)) throw ArgumentError("Avatar retry identity/time");
  // Only a new job needs room. The entry with the smallest touch, whose last failure is the
  // oldest, makes way.
  if (!failures.contains(job) && Count() == capacity)
    failures.erase(std::ranges::min_element(failures, {}, [](const auto& known) { return known.second.touch; }));
  Failure& failure = failures[std::string(job)];
  failure.attempts = std::min(MostAttempts, failure.attempts + 1);
  // The third attempt gives 5 * 2^2 = 20 seconds; the fifth gives 80, cut to 60. Attempts stop
  // counting at five.
  failure.due = now + std::min(LongestPause, std::ldexp(FirstPause, failure.attempts - 1));
  failure.touch = ++clock;
}

void AvatarLoadRetryGate::Succeeded(std::string_view job) {
  if (const auto found = failures.find(job); found != failures.end()) failures.erase(found);
}

void AvatarLoadRetryGate::Clear() {
  failures.clear();
  clock = 0;
}

}  // namespace orvessa
