/*
 * Compares the PNG's own size with the expected one and the limit before decoding it into a
 * texture.
 */
#include "models/materials/captured_image.h"

#include <algorithm>

#include "runtime/demand.h"

namespace orvessa {

Owned<Texture> CapturedImage::Load(ByteSpan png, std::string name, BitmapSize size, PictureOptions options,
                                   const char* refusal) {
  options.sampling = {Filter::Bilinear, Wrap::Repeat, Wrap::Repeat};
  try {
    Demand(PngSize(png) == size && std::max(size.width, size.height) <= LargestSide, refusal);
    return Texture::FromPng(png, std::move(name), options);
  } catch (const DataError&) {
    // Decoding errors get the caller's text as well, with their cause nested inside.
    throw DataError(refusal, std::current_exception());
  }
}

}  // namespace orvessa
