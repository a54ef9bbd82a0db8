#pragma once

#include <cstdint>

#include "support/allocations.h"

namespace engine {

// Counts the allocations of the current thread since the object was created, without those of the graphics driver.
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
