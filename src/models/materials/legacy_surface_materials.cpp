/*
 * Puts inspection materials, made from captured pictures, into both slots of a model's only
 * skinned renderer, and takes them out again on disposal. The constructor checks the graphs and
 * the mesh, reads the manifest, builds both materials and fills the slots last. MakeMaterial turns
 * each graph into a binding and material values, and LoadImage keeps the textures in `images`,
 * which both materials share. SetView and Dispose then act on both.
 */
#include "models/materials/legacy_surface_materials.h"

#include <algorithm>

#include "content/delivery/content_delivery_index.h"
#include "content/trust/sha256_digest.h"
#include "engine/engine.h"
#include "engine/render/shader_source.h"
#include "engine/resources.h"
#include "engine/scene/scene_object.h"
#include "models/materials/legacy_surface_binding.h"
#include "models/materials/native_final_blend.h"
#include "runtime/demand.h"
#include "runtime/json.h"

namespace orvessa {
namespace {

// Two slots with four textures each make eight uses, so with five pictures some of them must be
// shared.
constexpr std::size_t Slots = 2, Images = 5;

Shader& InspectionShader() {
  Shader* shader = Engine::Current().resources.ShaderAt("LegacySurfaceInspection");
  if (!shader || !shader->IsSupported() || shader->name != "Hidden/OrvessaLegacy/SurfaceInspection")
    throw NotSupportedError("Legacy inspection shader unavailable");
  return *shader;
}

CapturedImageSet ReadSet(const std::string& manifestHash, const LegacySurfaceMaterials::Read& read) {
  const Bytes manifest = read("manifest.json");
  // The hash covers the raw bytes before they are parsed. It thereby also fixes the picture hashes
  // that LoadImage compares later.
  Demand(FastSha256::Hash(manifest).Matches(manifestHash), "Legacy image manifest differs");
  CapturedImageSet set = FromJson<CapturedImageSet>(AsText(manifest));
  Demand(set.schemaVersion == 1 && set.textures.size() == Images, "Exact legacy image set required");
  return set;
}

}  // namespace

LegacySurfaceMaterials::LegacySurfaceMaterials(const SceneObject& root, const std::vector<MaterialGraph>& graphs,
                                               const std::string& manifestHash, const Read& read) {
  Demand(graphs.size() == Slots, "Exact legacy two-slot model required");
  // `images` is keyed by export index alone, so both graphs must come from the same package
  // version, or one index could mean two textures.
  Demand(graphs[0].package == graphs[1].package && graphs[0].sourceSha256 == graphs[1].sourceSha256 &&
             graphs[0].rootExportIndex != graphs[1].rootExportIndex,
         "Legacy slots must belong to one exact package version");
  std::vector<SkinnedRenderer*> renderers;
  root.Collect(renderers, Include::Everything);
  // No renderer or several give a null mesh, which the next check refuses.
  const Mesh* mesh = renderers.size() == 1 ? renderers[0]->mesh.Get() : nullptr;
  Demand(mesh && mesh->Parts().size() == Slots &&
             std::ranges::find(mesh->Fields(), Attribute::Normal, &VertexField::what) != mesh->Fields().end(),
         "Legacy geometry/normals/submeshes differ");
  target = renderers[0];
  // Taken before any slot changes, because Dispose restores from it.
  previous = target->materials;
  Demand(previous.size() == Slots, "Legacy material slots differ");

  const CapturedImageSet set = ReadSet(manifestHash, read);
  Shader& shader = InspectionShader();
  for (const MaterialGraph& graph : graphs) materials.push_back(MakeMaterial(graph, shader, set, read));
  // Each loaded texture matched exactly one manifest entry under its own export index, so five
  // textures mean that each entry was used.
  Demand(images.size() == Images, "Legacy image set is not completely bound");
  // Nothing on the renderer has changed up to here, so a failure while reading or building leaves
  // its own materials in place.
  for (std::size_t slot = 0; slot < Slots; ++slot) target->materials[slot] = materials[slot];
}

Owned<Material> LegacySurfaceMaterials::MakeMaterial(const MaterialGraph& graph, Shader& shader,
                                                     const CapturedImageSet& set, const Read& read) {
  const LegacySurfaceBinding binding(graph);
  Owned<Material> material = Material::Create(shader, graph.object + " [legacy inspection]");
  material->SetQueue(BlendedQueue);
  const auto give = [&](const char* property, const auto& value) { material->values.Set(PropertyId(property), value); };
  give("_Diffuse", LoadImage(graph, binding.diffuse, set, read));
  give("_Opacity", LoadImage(graph, binding.opacity, set, read));
  give("_Mask", LoadImage(graph, binding.mask, set, read));
  give("_Reflection", LoadImage(graph, binding.reflection, set, read));
  const NativeFinalBlend::BlendFactors factors = NativeFinalBlend::Factors(binding.blendMode);
  give("_SrcBlend", factors.source);
  give("_DstBlend", factors.destination);
  // Depth is written although the material is in the blended queue.
  give("_ZWrite", 1);
  give("_ZTest", RenderState::TestLessOrEqual);
  give("_Cull", binding.twoSided ? RenderState::CullNone : RenderState::CullBack);
  // Brings the byte into the range 0 to 1; 128 becomes about 0.502.
  give("_AlphaRef", binding.alphaReference / 255.0f);
  give("_View", 0);
  give("_Configured", 1);
  return material;
}

Ref<Texture> LegacySurfaceMaterials::LoadImage(const MaterialGraph& graph, const MaterialNode& node,
                                               const CapturedImageSet& set, const Read& read) {
  // A texture that serves several roles or both slots is read and loaded once.
  const auto loaded = images.find(node.exportIndex);
  if (loaded != images.end()) return loaded->second;
  const auto isOfNode = [&](const CapturedImage& image) {
    return image.package == graph.package && image.sourceSha256 == graph.sourceSha256 &&
           image.exportIndex == node.exportIndex;
  };
  // Duplicate entries are refused as well as missing ones, so the search below has exactly one
  // result.
  Demand(std::ranges::count_if(set.textures, isOfNode) == 1, "Exact legacy image identity missing");
  const CapturedImage& image = *std::ranges::find_if(set.textures, isOfNode);
  // The declared sizes are limited before the file is read. Its real length and the size in the
  // PNG are compared with them afterwards.
  Demand(image.object == node.object && image.serializedSha256 == node.serializedSha256 && image.bytes >= 1 &&
             image.bytes <= CapturedImage::MaxBytes && std::min(image.width, image.height) >= 1 &&
             std::max(image.width, image.height) <= CapturedImage::LargestSide,
         "Legacy image descriptor differs");
  Demand(ContentDeliveryIndex::SafePath(image.path), "Legacy image escapes bank");
  const Bytes file = read(image.path);
  Demand(std::ssize(file) == image.bytes && FastSha256::Hash(file).Matches(image.sha256), "Legacy image bytes differ");
  // The right side is evaluated before the entry is created, so a failed load leaves no empty
  // texture in the map.
  return images[node.exportIndex] =
             CapturedImage::Load(file, image.object, {image.width, image.height}, {}, "Legacy PNG load failed");
}

void LegacySurfaceMaterials::SetView(int view) {
  if (disposed) throw DisposedError("LegacySurfaceMaterials");
  // Checked before the loop, so a refused view changes neither material.
  if (view < 0 || view >= Views) throw RangeError("There is no such view", "view");
  for (const Owned<Material>& material : materials) material->values.Set(PropertyId("_View"), view);
}

void LegacySurfaceMaterials::Dispose() {
  // Later calls do nothing.
  if (std::exchange(disposed, true)) return;
  // The renderer may be gone or have fewer slots by now. Each slot is restored separately, and one
  // that other code has filled since keeps its material.
  for (std::size_t slot = 0; target && slot < std::min(materials.size(), target->materials.size()); ++slot)
    if (target->materials[slot] == materials[slot]) target->materials[slot] = previous[slot];
  // Released only after the slots have been restored, and before the textures that the materials
  // use.
  materials.clear();
  images.clear();
}

}  // namespace orvessa
