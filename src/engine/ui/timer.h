#pragma once

#include <memory>

namespace engine::ui {

struct TimerState;

// A handle to a timer of an element: copy it, or forget it. An empty one, and one whose element is gone, does nothing.
class Timer {
 public:
  Timer() = default;
  explicit Timer(std::shared_ptr<TimerState> state) : state(std::move(state)) {}

  void Pause();
  // Continues with the time that was left.
  void Resume();
  // Runs again after this delay, also if it was paused or had ended.
  void Restart(double seconds = 0);
  // True unless the timer is paused or has ended. Its time passes only while the element is on a panel.
  bool IsRunning() const;

 private:
  std::shared_ptr<TimerState> state;
};

}  // namespace engine::ui
