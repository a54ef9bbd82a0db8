#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string_view>
#include <vector>

namespace engine {

enum class FrameStep {
  PostedWork,
  Updates,
  Clips,
  LateUpdates,
  Interface,
  Layout,
  Painting,
  Culling,
  Skinning,
  Drawing
};
constexpr int FrameStepCount = 10;

struct Counter {
  std::string_view name, unit;
  double value;
};

struct DrawCounts {
  std::int64_t draws = 0;    // calls of the GPU
  std::int64_t batches = 0;  // runs of draws with one program and material
  std::int64_t passes = 0;   // times that a target was begun
  std::int64_t triangles = 0, skinned = 0;
};

struct FrameFigures {
  std::int64_t started = 0;  // as Nanoseconds()
  double frameMs = 0, mainThreadMs = 0, waitMs = 0;
  double gpuMs = 0;  // 0: not measured
  std::array<double, FrameStepCount> stepMs{};
  DrawCounts counts;
};

// The figures of the last frame that is complete.
class Statistics : public FrameFigures {
 public:
  // Counts its lifetime for a step of the running frame, and tells the observer.
  class [[nodiscard]] Scope {
   public:
    Scope(Statistics& statistics, FrameStep step);
    ~Scope();
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

   private:
    Statistics& statistics;
    FrameStep step;
    std::int64_t began;
  };
  Scope Measure(FrameStep step) { return {*this, step}; }

  std::vector<Counter> Counters() const;  // what is not in the list was not measured

  std::function<void(std::string_view step, bool begins)> observer;
  // A frame is then complete only when the GPU has told its time, some frames later: `started` says which it is.
  bool measuresGpu = false;

 private:
  friend class Drawing;
  void Tell(FrameStep step, bool begins) const;
  FrameFigures running;
};

}  // namespace engine
