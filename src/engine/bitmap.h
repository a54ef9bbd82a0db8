#pragma once

#include "engine/base.h"
#include "runtime/bytes.h"

namespace engine {

// Pixels in memory: r, g, b and a as bytes, bottom row first. All of this is for any thread.
struct Bitmap {
  int width = 0, height = 0;
  Bytes pixels{};
  void FlipRows();
};

struct BitmapSize {
  int width = 0, height = 0;
  bool operator==(const BitmapSize&) const = default;
};

constexpr int LargestBitmapSide = 16384;

BitmapSize PngSize(ByteSpan file);  // from the header alone; DataError
// DataError for a broken file; NotSupportedError, before anything is unpacked, for a longer side than `largestSide`.
Bitmap DecodePng(ByteSpan file, int largestSide = LargestBitmapSide);
Bytes EncodePng(const Bitmap& bitmap);

}  // namespace engine
