#pragma once

#include "engine/base.h"
#include "runtime/bytes.h"

namespace engine {

// Pixels in memory: r, g, b and a as bytes, bottom row first. All of this is for any thread.
struct Image {
  int width = 0, height = 0;
  Bytes pixels{};
  void FlipRows();
};

struct ImageSize {
  int width = 0, height = 0;
  bool operator==(const ImageSize&) const = default;
};

constexpr int LargestImageSide = 16384;

ImageSize PngSize(ByteSpan file);  // from the header alone; DataError
// DataError for a broken file; NotSupportedError, before anything is unpacked, for a longer side than `largestSide`.
Image DecodePng(ByteSpan file, int largestSide = LargestImageSide);
Bytes EncodePng(const Image& image);

}  // namespace engine
