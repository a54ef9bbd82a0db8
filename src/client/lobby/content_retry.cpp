/*
 * Turns per-frame polling into a timer: the first frame that allows a retry sets a deadline, a
 * later one starts the attempt, and an end of the wait resets the pauses.
 */
#include "client/lobby/content_retry.h"

#include <algorithm>

#include "host/content_host.h"

namespace orvessa {

void ContentRetry::Observe() {
  const bool waits = client.Stage() == SessionStage::Characters && !client.preparingWorld && !host.GameContentReady();
  if (!waits) failures = 0;
  if (!waits || !host.GameContentCanRetry()) {
    due = 0;
    return;
  }
  const double now = client.clock.Now();
  if (due == 0) {
    // The pauses run 1, 2, 5, 10, 20, 30 seconds and then stay at 30, because the index stops at
    // 5.
    due = now + PauseSeconds[std::min(failures++, std::size(PauseSeconds) - 1)];
  } else if (now >= due) {
    due = 0;
    host.RetryGameContentStartup().Detach();
  }
}

}  // namespace orvessa
