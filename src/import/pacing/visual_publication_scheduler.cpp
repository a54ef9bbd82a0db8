/*
 * Admits visuals to the scene one at a time within a budget per frame. TryBegin hands out a Scope
 * if none is open and the budget has room; ending the Scope charges its duration and admits the
 * next. WaitAsync repeats the attempt in each frame.
 */
#include "import/pacing/visual_publication_scheduler.h"

#include "measure/game_performance.h"
#include "runtime/numbers.h"
#include "runtime/process_wide.h"
#include "settings/graphics/game_graphics_settings.h"

namespace orvessa {
namespace {

struct Publications {
  ActorPublicationBudget budget;
  int frame = -1;
  bool busy = false;
};

}  // namespace

// Time is checked only before a start, so the last publication may overrun. The count is at least
// 1: a factor of 0.05 gives 0.4, which rounds to 0.
bool ActorPublicationBudget::CanStart() const {
  const double factor = GameGraphicsSettings::StreamingBudgetFactor();
  return published < std::max(1, RoundTo<int>(PublicationsPerFrame * factor)) && spent < SecondsPerFrame * factor;
}

void ActorPublicationBudget::Complete(double seconds) {
  if (!std::isfinite(seconds) || seconds < 0) throw RangeError("A publication cannot take that long", "seconds");
  ++published;
  spent += seconds;
}

void VisualPublicationScheduler::Scope::Dispose() {
  // Zero marks a scope that was moved from or has already ended, so nothing is charged twice.
  if (started == 0) return;
  Publications& all = ProcessWide<Publications>();
  all.budget.Complete(double(Nanoseconds() - std::exchange(started, 0)) / 1e9);
  all.busy = false;
  GamePerformance::Counter("Actors.VisualPublicationFrameUs", TruncateTo<std::int64_t>(all.budget.Seconds() * 1e6));
  GamePerformance::Counter("Actors.VisualPublicationsThisFrame", all.budget.Published());
}

std::optional<VisualPublicationScheduler::Scope> VisualPublicationScheduler::TryBegin() {
  Publications& all = ProcessWide<Publications>();
  if (all.busy) return {};
  if (std::exchange(all.frame, MainThread::Frame()) != MainThread::Frame()) all.budget.Reset();
  if (!all.budget.CanStart()) return {};
  all.busy = true;
  return Scope();
}

Task<VisualPublicationScheduler::Scope> VisualPublicationScheduler::WaitAsync(CancelToken token) {
  for (;; co_await NextFrame(token)) {
    token.ThrowIfCancelled();
    if (std::optional<Scope> scope = TryBegin()) co_return std::move(*scope);
  }
}

}  // namespace orvessa
