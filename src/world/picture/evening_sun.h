#pragma once

#include "engine/math.h"

namespace orvessa {

// 28 degrees high in the south-west: where the base light stands, and what the land's shadows are baked for.
inline constexpr engine::Vec3 TowardsSun{0.5676f, 0.4695f, 0.6764f};

}  // namespace orvessa
