#pragma once

#include <map>
#include <optional>

#include "world/materials/world_material_cache.h"

namespace orvessa {

// Gives the plain, matt materials of an imported chunk the world's own cheap shader. It comes after the passes for
// terrain, water and effects.
class WorldLitMaterials {
 public:
  static constexpr std::string_view ShaderResource = "Mobile/WorldLit";
  static inline bool enabled = true;

  struct Plan {
    std::map<Ref<Material>, Ref<Material>> shared;  // replacement for each of the import's own materials
    WorldMaterialCache::Owner* owner = nullptr;
  };

  // Called before the import has scene objects. Materials are shared if the import has a WorldMaterialCache::Owner,
  // otherwise converted in place; a plan is returned only when some are shared.
  static std::optional<Plan> Apply(const gltf::Import& import, bool share = true);
  // Gives the number of slots that changed.
  static int Assign(SceneObject& root, const Plan& plan);
};

}  // namespace orvessa
