#pragma once

#include "modelling/raster.h"

namespace modelling::maps {

/// Paints the four tiles as they are, in an invented continent that is painted paler.
Raster PaintWorld();

}  // namespace modelling::maps
