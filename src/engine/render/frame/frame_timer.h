#pragma once

#include <array>
#include <optional>

#include "engine/render/statistics.h"

namespace engine {

// Delays the figures of each frame until the GPU has reported its working time.
class FrameTimer {
 public:
  ~FrameTimer();
  void Begin();
  void End();
  // Adds the figures of the frame that has just ended, and returns those of the newest complete frame.
  std::optional<FrameFigures> Exchange(const FrameFigures& ended);

 private:
  static constexpr std::size_t MostWaiting = 6;
  std::array<unsigned, MostWaiting> queries{};
  std::array<FrameFigures, MostWaiting> waiting;
  std::size_t first = 0, count = 0;
  bool timed = false;  // the current frame is being timed
};

}  // namespace engine
