#pragma once

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

struct ResidenceEmblemEncoder {
  static constexpr int Side = 256;

  // A DXT3 file of 256 x 256 pixels: RGBA, top row first. Any thread.
  static Bytes Encode(ByteSpan rgbaTopFirst);
};

}  // namespace orvessa
