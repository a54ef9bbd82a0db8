#pragma once

#include "measure/base.h"
#include "runtime/bytes.h"
#include "runtime/cancel.h"

namespace orvessa {

struct GeometryOnlyGLB {
  // A unit is one number of an accessor, or one vertex or index of an instance.
  static constexpr std::int64_t MaximumValidationWorkUnits = 1 << 25;
  static constexpr std::int64_t SmallestFile = 28, LargestFile = 32 << 20;

  // Throws DataError unless the file contains only static, indexed triangles with plain materials, and describes them
  // correctly. Reads every number; any thread.
  static void Validate(ByteSpan glb, const CancelToken& token = {},
                       std::int64_t maximumWorkUnits = MaximumValidationWorkUnits);
};

}  // namespace orvessa
