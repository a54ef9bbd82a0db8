#pragma once

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// Emblems are files of other players.
struct PledgeEmblemDecoder {
  static constexpr int HeaderBytes = 128, MaximumSide = 512;

  struct Picture {
    int width = 0, height = 0;
    Bytes pixels;  // RGBA, bottom row first
  };

  // DataError for whatever is not a DXT1, DXT3, DXT5 or 32-bit file of a fitting size. Any thread.
  static Picture Decode(ByteSpan dds);
};

}  // namespace orvessa
