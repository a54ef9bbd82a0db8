#pragma once

#include <string_view>

#include "world/materials/world_shaders.h"

namespace engine::gltf {
class Import;
}

namespace orvessa {

// Knows water by the name of its material, and gives it the shader for water. Main thread.
class WorldWaterMaterials {
 public:
  static constexpr std::string_view ShaderResource = "Mobile/Water", SimpleKeyword = "_WATER_SIMPLE";
  static inline bool enabled = true;

  // Its pictures, which otherwise the first water has to wait for.
  static void Preload();
  static bool IsSurface(std::string_view materialName);
  static bool Owns(const Material& material);
  // Gives the number of materials that became water.
  static int Apply(const gltf::Import& import);
  static bool TryApplyPack(Material& target, std::string_view name, Ref<Texture> source, Vec4 tint);
  // Once a frame: on a weak or hot device all water is of a cheaper kind.
  static void Refresh();
};

}  // namespace orvessa
