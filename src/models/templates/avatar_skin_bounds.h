#pragma once

#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa::AvatarSkinBounds {

// Of a box's longest side: what each side grows by, so that moving limbs stay inside.
constexpr float Margin = 0.5f;

// Gives every skin of a template a fixed box, which spares the engine measuring it in every frame.
void Freeze(SceneObject& original);

}  // namespace orvessa::AvatarSkinBounds
