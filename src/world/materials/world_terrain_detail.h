#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "runtime/bytes.h"
#include "settings/base.h"

namespace engine::gltf {
class Import;
}

namespace orvessa {

// Lays a fine tiled pattern over the terrain of an imported chunk. It is the first of the passes.
class WorldTerrainDetail {
 public:
  static constexpr std::string_view ShaderResource = "Mobile/TerrainDetail", EmissionKeyword = "_TERRAIN_EMISSION";
  static constexpr std::size_t MaximumJsonBytes = 32 << 20;

  // The indices of the materials that the file's terrain nodes use. Any thread. FormatError for damaged JSON.
  static std::vector<int> TerrainMaterials(ByteSpan glb);
  // Loads the picture, which the first chunk would otherwise have to wait for.
  static void Preload();
  // Returns the number of converted materials.
  static int Apply(const gltf::Import& import, std::span<const int> materials);
};

}  // namespace orvessa
