#pragma once

#include <array>
#include <functional>
#include <string_view>

#include "engine/frame_timings.h"
#include "measure/game_performance.h"
#include "settings/base.h"

namespace orvessa {

// Adds the engine's own work to a recording: a scope for each step of its frame, and one for each phase of consecutive
// steps. Costs nothing while it is not installed.
class EnginePhaseTiming {
 public:
  explicit EnginePhaseTiming(FrameTimings& timings) : timings(timings) {}
  ~EnginePhaseTiming() { Uninstall(); }

  void Install();
  void Uninstall();

 private:
  void Observe(std::string_view name, bool begins);
  void EndPhase();

  FrameTimings& timings;
  std::function<void(std::string_view step, bool begins)> before;
  bool installed = false;
  int phase = -1;
  std::int64_t phaseStarted = 0, phaseEnded = 0, phaseHeap = 0, stepStarted = 0;
};

}  // namespace orvessa
