#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace modelling {

/// Four bytes a pixel, sRGB with straight alpha, the top row first.
struct Raster {
  int width = 0, height = 0;
  std::vector<uint8_t> rgba;
};

/// `picture` and all its halvings down to 1 x 1, averaged in linear light.
std::vector<Raster> MipChain(Raster picture);
/// The picture with its bottom row first, as map images are stored.
Raster UpsideDown(const Raster& picture);

/// Blocks of 6 x 6 pixels, 16 bytes each, sRGB, in the order of the picture's rows.
std::string AstcBlocks(const Raster& picture);
/// The blocks after the 16-byte header of an .astc file.
std::string AstcFile(const Raster& picture);

}  // namespace modelling
