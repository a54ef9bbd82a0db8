#pragma once

#include "engine/render/drawing_settings.h"
#include "settings/base.h"

namespace orvessa {

// Base light of the scene, which all other light settings multiply: that of the evening for which the terrain's shadows
// are baked.
Surroundings BaseLight();

// Factors on the base light, in linear light. They make the night dark and blue, and a rainy day soft.
struct LightGrade {
  // `sunHeight` is the sine of the sun's height.
  static LightGrade At(float sunHeight, float overcast);

  Vec3 sun{1}, ambient{1};
};

}  // namespace orvessa
