#pragma once

#include <cmath>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "engine/ui/element.h"

namespace engine::ui {

struct TimerState {
  Ref<Element> element;
  std::function<void()> callback;
  std::optional<double> interval;
  bool running = true;
  bool ended = false;
  double left = 0;         // seconds, while it does not tick
  double due = 0;          // while it ticks
  std::uint64_t turn = 0;  // new whenever it begins to tick; 0 while it does not
  bool listed = false;
};

// The timers of all panels. One ticks while it is running and its element is on a panel.
class TimerQueue {
 public:
  static Timer Add(Element& element, std::function<void()> callback, double first, std::optional<double> interval);
  // Does nothing unless it is running and its element is on a panel.
  static void Start(const std::shared_ptr<TimerState>& timer);
  // Keeps the time that is left.
  static void Hold(TimerState& timer);

  void RunDue(double now);

 private:
  struct Due {
    std::shared_ptr<TimerState> timer;
    double time;
    std::uint64_t turn;
  };

  std::vector<std::shared_ptr<TimerState>> listed;
  std::vector<Due> due;
  double earliest = INFINITY;
  std::uint64_t turns = 0;
};

}  // namespace engine::ui
