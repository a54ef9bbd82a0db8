/*
 * Compares the mixer's clock between frames and gives a reason to restart the output once it has
 * stood still too long. Watch first handles the return from the background, which Pause prepares
 * by clearing resumedAt, then long frames, then ordinary stalls.
 */
#include "audio/gameplay/output_watchdog.h"

#include <utility>

#include "measure/base.h"
#include "runtime/format.h"

namespace orvessa {

std::optional<std::string> OutputWatchdog::Watch(const Reading& reading) {
  const double now = reading.now;
  if (!resumedAt) {
    resumedAt = now;
    lastClock = stalledSince = std::nullopt;
    if (!std::exchange(restartAfterResume, false)) return {};
    return Restart("resumed after background", now);
  }
  const bool stands = reading.expected && reading.mixerClock == lastClock;
  // A stall first seen in a long frame is dated 1.15 s back (1.5 - 0.35), so 0.35 s more is
  // enough.
  if (reading.expected && now - *resumedAt > SettleSeconds && reading.frameSeconds > LongFrameSeconds) {
    // The output has already had time to recover during the hitch, so only a short grace is left.
    if (stands && !stalledSince) stalledSince = now - (OutputStallSeconds - LongFrameGraceSeconds);
    return {};
  }
  if (!stands) {
    lastClock = reading.mixerClock;
    stalledSince.reset();
    return {};
  }
  if (!stalledSince) stalledSince = now;
  if (now - *stalledSince < OutputStallSeconds || now < nextRestart) return {};
  return Restart(Format(Culture::Invariant(), "mixer clock stopped {0:F1} s", now - *stalledSince), now);
}

std::optional<std::string> OutputWatchdog::Restart(std::string reason, double now) {
  // With no last clock, the next reading counts as movement, so the new output gets a full stall
  // period.
  lastClock = stalledSince = std::nullopt;
  nextRestart = now + OutputRestartInterval;
  return reason;
}

void OutputWatchdog::Pause(bool paused, double now) {
  const std::optional<double> since = std::exchange(backgroundSince, paused ? std::optional(now) : std::nullopt);
  if (paused || !since) return;
  resumedAt.reset();
  restartAfterResume = now - *since > ResumeRestartSeconds;
}

}  // namespace orvessa
