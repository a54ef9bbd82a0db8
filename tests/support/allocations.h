#pragma once

#include <cstdint>

namespace support {

// Counts what this thread allocates from the moment it is made.
class Allocations {
 public:
  Allocations();
  std::int64_t Count() const;
  std::int64_t Bytes() const;

 private:
  std::int64_t countBefore, bytesBefore;
};

}  // namespace support
