#pragma once

#include "engine/base.h"
#include "measure/base.h"

// Lets the client's code from this layer upwards use Ref, SceneObject and Vec3 without their namespace.
namespace orvessa {
using namespace engine;
}
