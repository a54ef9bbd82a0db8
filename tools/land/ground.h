#pragma once

#include "land/tile_model.h"

namespace modelling::land {

/// The colour of terrain that lies too deep under water to be seen.
inline constexpr uint32_t DeepBed = 0x1c3c44;

/// Gives a cell its terrain, paving, ground, water and grass.
void LayGround(const TileModel& model, TileCell& cell);
/// Open water over an area without land.
Shape OpenWater(const TileModel& model, int minX, int minY, int maxX, int maxY);
/// Distance from the nearest road or place.
double Remoteness(double x, double y);

}  // namespace modelling::land
