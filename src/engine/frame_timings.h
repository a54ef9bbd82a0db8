#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string_view>

namespace engine {

enum class FrameStep {
  Input,
  PostedWork,
  Updates,
  Clips,
  LateUpdates,
  Interface,
  Layout,
  Painting,
  Gui,
  Culling,
  Skinning,
  Drawing,
  Showing,
};
inline constexpr int FrameStepCount = int(FrameStep::Showing) + 1;

/// The name of a step, such as "Posted work" or "Late updates".
std::string_view StepName(FrameStep step);

/// The time that the main thread spent on each step of the last complete frame.
class FrameTimings {
 public:
  /// Counts its lifetime towards a step. Scopes may nest, and a step may have several in one frame.
  class [[nodiscard]] Scope {
   public:
    Scope(FrameTimings& timings, FrameStep step);
    Scope(const Scope&) = delete;
    ~Scope();

   private:
    FrameTimings& timings;
    FrameStep step;
    std::int64_t began;
  };

  Scope Measure(FrameStep step) { return {*this, step}; }
  double Milliseconds(FrameStep step) const { return double(last[std::size_t(step)]) / NanosecondsPerMs; }

  std::int64_t started = 0;  // as Nanoseconds()
  double frameMs = 0, mainThreadMs = 0, waitMs = 0;
  /// Called around every step. It must not throw.
  std::function<void(std::string_view step, bool begins)> observer;

  // Only the frame loop calls these.
  void BeginFrame();
  void EndWork();
  void EndFrame();

 private:
  static constexpr double NanosecondsPerMs = 1e6;

  std::array<std::int64_t, FrameStepCount> current{}, last{};
  std::int64_t frameBegan = 0, workEnded = 0;
};

}  // namespace engine
