#pragma once

#include <functional>
#include <vector>

#include "modelling/carver.h"

namespace modelling {

/// Triangles over a grid whose columns run along +x and whose rows run along +z.
void CarveGround(Carver& carver, int columns, int rows, const std::function<Vec3(int, int)>& point);

/// The side of a range that faces the origin, with its crest along x at `z`. `peaks` are heights at even steps.
Shape Ridge(float z, float left, float right, const std::vector<float>& peaks, uint32_t color);

}  // namespace modelling
