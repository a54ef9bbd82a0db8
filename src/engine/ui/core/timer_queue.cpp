/*
 * Runs callbacks when the clock of the panels reaches their time. The turn of a timer tells
 * whether it ticks: Start gives it a new number, while Hold and the end of a single run set it to
 * 0, and RunDue later drops such timers from the list. The element, the queue and the handles
 * share one state, which is why a handle can restart an ended timer.
 */
#include "engine/ui/core/timer_queue.h"

#include <algorithm>
#include <tuple>

#include "engine/ui/core/element_extras.h"
#include "engine/ui/panel.h"

namespace engine::ui {
namespace {

// Ten steps of 0.1 s make a second, whatever their sum is off by.
constexpr double Tolerance = 1e-9;

// Negative times count as 0.
double CheckedSeconds(double seconds) {
  if (!std::isfinite(seconds)) throw ArgumentError("The time of a timer must be finite");
  return std::max(0.0, seconds);
}

}  // namespace

Timer TimerQueue::Add(Element& element, std::function<void()> callback, double first, std::optional<double> interval) {
  auto timer = std::make_shared<TimerState>();
  timer->element = element;
  timer->callback = std::move(callback);
  timer->left = CheckedSeconds(first);
  if (interval) timer->interval = CheckedSeconds(*interval);

  auto& timers = element.Extras().timers;
  // Removes ended timers without a handle, which nobody can start again.
  std::erase_if(timers, [](const auto& old) { return !old->running && old.use_count() == 1; });
  timers.push_back(timer);
  Start(timer);
  return Timer(std::move(timer));
}

void TimerQueue::Start(const std::shared_ptr<TimerState>& timer) {
  if (!timer->running || !timer->element || !timer->element->panel) return;
  Panels& panels = timer->element->panel->owner;
  TimerQueue& queue = *panels.timers;
  timer->due = panels.Now() + timer->left;
  timer->turn = ++queue.turns;
  queue.earliest = std::min(queue.earliest, timer->due);
  // A timer held and started again before the next tidying is still in the list, and must not get
  // there twice.
  if (!std::exchange(timer->listed, true)) queue.listed.push_back(timer);
}

void TimerQueue::Hold(TimerState& timer) {
  if (std::exchange(timer.turn, 0) == 0) return;
  // A ticking timer has an element on a panel, so hold it before that link is cut.
  Panels& panels = timer.element->panel->owner;
  timer.left = std::max(0.0, timer.due - panels.Now());
  panels.timers->earliest = 0;  // makes the next run tidy the list
}

void TimerQueue::RunDue(double now) {
  if (earliest > now + Tolerance) return;
  earliest = INFINITY;
  std::erase_if(listed, [&](const std::shared_ptr<TimerState>& timer) {
    timer->listed = timer->turn != 0;
    if (!timer->listed) return true;
    // May end up too early, which costs one needless pass; too late would delay a timer.
    earliest = std::min(earliest, timer->due);
    if (timer->due <= now + Tolerance) due.push_back({timer, timer->due, timer->turn});
    return false;
  });
  std::ranges::sort(due, {}, [](const Due& entry) { return std::tuple(entry.time, entry.turn); });

  for (const Due& entry : due) {
    TimerState& timer = *entry.timer;
    // A callback earlier in this loop may have held or restarted this timer.
    if (timer.turn != entry.turn) continue;
    if (timer.interval) {
      timer.due += *timer.interval;
      // Missed ticks become one: due at 5 with interval 1, a run at 8.5 sets 9.5.
      if (timer.due <= now + Tolerance) timer.due = now + *timer.interval;
    } else {
      // Settled before the callback, so that it can restart its own timer.
      timer.turn = 0;
      timer.running = false;
      timer.ended = true;
    }
    timer.element->Guard(timer.callback);
  }
  due.clear();
}

void Timer::Pause() {
  if (!IsRunning()) return;
  TimerQueue::Hold(*state);
  state->running = false;
}

void Timer::Resume() {
  if (!state || state->running || state->ended) return;
  state->running = true;
  TimerQueue::Start(state);
}

void Timer::Restart(double seconds) {
  seconds = CheckedSeconds(seconds);
  if (!state) return;
  state->left = seconds;
  state->running = true;
  state->ended = false;
  TimerQueue::Start(state);
}

bool Timer::IsRunning() const { return state && state->running && state->element; }

// If called from a timer's callback, it waits for the next RunDue, as the due ones are already
// collected.
Timer Element::Next(std::function<void()> callback) { return After(0, std::move(callback)); }

Timer Element::After(double seconds, std::function<void()> callback) {
  return TimerQueue::Add(*this, std::move(callback), seconds, std::nullopt);
}

Timer Element::Every(double seconds, std::function<void()> callback, double first) {
  return TimerQueue::Add(*this, std::move(callback), first, seconds);
}

}  // namespace engine::ui
