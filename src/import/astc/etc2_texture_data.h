#pragma once

#include "content/cache/delivered_file.h"

namespace orvessa {

// A delivered ETC2 texture: a KTX 1.1 file with one level of sRGB and alpha, top row first. Any thread.
struct ETC2TextureData {
  static constexpr int HeaderBytes = 96;

  static int PayloadBytes(int width, int height);
  // Verifies the file, and gives its blocks.
  static Bytes Read(ByteSpan container, const DeliveredFile& blob, int width, int height);
  static Bytes Container(ByteSpan payload, int width, int height);
};

}  // namespace orvessa
