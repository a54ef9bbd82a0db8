#pragma once

#include <vector>

#include "engine/bitmap.h"
#include "engine/gltf/read/accessor.h"

// All of this blocks, and is for any thread.
namespace engine::gltf {

/// PNG or JPEG, whatever the file calls it. Its pixels are taken from the allowance first. Errors as of DecodePng.
Bitmap DecodePicture(ByteSpan file, int largestSide, Allowance& allowance);
/// Adds the smaller levels of the last picture. Unless it is `linear` the mean is taken of the light, not of the
/// numbers.
void AddLevels(std::vector<Bitmap>& levels, bool linear);

}  // namespace engine::gltf
