/*
 * Rejects progress numbers that contradict each other and decides when the next report is due.
 */
#include "content/game_update_progress.h"

#include "measure/base.h"
#include "runtime/clock.h"
#include "runtime/errors.h"

namespace orvessa {

GameUpdateProgress::GameUpdateProgress(GameUpdateStage stage, std::string detail, std::int64_t readyBytes,
                                       std::int64_t totalBytes, int readyFiles, int totalFiles)
    : stage(stage),
      detail(std::move(detail)),
      readyBytes(readyBytes),
      totalBytes(totalBytes),
      readyFiles(readyFiles),
      totalFiles(totalFiles) {
  // Unknown is -1 and thus below any valid readyBytes, so it is exempted by name; another negative
  // total, such as -5, fails the comparison. Zero of zero files is valid.
  if (readyBytes < 0 || (totalBytes != Unknown && totalBytes < readyBytes) || readyFiles < 0 ||
      totalFiles < readyFiles) {
    throw RangeError("Invalid game update progress");
  }
}

// The next time counts from this report, not from the missed deadline, so a long pause causes no
// burst. With 0.1 seconds, a report at 5.00 blocks one at 5.05 and allows one at 5.10. A forced
// report restarts the interval too.
bool ReportPace::Due(bool force) {
  const double now = Clock::System().Now();
  if (!force && now < next) return false;
  next = now + interval;
  return true;
}

}  // namespace orvessa
