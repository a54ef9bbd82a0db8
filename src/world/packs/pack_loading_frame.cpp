/*
 * Limits the loading work in a frame: HasTime measures a slice of time shared by its callers, and
 * Turn suspends a coroutine until a frame has some of it left.
 */
#include "world/packs/pack_loading_frame.h"

#include "import/pacing/world_import_budget.h"
#include "runtime/process_wide.h"

namespace orvessa {

bool PackLoadingFrame::HasTime() {
  auto& slice = ProcessWide<PackLoadingFrame>();
  const double now = Clock::System().Now();
  if (std::exchange(slice.frame, MainThread::Frame()) != MainThread::Frame()) slice.opened = now;
  const LoadingSituation& situation = LoadingSituation::Now();
  return now - slice.opened < (situation.loadingBurst  ? LoadingSecondsPerFrame
                               : situation.entryScreen ? EntrySecondsPerFrame
                                                       : GameplaySecondsPerFrame);
}

Task<> PackLoadingFrame::Turn(CancelToken token) {
  // Checked before the time, so a cancelled caller stops even when the frame has time left.
  token.ThrowIfCancelled();
  while (!HasTime()) co_await NextFrame(token);
}

}  // namespace orvessa
