#pragma once

#include <string>
#include <string_view>

#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"

// Armor is imported with its own skeleton. Binding connects it to the body's bones of the same names.
namespace orvessa::ArmorSkinBinding {

// Bone name for comparisons: without the rig's name, in lower case, and with "bip01" for "bip001".
std::string Normalize(std::string_view name);
inline std::string BoneName(const SceneObject& bone) { return Normalize(bone.name); }

// DataError, and no change, when the two do not fit together.
void Bind(SkinnedRenderer& candidate, const SkinnedRenderer& source, std::string_view profile);

}  // namespace orvessa::ArmorSkinBinding
