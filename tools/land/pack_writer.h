#pragma once

#include <string>

#include "land/tile_model.h"

namespace modelling::land {

/// The bytes of the tile's "region.ovr".
std::string WritePack(const TileModel& model);

}  // namespace modelling::land
