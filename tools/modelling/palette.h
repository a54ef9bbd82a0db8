// All facets take their colour from one picture, at the middle of a cell: so a region or a crowd needs one texture.
#pragma once

#include <memory>

#include "modelling/base.h"
#include "modelling/raster.h"

namespace modelling {

/// 768 x 768 in cells of 24: 128 colours in 8 shades. Down to mip 2 every cell is whole blocks of ASTC, and exact.
const std::shared_ptr<const Raster>& Palette();

/// The middle of the cell that is nearest to `light`; v = 0 is the bottom row, as in the engine. Lighter and darker
/// tones of one paint stay in the shades of one colour.
Vec2 PaletteUv(Vec3 light);

}  // namespace modelling
