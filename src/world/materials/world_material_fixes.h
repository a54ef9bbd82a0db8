#pragma once

#include <map>
#include <optional>
#include <string_view>

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "settings/base.h"

namespace engine {
class SceneObject;
namespace gltf {
class Import;
}
}  // namespace engine

namespace orvessa {

// Replaces materials without a texture, which would be drawn white, by ones made for the mesh, or hides them, as for
// invisible walls. The replacements are made once and shared. Main thread.
class WorldMaterialFixes {
 public:
  static inline bool hideEmpty = true;

  struct Plan {
    std::map<Ref<Mesh>, Ref<Material>> targets;
    bool hide = true;
  };

  // Called after the other passes and before the import has scene objects. None for most imports, which need no fixes.
  static std::optional<Plan> Targets(const gltf::Import& import);
  // Gives the number of slots that changed.
  static int Apply(SceneObject& root, const Plan& plan);

  // Returns the material that draws nothing; null when its shader is missing.
  static Material* Hidden();
  static bool InvisibleWall(std::string_view materialName);
  // Returns null for a mesh without a fix.
  static Material* ForSourceMesh(std::string_view name);
};

}  // namespace orvessa
