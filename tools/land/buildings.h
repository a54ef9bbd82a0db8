// Buildings of timber and stone. Each stands on the origin with its front towards +z, in the models' metres.
#pragma once

#include "modelling/carver.h"

namespace modelling::land {

inline constexpr uint32_t Timber = 0x54402f, Plank = 0x7a5b40, Stone = 0x8b867b, PaleStone = 0xa2967f, Linen = 0xe2d6bc,
                          Tile = 0x9a5540, Slate = 0x55666b;

/// `size` is width, height to the eaves, and depth. Walls reach into the ground, for houses on a slope.
Shape TownHouse(Vec3 size, uint32_t seed, bool warehouse = false);
/// The top of that house's chimney.
Vec3 ChimneyTop(Vec3 size, uint32_t seed);
Shape BellTower(Vec3 size);
Shape Wall(Vec3 size, uint32_t seed, bool battlements);
Shape WallTower(Vec3 size, uint32_t seed);
Shape GateArch(Vec3 size);
Shape Windmill(Vec3 size);
Shape Lighthouse(Vec3 size);

/// An upright rectangle that faces +z.
void Panel(Carver& carver, Vec3 center, Vec2 half);
/// Courses of stones on an upright rectangle that faces +z, in the carver's colour.
void Masonry(Carver& carver, Vec3 low, Vec2 size, Vec2 stone = {1.7f, 0.75f});

}  // namespace modelling::land
