#pragma once

#include <vector>

#include "engine/bitmap.h"
#include "engine/gltf/read/accessor.h"

// All of this blocks, and is for any thread.
namespace engine::gltf {

/// Decodes a PNG or JPEG, whatever type the file claims. Takes the pixels from the allowance first. Errors as of
/// DecodePng.
Bitmap DecodePicture(ByteSpan file, int largestSide, Allowance& allowance);
/// Appends the smaller mip levels of the last picture. They average linear light, or the stored numbers if `linear` is
/// true.
void AddLevels(std::vector<Bitmap>& levels, bool linear);

}  // namespace engine::gltf
