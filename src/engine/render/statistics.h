#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string_view>
#include <vector>

#include "engine/frame_timings.h"

namespace engine {

struct Counter {
  std::string_view name, unit;
  double value;
};

struct DrawCounts {
  std::int64_t draws = 0;    // calls of the GPU
  std::int64_t batches = 0;  // runs of draws with one program and material
  std::int64_t passes = 0;   // times that drawing into a target began
  std::int64_t triangles = 0;
  std::int64_t skinned = 0;  // bodies that were posed, once for each camera
};

struct FrameFigures {
  std::int64_t started = 0;  // as Nanoseconds()
  double frameMs = 0, mainThreadMs = 0, waitMs = 0;
  double gpuMs = 0;  // 0: not measured
  std::array<double, FrameStepCount> stepMs{};
  DrawCounts counts;
};

// The figures of the last frame that is complete.
struct Statistics : FrameFigures {
  explicit Statistics(FrameTimings& timings) : observer(timings.observer) {}
  // All counters that were measured. Bytes and live objects are current values.
  std::vector<Counter> Counters() const;

  std::function<void(std::string_view step, bool begins)>& observer;  // around every step of the frame
  // While this is on, a frame is complete only when the GPU has reported its time, some frames later: `started`
  // identifies the frame.
  bool measuresGpu = false;
};

}  // namespace engine
