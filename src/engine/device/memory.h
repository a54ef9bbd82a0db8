#pragma once

#include <cstdint>
#include <optional>

namespace engine {

/// In bytes, where nothing else is said.
struct MemoryFigures {
  std::int64_t total = 0, available = 0, lowThreshold = 0;  // of the device
  std::int64_t nativeHeap = 0, resident = 0;                // of this process
  bool low = false;
  int classMb = 0, largeClassMb = 0;  // how many megabytes the system grants a program, and one that asks for more
};

class Memory {
 public:
  virtual ~Memory() = default;

  /// Any thread. It may take milliseconds.
  virtual std::optional<MemoryFigures> Figures() = 0;
  /// Gives what the process holds free back to the system. Any thread. It may take a tenth of a second, and others may
  /// have to wait for memory meanwhile.
  virtual void GiveBack() {}
};

}  // namespace engine
