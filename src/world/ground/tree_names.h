#pragma once

#include <optional>
#include <string_view>

#include "engine/render/values.h"
#include "settings/base.h"

namespace engine {
class Material;
}

// Recognition of plants by their names, the only thing in the world's content that identifies them.
namespace orvessa {

// True for a plant that characters and the camera pass through.
bool TreeObject(std::string_view meshName);
// True for a tree whose leaves may be hidden when they cover the player.
bool SourceTreeMesh(std::string_view meshName);
// Returns the property that holds the alpha threshold of such a tree's cut-out leaves.
std::optional<PropertyId> TryLeafCutoff(std::string_view meshName, const Material* material);
// True for a cut-out material of a pack that is shaded as foliage.
bool FoliageMaterial(std::string_view name, bool alphaMask);

}  // namespace orvessa
