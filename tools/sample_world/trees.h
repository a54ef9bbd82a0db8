/*
 * Makes trees from a height, a seed and a leaf colour.
 */
#pragma once

#include "modelling/shape.h"

namespace modelling {

Shape Spruce(float height, uint32_t seed, uint32_t needles = 0x4c6650);
Shape BroadTree(float height, uint32_t seed, uint32_t leaves = 0x7e8a48);

}  // namespace modelling
