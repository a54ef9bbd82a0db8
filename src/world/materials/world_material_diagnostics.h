#pragma once

#include <string_view>

#include "settings/base.h"

namespace engine::gltf {
class Import;
}

namespace orvessa {

// In development builds: a short trail in the log of what the importer made of the materials of maps, so that a lost
// texture can be found on a device. Paths outside "maps/" are ignored. Process-wide, main thread.
class WorldMaterialDiagnostics {
 public:
  static constexpr std::size_t MaxRegions = 8, MaxSamples = 24, MaxAnomalies = 16, MaxGeometries = 128,
                               MaxMaterials = 4096;

  static void BeforeImport(std::string_view path);
  // Before any pass has changed the materials.
  static void AfterImport(std::string_view path, const gltf::Import& import);
  static void Reset();
};

}  // namespace orvessa
