/*
 * Measures how much of a frame imports have used and defers steps that no longer fit. The window's
 * length follows the loading situation.
 */
#include "import/pacing/world_import_budget.h"

#include <cmath>
#include <utility>

#include "runtime/errors.h"
#include "runtime/process_wide.h"

namespace orvessa {

LoadingSituation& LoadingSituation::Now() { return ProcessWide<LoadingSituation>(); }

bool WorldImportBudget::ShouldDefer(int currentFrame, double now, double predictedSeconds) {
  if (!std::isfinite(now) || now < 0 || !std::isfinite(predictedSeconds) || predictedSeconds < 0)
    throw RangeError("Times of an import must be finite and not negative");
  const bool first = std::exchange(frame, currentFrame) != currentFrame;
  if (first) opened = now;
  // The frame's first question is granted and the others are deferred, whatever the time.
  if (LoadingSituation::Now().stepByStep) return !first;
  const double elapsed = now - opened, window = WindowSeconds();
  // With 1.5 ms of a 2 ms window gone, a step of 0.6 ms is deferred. A clock that ran backwards
  // also defers.
  return elapsed < 0 || elapsed >= window || window - elapsed < predictedSeconds;
}

// The order matters when several conditions hold: the lobby wins over a loading burst.
double WorldImportBudget::WindowSeconds() {
  const LoadingSituation& now = LoadingSituation::Now();
  if (now.lobby) return LobbySecondsPerFrame;
  if (now.loadingBurst) return LoadingSecondsPerFrame;
  if (now.fillBurst && now.viewHoles) return FillBurstSecondsPerFrame;
  return now.backlog > 1 || now.viewHoles ? BacklogSecondsPerFrame : SecondsPerFrame;
}

}  // namespace orvessa
