#pragma once

#include <string>
#include <string_view>

#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"

// Armor is imported with a skeleton of its own. Binding makes the body's bones of the same names move it.
namespace orvessa::ArmorSkinBinding {

// As bones are compared: without the rig's name, in lower case, and "bip001" as "bip01".
std::string Normalize(std::string_view name);
inline std::string BoneName(const SceneObject& bone) { return Normalize(bone.name); }

// DataError, and no change, when the two do not fit together.
void Bind(SkinnedRenderer& candidate, const SkinnedRenderer& source, std::string_view profile);

}  // namespace orvessa::ArmorSkinBinding
