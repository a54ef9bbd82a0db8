#pragma once

#include <optional>

#include "models/material_graphs/native_mesh_materials.h"
#include "models/material_graphs/native_render_catalog.h"

namespace orvessa {

// Binds a material graph of a model to the captured bank: it is drawn either by a native program or as a plain
// delivered texture. Immutable. Invalid data is always a DataError.
class NativeModelMaterialBinding {
 public:
  NativeModelMaterialBinding(const MaterialGraph& graph, const MaterialGraphCatalog& dependencies,
                             const NativeRenderCatalog& render, const MaterialTextureCatalog& textureBank);

  // The same, for the slot of a source mesh, which must refer to exactly this material.
  NativeModelMaterialBinding(const NativeMeshMaterialTable& mesh, int slot, const std::string& meshPackage,
                             const std::string& meshSha256, const MaterialImportBinding* imported,
                             const MaterialGraph& graph, const MaterialGraphCatalog& dependencies,
                             const NativeRenderCatalog& render, const MaterialTextureCatalog& textureBank);

  // Root node of the material in the captured bank.
  const Snapshot<MaterialNodeLocation>& Source() const { return source; }
  const NativeRenderCatalog::Binding& Program() const { return program; }  // null for a plain texture
  bool IsStandaloneTexture() const { return !program; }
  // Only for a plain texture.
  const MaterialTextureRecord& Texture() const;

 private:
  Snapshot<MaterialNodeLocation> source;
  NativeRenderCatalog::Binding program;
  std::optional<MaterialTextureRecord> texture;
};

}  // namespace orvessa
