#pragma once

#include <cstdint>

namespace support {

// Counts the allocations of the current thread since the object was created.
class Allocations {
 public:
  Allocations();
  std::int64_t Count() const;
  std::int64_t Bytes() const;

 private:
  std::int64_t countBefore, bytesBefore;
};

}  // namespace support
