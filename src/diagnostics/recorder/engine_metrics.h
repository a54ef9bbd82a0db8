#pragma once

#include <array>
#include <vector>

#include "diagnostics/recorder/performance_records.h"

namespace engine {
class Engine;
}

namespace orvessa {

// The engine's own figures of its last frame, and their sums over a window.
class EngineMetrics {
 public:
  static constexpr int Count = 27;
  // Figures that are also columns of a frame.
  enum Index { MainThread, RenderThread, DrawCalls, Batches, SetPass, Triangles, AllocatedBytes };

  EngineMetrics();

  void Read(const engine::Engine& engine);
  // NaN if the engine does not provide the figure.
  double Latest(int index) const { return latest[index]; }
  // Returns the sums of the current window, and begins a new one.
  std::vector<PerformanceMetric> Take();

 private:
  std::array<double, Count> latest;
  std::array<PerformanceMetric, Count> sums;
};

}  // namespace orvessa
