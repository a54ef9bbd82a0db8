#pragma once

#include "land/tile_model.h"
#include "maps/plans.h"

namespace modelling::maps {

/// The tile's own models from straight above, with shadows and ink lines. Of a floor nothing higher is shown.
Raster PaintPlan(const Plan& plan, const land::TileModel& model);

}  // namespace modelling::maps
