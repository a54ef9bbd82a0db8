#pragma once

#include "engine/render/drawing_settings.h"
#include "settings/base.h"

namespace orvessa {

// The light that all else is a factor on: an evening, for which the land's shadows are baked.
Surroundings BaseLight();

// Factors on that light, in linear light. They make the night dark and blue, and a rainy day soft.
struct LightGrade {
  // `sunHeight` is a sine.
  static LightGrade At(float sunHeight, float overcast);

  Vec3 sun{1}, ambient{1};
};

}  // namespace orvessa
