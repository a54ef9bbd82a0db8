#pragma once

#include "engine/math.h"
#include "settings/graphics/game_display_settings.h"

namespace orvessa {

// Matrix that shifts colours a colour-blind viewer cannot tell apart into channels that he can. For linear light.
Mat3 ColorVisionCorrection(ColorVision vision);

}  // namespace orvessa
