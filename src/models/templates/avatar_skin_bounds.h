#pragma once

#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa::AvatarSkinBounds {

// Share of a box's longest side by which each side grows, so that moving limbs stay inside.
constexpr float Margin = 0.5f;

// Sets a fixed box for every skin of a template, so that the engine need not measure it in every frame.
void Freeze(SceneObject& original);

}  // namespace orvessa::AvatarSkinBounds
