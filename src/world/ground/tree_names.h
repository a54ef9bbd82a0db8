#pragma once

#include <optional>
#include <string_view>

#include "engine/render/values.h"
#include "settings/base.h"

namespace engine {
class Material;
}

// The world's content says by names alone what is a plant.
namespace orvessa {

// Nobody stands on it, and the camera goes through it.
bool TreeObject(std::string_view meshName);
// Its leaves may be hidden when they cover the player.
bool SourceTreeMesh(std::string_view meshName);
// For the cut-out leaves of such a mesh: the property that holds their threshold.
std::optional<PropertyId> TryLeafCutoff(std::string_view meshName, const Material* material);
// A cut-out material of a pack that is shaded as a crown.
bool FoliageMaterial(std::string_view name, bool alphaMask);

}  // namespace orvessa
