#pragma once

#include <functional>
#include <string_view>

#include "world/materials/world_shaders.h"

namespace engine::gltf {
class Import;
}

namespace orvessa {

// Lets the materials that the built-in table "Mobile/WorldFx/table" names flow, flicker and glow. Main thread.
class WorldFxMaterials {
 public:
  static constexpr std::string_view ShaderResource = "Mobile/WorldFx";
  static inline bool enabled = true;

  // Loads the pictures ahead of the first effects.
  static void Preload();
  // Gives the number of materials that became effects.
  static int Apply(const gltf::Import& import);
  static bool MatchesPack(std::string_view name);
  // `ownTexture` is asked only when the table names no picture.
  static bool TryApplyPack(Material& target, std::string_view name, const std::function<Ref<Texture>()>& ownTexture,
                           Vec4 tint);
  static bool HasMeshFix(std::string_view sourceMesh);
  // Returns the single material for a mesh that the table lists; otherwise null.
  static Material* MeshFix(std::string_view sourceMesh);
};

}  // namespace orvessa
