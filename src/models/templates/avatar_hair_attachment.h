#pragma once

#include "engine/scene/scene_object.h"
#include "settings/base.h"

// Some bodies come with hair whose bones hang outside the head, and would stay behind when it turns.
namespace orvessa::AvatarHairAttachment {

constexpr int MaximumNodes = 4096;

// Nothing when it is not among the first MaximumNodes.
SceneObject* FindHead(SceneObject& root);
// Hangs every loose root of hair under the head, where it stands. Gives their number.
int Attach(SceneObject& original);

}  // namespace orvessa::AvatarHairAttachment
