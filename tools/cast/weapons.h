// Things held in the hand. The middle of the fist is the origin; a blade points along +z, and the knuckles towards -y.
#pragma once

#include <cstdint>

#include "modelling/shape.h"

namespace modelling::cast {

Shape Sword(uint32_t blade, uint32_t guard, float length);
Shape Greatsword();
Shape Knuckles();
Shape Spear();
Shape Staff();
Shape Bow();
Shape FishingRod();
Shape Hammer();

/// Distances from the fist to the lantern's foot, and to its flame.
constexpr float LanternDrop = 0.31f;
constexpr Vec3 LanternFlame{0, -0.215f, 0};
/// Hangs along -y.
Shape Lantern();

/// Stands on the origin.
Shape Purse();

}  // namespace modelling::cast
