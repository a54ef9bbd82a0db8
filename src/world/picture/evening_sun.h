#pragma once

#include "engine/math.h"

namespace orvessa {

// Direction to the sun, 28 degrees high in the south-west: used by the base light and the terrain's baked shadows.
inline constexpr engine::Vec3 TowardsSun{0.5676f, 0.4695f, 0.6764f};

}  // namespace orvessa
