#pragma once

#include <cstdint>
#include <optional>

namespace engine {

/// In bytes, where nothing else is said.
struct MemoryFigures {
  std::int64_t total = 0, available = 0, lowThreshold = 0;  // of the device
  std::int64_t nativeHeap = 0, resident = 0;                // of this process
  bool low = false;
  int classMb = 0, largeClassMb = 0;  // memory limit of an app, and of one that asks for more, in megabytes
};

class Memory {
 public:
  virtual ~Memory() = default;

  /// Any thread. It may take milliseconds.
  virtual std::optional<MemoryFigures> Figures() = 0;
  /// Returns the process's free memory to the system. Any thread. It may take a tenth of a second, during which other
  /// threads may have to wait for memory.
  virtual void GiveBack() {}
};

}  // namespace engine
