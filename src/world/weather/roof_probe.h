#pragma once

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

enum class Roof { None, OpenSides, Indoors };

// What the world's surfaces put over somebody who stands there.
Roof ProbeRoof(Vec3 feet);

}  // namespace orvessa
