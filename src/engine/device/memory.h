#pragma once

#include <cstdint>
#include <optional>

namespace engine {

/// In bytes.
struct MemoryFigures {
  std::int64_t total = 0, available = 0, lowThreshold = 0;  // of the device
  std::int64_t nativeHeap = 0, resident = 0;                // of this process
  bool low = false;
};

class Memory {
 public:
  virtual ~Memory() = default;

  /// Any thread. It may take milliseconds.
  virtual std::optional<MemoryFigures> Figures() = 0;
};

}  // namespace engine
