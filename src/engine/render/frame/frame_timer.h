#pragma once

#include <array>
#include <optional>

#include "engine/render/statistics.h"

namespace engine {

// Holds the figures of frames back until the GPU has told how long it worked on them.
class FrameTimer {
 public:
  ~FrameTimer();
  void Begin();
  void End();
  // Takes the figures of the frame that has just ended, and gives those of the newest one that is complete.
  std::optional<FrameFigures> Exchange(const FrameFigures& ended);

 private:
  static constexpr std::size_t MostWaiting = 6;
  std::array<unsigned, MostWaiting> queries{};
  std::array<FrameFigures, MostWaiting> waiting;
  std::size_t first = 0, count = 0;
  bool timed = false;  // the running frame
};

}  // namespace engine
