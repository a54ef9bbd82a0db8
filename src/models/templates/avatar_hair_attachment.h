#pragma once

#include "engine/scene/scene_object.h"
#include "settings/base.h"

// Corrects bodies whose hair bones are not attached to the head, and would stay behind when it turns.
namespace orvessa::AvatarHairAttachment {

constexpr int MaximumNodes = 4096;

// Returns null when the head is not among the first MaximumNodes.
SceneObject* FindHead(SceneObject& root);
// Attaches every loose hair root to the head without moving it. Returns their number.
int Attach(SceneObject& original);

}  // namespace orvessa::AvatarHairAttachment
