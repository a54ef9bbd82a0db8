#pragma once

#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// Creates an active clone of a door's or a ship's template, on the entities' layer and lit like the actors.
SceneObject& ShowThing(SceneObject& original, SceneObject& parent);

}  // namespace orvessa
