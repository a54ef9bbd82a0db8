#pragma once

#include <cstdint>

#include "support/allocations.h"

namespace engine {

// Counts what this thread allocates from the moment it is made, but not what the graphics driver does meanwhile.
class OwnAllocations {
 public:
  OwnAllocations();
  ~OwnAllocations();
  std::int64_t Count() const;

 private:
  support::Allocations all;
  std::int64_t foreignBefore;
};

}  // namespace engine
