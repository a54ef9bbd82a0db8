#pragma once

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// Decodes emblems, which are untrusted files of other players.
struct PledgeEmblemDecoder {
  static constexpr int HeaderBytes = 128, MaximumSide = 512;

  struct Picture {
    int width = 0, height = 0;
    Bytes pixels;  // RGBA, bottom row first
  };

  // Throws DataError for anything but a DXT1, DXT3, DXT5 or 32-bit file of a valid size. Any thread.
  static Picture Decode(ByteSpan dds);
};

}  // namespace orvessa
