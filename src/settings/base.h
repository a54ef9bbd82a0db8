#pragma once

#include "engine/base.h"
#include "measure/base.h"

// From this folder upwards the client's code also says Ref, SceneObject and Vec3 without their namespace.
namespace orvessa {
using namespace engine;
}
