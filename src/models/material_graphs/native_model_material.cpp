/*
 * Ties a model's embedded material graph to the captured bank and decides how the material is
 * drawn. The constructor compares the graph with the bank node by node, takes the root from the
 * bank and asks the render catalog for a program. With a program it checks the textures and
 * modifiers of the stages; without one the root must be a plain texture, which is resolved at
 * once. The second constructor does all this first and then checks the mesh slot.
 */
#include "models/material_graphs/native_model_material.h"

#include "models/material_graphs/material_graph_reader.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

// The render catalog may have been built from another set of graphs, so finding a node at the
// location is not enough: its content must be equal too.
void VerifyLocation(const MaterialNodeLocation& location, const MaterialGraphCatalog& dependencies) {
  Demand(dependencies.Node(location)->node == location.node, "Renderer stage differs from this model material bank");
}

}  // namespace

NativeModelMaterialBinding::NativeModelMaterialBinding(const MaterialGraph& graph,
                                                       const MaterialGraphCatalog& dependencies,
                                                       const NativeRenderCatalog& render,
                                                       const MaterialTextureCatalog& textureBank) {
  const int root = MaterialGraphReader(graph).RootExportIndex();
  Demand(root >= 1, "Native model material root is not captured");
  for (const MaterialNode& node : graph.nodes)
    Demand(dependencies.Node(graph.package, graph.sourceSha256, node.exportIndex)->node == node,
           "Embedded model material graph differs from captured bank");
  source = dependencies.Node(graph.package, graph.sourceSha256, root);
  // Null means that the catalog has nothing at this place. A different material at the same place
  // throws instead, so it cannot pass for a plain texture.
  program = render.TryMaterial(*source);
  if (!program) {
    Demand(source->node.className == MaterialClass::Texture,
           "Native material has neither a captured program nor an exact Texture");
    texture = textureBank.Resolve(*source);
    return;
  }
  for (const NativeStageBinding& stage : program->stages) {
    VerifyLocation(*stage.texture, dependencies);
    // The result is dropped, as the call serves only to check the stage against this texture bank.
    if (stage.inTextureBank) textureBank.Resolve(*stage.texture);
    for (const Snapshot<MaterialNodeLocation>& modifier : stage.modifiers) VerifyLocation(*modifier, dependencies);
  }
}

NativeModelMaterialBinding::NativeModelMaterialBinding(
    const NativeMeshMaterialTable& mesh, int slot, const std::string& meshPackage, const std::string& meshSha256,
    const MaterialImportBinding* imported, const MaterialGraph& graph, const MaterialGraphCatalog& dependencies,
    const NativeRenderCatalog& render, const MaterialTextureCatalog& textureBank)
    : NativeModelMaterialBinding(graph, dependencies, render, textureBank) {
  // The delegated constructor has already finished, so `source` is set here and is the bank's own
  // node.
  mesh.VerifySource(slot, meshPackage, meshSha256, *source, imported);
}

const MaterialTextureRecord& NativeModelMaterialBinding::Texture() const {
  // The texture is filled only on the path without a program, so callers should ask
  // IsStandaloneTexture first.
  Demand(texture.has_value(), "Native program requires its declared stages, not a base texture substitute");
  return *texture;
}

}  // namespace orvessa
