#pragma once

#include "engine/math.h"
#include "settings/graphics/game_display_settings.h"

namespace orvessa {

// Shifts what a viewer cannot tell apart into channels that he can. For linear light.
Mat3 ColorVisionCorrection(ColorVision vision);

}  // namespace orvessa
