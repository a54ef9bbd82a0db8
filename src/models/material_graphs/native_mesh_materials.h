#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "models/material_graphs/material_graph_catalog.h"

namespace orvessa {

struct NativeMeshMaterialEntry {
  std::int64_t polyFlags = 0;  // 32 bits
  int textureIndex = 0;
};
void Fields(auto& json, NativeMeshMaterialEntry& entry) {
  json("poly_flags", entry.polyFlags);
  json("texture_index", entry.textureIndex);
}

struct NativeMeshTextureEntry {
  std::string object, className;
  int reference = 0;  // above 0 an export of the mesh's package, below 0 one of its imports, 0 nothing
};
void Fields(auto& json, NativeMeshTextureEntry& entry) {
  json("object", entry.object);
  json("class", entry.className);
  json("reference", entry.reference);
}

// Material data of a source mesh.
struct NativeMeshMaterialMetadata {
  std::string object;
  int exportIndex = 0;
  std::vector<NativeMeshMaterialEntry> materials;
  std::vector<NativeMeshTextureEntry> textures;
};
void Fields(auto& json, NativeMeshMaterialMetadata& metadata) {
  json("object", metadata.object);
  json("export_index", metadata.exportIndex);
  json("materials", metadata.materials);
  json("textures", metadata.textures);
}

struct NativeMeshMaterialSlot {
  int slot = 0, textureIndex = 0;
  std::uint32_t polyFlags = 0;
  std::string object, className;
  int reference = 0;

  bool IsNone() const { return reference == 0; }
};

// Materials of a source mesh, by slot. Invalid data is always a DataError.
class NativeMeshMaterialTable {
 public:
  explicit NativeMeshMaterialTable(const NativeMeshMaterialMetadata& source);

  const std::string& Object() const { return object; }
  int ExportIndex() const { return exportIndex; }
  int Count() const { return static_cast<int>(slots.size()); }
  const NativeMeshMaterialSlot& Slot(int ordinal) const;
  // Throws DataError unless the captured node is exactly the object of the slot. `imported` is required for an object
  // of another package.
  const NativeMeshMaterialSlot& VerifySource(int ordinal, const std::string& meshPackage, const std::string& meshSha256,
                                             const MaterialNodeLocation& source,
                                             const MaterialImportBinding* imported) const;

 private:
  std::string object;
  int exportIndex;
  std::vector<NativeMeshMaterialSlot> slots;
};

}  // namespace orvessa
