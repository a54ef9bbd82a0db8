/*
 * Picks out of a chunk's renderers the solid submeshes that can stop the camera and the canopies
 * that can be hidden. Build does so in one go, BuildAsync in time slices; both run the renderers
 * through Collect into one Parts value and end in Publish. The component owns these Parts, and
 * OnEnable passes them to ObstructionScene and CameraCanopyVisibility until OnDisable.
 */
#include "world/obstruction/camera_obstruction_chunk.h"

#include <algorithm>

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "world/ground/world_surface_chunk.h"
#include "world/materials/world_material_fixes.h"
#include "world/materials/world_water_materials.h"
#include "world/obstruction/obstruction_scene.h"

namespace orvessa {

// One sign of transparency or clipping rejects a material: its queue, keyword, RenderType tag or a
// switch above 0.5. A missing material or shader counts as not opaque.
bool CameraObstructionChunk::IsOpaque(const Material* material) {
  static const std::array Switches{PropertyId("_Surface"),         PropertyId("_AlphaClip"),
                                   PropertyId("_AlphaClipEnable"), PropertyId("_AlphaTestEnable"),
                                   PropertyId("_BUILTIN_Surface"), PropertyId("_SurfaceType")};
  if (!material || !material->LiveShader() || material->Queue() >= CutOutQueue || material->Has("_ALPHATEST_ON"))
    return false;
  const std::string type = material->Tag("RenderType");
  return type != "Transparent" && type != "TransparentCutout" &&
         std::ranges::none_of(Switches, [material](PropertyId id) { return material->Float(id) > 0.5f; });
}

void CameraObstructionChunk::Collect(MeshRenderer& renderer, Parts& result) {
  if (!renderer.mesh) return;
  // Canopies come before the check for mesh data, so a mesh whose data is null can still supply
  // them.
  CameraCanopyVisibility::Collect(renderer, result.canopies);
  if (!renderer.mesh->Data()) return;
  std::vector<int> submeshes;
  // Parts and materials are paired by index and the surplus is left out: 3 parts with 2 materials
  // give 2 pairs.
  const std::size_t count = std::min(renderer.mesh->Parts().size(), renderer.materials.size());
  for (std::size_t part = 0; part < count; ++part) {
    const Material* material = renderer.materials[part].Get();
    if (IsOpaque(material) && material != WorldMaterialFixes::Hidden() &&
        !WorldWaterMaterials::IsSurface(material->name))
      submeshes.push_back(int(part));
  }
  if (!submeshes.empty()) result.surfaces.emplace_back(renderer, std::move(submeshes));
}

CameraObstructionChunk* CameraObstructionChunk::Publish(SceneObject& anchor, Parts parts) {
  if (parts.surfaces.empty() && parts.canopies.empty()) return nullptr;
  return &anchor.Add<CameraObstructionChunk>(std::move(parts));
}

CameraObstructionChunk* CameraObstructionChunk::Build(SceneObject& anchor) {
  std::vector<MeshRenderer*> renderers;
  anchor.Collect(renderers, Include::Everything);
  Parts parts;
  for (MeshRenderer* renderer : renderers) Collect(*renderer, parts);
  return Publish(anchor, std::move(parts));
}

Task<Ref<CameraObstructionChunk>> CameraObstructionChunk::BuildAsync(Ref<SceneObject> anchor, CancelToken token) {
  WorldSurfaceChunk::Current(anchor, token);
  std::vector<MeshRenderer*> found;
  anchor->Collect(found, Include::Everything);
  // A renderer can be destroyed while the task waits for the next frame, so Refs are held and
  // tested again before use.
  const std::vector<Ref<MeshRenderer>> renderers(found.begin(), found.end());
  Parts parts;
  std::int64_t sliceBegan = Nanoseconds();
  for (const Ref<MeshRenderer>& renderer : renderers) {
    if (renderer) Collect(*renderer, parts);
    if (double(Nanoseconds() - sliceBegan) < WorldSurfaceChunk::SliceMilliseconds() * 1e6) continue;
    co_await WorldSurfaceChunk::NextFrame(anchor, token);
    sliceBegan = Nanoseconds();
  }
  WorldSurfaceChunk::Current(anchor, token);
  co_return Publish(*anchor, std::move(parts));
}

void CameraObstructionChunk::OnEnable() {
  // The scene keeps a span into parts.surfaces, so that vector must not change before OnDisable.
  ObstructionScene::Get().Register(*this, parts.surfaces);
  CameraCanopyVisibility::Register(*this, parts.canopies);
}

void CameraObstructionChunk::OnDisable() {
  CameraCanopyVisibility::Unregister(*this);
  ObstructionScene::Get().Unregister(*this);
}

}  // namespace orvessa
