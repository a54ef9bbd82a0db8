#pragma once

#include <array>
#include <vector>

#include "diagnostics/recorder/performance_records.h"

namespace engine {
class Engine;
}

namespace orvessa {

// The engine's own figures of its last frame, summed up over a window.
class EngineMetrics {
 public:
  static constexpr int Count = 27;
  // Those that are columns of a frame as well.
  enum Index { MainThread, RenderThread, DrawCalls, Batches, SetPass, Triangles, AllocatedBytes };

  EngineMetrics();

  void Read(const engine::Engine& engine);
  // Not a number: the engine does not have it.
  double Latest(int index) const { return latest[index]; }
  // Of the window that ends here.
  std::vector<PerformanceMetric> Take();

 private:
  std::array<double, Count> latest;
  std::array<PerformanceMetric, Count> sums;
};

}  // namespace orvessa
