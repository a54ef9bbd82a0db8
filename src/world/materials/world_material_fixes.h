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

// What comes without a texture would be drawn white: it gets a material made for it, or is hidden, as invisible walls
// are. Those materials are made once and shared. Main thread.
class WorldMaterialFixes {
 public:
  static inline bool hideEmpty = true;

  struct Plan {
    std::map<Ref<Mesh>, Ref<Material>> targets;
    bool hide = true;
  };

  // After the other passes, before the import has scene objects. None for the usual import, which needs nothing.
  static std::optional<Plan> Targets(const gltf::Import& import);
  // Gives the number of slots that changed.
  static int Apply(SceneObject& root, const Plan& plan);

  // It draws nothing. Null without its shader.
  static Material* Hidden();
  static bool InvisibleWall(std::string_view materialName);
  // Null for a mesh that has none.
  static Material* ForSourceMesh(std::string_view name);
};

}  // namespace orvessa
