#pragma once

#include <optional>

#include "models/material_graphs/native_mesh_materials.h"
#include "models/material_graphs/native_render_catalog.h"

namespace orvessa {

// A material graph that came with a model, bound to the captured bank: it is drawn by a native program, or is a plain
// delivered texture. Immutable. Every refusal is a DataError.
class NativeModelMaterialBinding {
 public:
  NativeModelMaterialBinding(const MaterialGraph& graph, const MaterialGraphCatalog& dependencies,
                             const NativeRenderCatalog& render, const MaterialTextureCatalog& textureBank);

  // The same, for the slot of a source mesh, which must refer to exactly this material.
  NativeModelMaterialBinding(const NativeMeshMaterialTable& mesh, int slot, const std::string& meshPackage,
                             const std::string& meshSha256, const MaterialImportBinding* imported,
                             const MaterialGraph& graph, const MaterialGraphCatalog& dependencies,
                             const NativeRenderCatalog& render, const MaterialTextureCatalog& textureBank);

  // The root in the captured bank.
  const Snapshot<MaterialNodeLocation>& Source() const { return source; }
  const NativeRenderCatalog::Binding& Program() const { return program; }  // none: a plain texture
  bool IsStandaloneTexture() const { return !program; }
  // Of a plain texture.
  const MaterialTextureRecord& Texture() const;

 private:
  Snapshot<MaterialNodeLocation> source;
  NativeRenderCatalog::Binding program;
  std::optional<MaterialTextureRecord> texture;
};

}  // namespace orvessa
