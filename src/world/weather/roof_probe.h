#pragma once

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

enum class Roof { None, OpenSides, Indoors };

// Determines the kind of roof above somebody who stands at `feet`.
Roof ProbeRoof(Vec3 feet);

}  // namespace orvessa
