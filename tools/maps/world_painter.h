#pragma once

#include "modelling/raster.h"

namespace modelling::maps {

/// The four tiles as they are, in a continent that is only hearsay and is painted paler.
Raster PaintWorld();

}  // namespace modelling::maps
