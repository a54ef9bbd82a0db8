#pragma once

#include <string_view>

#include "world/materials/world_shaders.h"

namespace engine::gltf {
class Import;
}

namespace orvessa {

// Recognizes water by the name of its material, and switches it to the water shader. Main thread.
class WorldWaterMaterials {
 public:
  static constexpr std::string_view ShaderResource = "Mobile/Water", SimpleKeyword = "_WATER_SIMPLE";
  static inline bool enabled = true;

  // Loads the pictures, which the first water would otherwise have to wait for.
  static void Preload();
  static bool IsSurface(std::string_view materialName);
  static bool Owns(const Material& material);
  // Gives the number of materials that became water.
  static int Apply(const gltf::Import& import);
  static bool TryApplyPack(Material& target, std::string_view name, Ref<Texture> source, Vec4 tint);
  // Called once a frame: switches all water to a cheaper variant on a weak or hot device.
  static void Refresh();
};

}  // namespace orvessa
