#pragma once

#include "engine/render/values.h"
#include "settings/base.h"

namespace orvessa {

// Turns the sky's global values into the few colours of Mobile/WorldAir.glsl, which every vertex of the world would
// otherwise work out for itself. Here the sky gets our look: softer days, a long blue hour, and nights that are not
// black.
void PaintWorldAir(Values& globals);

}  // namespace orvessa
