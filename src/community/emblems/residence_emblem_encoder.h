#pragma once

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

struct ResidenceEmblemEncoder {
  static constexpr int Side = 256;

  // Encodes 256 x 256 RGBA pixels, top row first, as a DXT3 file. Any thread.
  static Bytes Encode(ByteSpan rgbaTopFirst);
};

}  // namespace orvessa
