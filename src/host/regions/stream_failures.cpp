/*
 * Decides when streaming stops after a failure and when it starts again. Fail sets the flag and
 * the message; RecoverFailedNetworkStream waits and then calls StartAgain, which clears both and
 * asks for a new plan. The retry count survives that, so repeated failures wait longer. Failures
 * of the view leave the flag alone and only set a time until which the view rests.
 */
#include "host/regions/stream_failures.h"

#include <algorithm>
#include <cmath>

#include "measure/game_performance.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

constexpr double FirstRetrySeconds = 3, LongestRetrySeconds = 30;
constexpr double OptionalFailureSeconds = 60;
constexpr int OptionalFailureLines = 16;  // log lines allowed within that time

}  // namespace

// ---- The stream

void StreamFailures::Fail(std::string text, const std::exception& error) {
  failed = true;
  stream.host.status = failure = std::move(text);
  LogException("[OVWorld] The stream has failed", error);
}

void StreamFailures::RecoverFailedNetworkStream() {
  if (!failed) return failedAt.reset();
  if (!stream.Streams() || stream.Opening() || stream.host.streamingPaused) return;
  // The wait starts at the first frame in which a retry is possible, not at the failure itself.
  if (!failedAt) failedAt = stream.Now();
  // Waits 3, 6, 12 and 24 s for 0 to 3 earlier retries, then 30 s, as 48 exceeds the cap.
  if (stream.Now() - *failedAt < std::min(LongestRetrySeconds, std::ldexp(FirstRetrySeconds, recoveries))) return;
  // This call also advances the retry count, and must precede StartAgain, which clears the
  // message.
  LogInfo("[OVWorld] stream auto-retry ", ++recoveries, " after: ", failure);
  GamePerformance::Increment("world.stream_auto_retries");
  StartAgain("RecoverFailedNetworkStream");
}

void StreamFailures::StartAgain(std::string_view by) {
  work.CancelMainRequest(by);
  failedAt.reset();
  failed = false;
  failure.clear();
  stream.main->desired.clear();  // makes the pump request the chunks of a region without a planner again
  work.PlanAgainAtOnce();
}

void StreamFailures::Forget() {
  failed = false;
  failure.clear();
  recoveries = 0;
  viewRetryAt = 0;
}

// ---- The view

void StreamFailures::ReportNetworkOptionalFailure(const std::exception& error) {
  GamePerformance::Increment("world.optional_failures");
  if (stream.Now() - optionalFailuresSince >= OptionalFailureSeconds) {
    optionalFailuresSince = stream.Now();
    optionalFailures = 0;
  }
  // The 17th failure within the period is still counted above, but not logged.
  if (++optionalFailures > OptionalFailureLines) return;
  const bool ofTheDevice = dynamic_cast<const IoError*>(&error) || dynamic_cast<const AccessError*>(&error);
  LogWarning("[OVWorld] optional view retained current floor: ",
             ofTheDevice ? DescribeError(error) : Concat(ErrorName(error), ' ', error.what()));
}

void StreamFailures::PauseView(const std::exception& error) {
  ReportNetworkOptionalFailure(error);
  work.PlanAgain();
  viewRetryAt = stream.Now() + ViewRetrySeconds;
}

}  // namespace orvessa
