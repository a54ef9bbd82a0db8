// Things in a harbour town. Each stands on the origin, with its front towards +z.
#pragma once

#include <memory>

#include "modelling/carver.h"
#include "modelling/raster.h"

namespace modelling {

constexpr uint32_t Iron = 0x34322f;
constexpr Vec3 FlameColor{2.4f, 1.45f, 0.6f};
/// The position of a lamp post's flame.
constexpr Vec3 LampPostFlame{0.5f, 2.66f, 0};
constexpr float SlabWidth = 1.15f;

/// A burning six-sided lantern around the origin of the carver's place.
void CarveLantern(Carver& carver, float radius);

Shape LampPost();
/// A market stall, whose awning shows `AwningTexture`.
Shape Stall();
/// Striped cloth.
std::shared_ptr<const Raster> AwningTexture();
Shape Barrel();
/// Slabs in shifted rows around the origin. Pieces with an even number of rows fit side by side.
Shape Paving(int columns, int rows, uint32_t seed);
/// 14 m long, the bow towards +x and the water line at 0, with furled sails.
Shape Ship();

}  // namespace modelling
