/*
 * Sorts the solid material slots of the mesh renderers below a root into groups that can be drawn
 * together. The constructor does all the work: Rejection judges each renderer by itself, then
 * Collect files its slots under a key of material or atlas, layer, shadow settings and ground
 * cell. Dense renderers come last, because they may only join groups that the others have made.
 * Refusals are counted under the name of their reason.
 */
#include "world/drawing/merge_plan.h"

#include <algorithm>

#include "engine/render/detail_group.h"
#include "engine/scene/scene_object.h"
#include "measure/game_performance.h"
#include "measure/perf_flags.h"
#include "world/drawing/hidden_for.h"
#include "world/drawing/world_detail_culling.h"
#include "world/ground/tree_names.h"
#include "world/materials/world_material_fixes.h"
#include "world/materials/world_shaders.h"

namespace orvessa {
namespace {

// DenseReason is more than a counter name: the constructor compares against it to give a renderer
// a second chance.
constexpr std::string_view DenseReason = "World.DrawMergeSkipDense",
                           TransparentReason = "World.DrawMergeSkipTransparent";

bool HasPlainVertices(const MeshData& mesh) {
  // Exactly three fields, so a mesh with an additional one, such as vertex colours, is refused
  // even though it has normals and coordinates.
  return mesh.fields.size() == 3 && mesh.Components(Attribute::Normal) > 0 && mesh.Components(Attribute::Uv0) > 0;
}

bool IsAtlasMember(const Material& material) {
  return material.Uses().name == MergePlan::PackShaderName && !material.Has(shading::Foliage) &&
         !material.Has(MergePlan::AtlasKeyword) && material.values.Holds(shading::BaseArray) &&
         material.Float(shading::BaseSlice) >= 0;
}

// The base slice is left out of the comparison: materials that differ in it can still share an
// atlas, while a different emission slice separates them.
bool ShareAtlas(const Material& a, const Material& b) {
  using namespace shading;
  const auto sameNumbers = [&](PropertyId id) { return a.Vector(id) == b.Vector(id); };
  return a.TextureOf(BaseArray) == b.TextureOf(BaseArray) && a.TextureOf(EmissionArray) == b.TextureOf(EmissionArray) &&
         a.Queue() == b.Queue() && a.Has(AlphaTest) == b.Has(AlphaTest) &&
         std::ranges::all_of(
             std::array{EmissionSlice, EmissionColor, Cutoff, Cull, SrcBlend, DstBlend, ZWrite, DepthPush},
             sameNumbers);
}

}  // namespace

// An empty slot counts as not blended, so callers that need a material must check for null
// themselves.
bool IsBlended(const Ref<Material>& material) { return material && material->Queue() > LastSolidQueue; }

MergePlan::MergePlan(const SceneObject& root)
    : toRoot(root.WorldToLocal()), atlasMode(PerfFlags::atlasMerge), hidden(WorldMaterialFixes::Hidden()) {
  const auto scope = GamePerformance::Measure("World.DrawMergeCollect");
  std::vector<MeshRenderer*> renderers, dense;
  root.Collect(renderers, Include::Everything);
  for (MeshRenderer* renderer : renderers) {
    const std::string_view reason = Rejection(*renderer);
    if (reason == DenseReason && PerfFlags::denseJoinsGroups) {
      dense.push_back(renderer);
    } else if (!reason.empty()) {
      GamePerformance::Increment(reason);
    } else if (Collect(*renderer, false) && std::ranges::any_of(renderer->materials, IsBlended)) {
      // Collect has left the blended slots out of the groups, so these renderers are remembered
      // separately.
      mixed.push_back(renderer);
    }
  }
  // A small mesh with many triangles stays separate, so that it can be hidden by distance, unless a merged draw for its
  // material exists anyway.
  for (MeshRenderer* renderer : dense)
    GamePerformance::Increment(Collect(*renderer, true) ? "World.DrawMergeDenseJoined" : DenseReason);
}

// Returns an empty text for a renderer that may be merged, otherwise the counter to increase.
// Collect relies on these checks for a mesh and for materials that are not null.
std::string_view MergePlan::Rejection(const MeshRenderer& renderer) const {
  // Being hidden by distance alone is no obstacle, as that changes with the camera.
  if (!renderer.IsEnabled() || hiddenFor::Lasting(renderer.HiddenFor()) || renderer.HasBlocks())
    return "World.DrawMergeSkipState";
  const Mesh* mesh = renderer.mesh.Get();
  if (!mesh || !mesh->Data()) return "World.DrawMergeSkipUnreadable";
  if (SourceTreeMesh(mesh->name)) return "World.DrawMergeSkipTree";
  if (renderer.Owner().FindAbove<DetailGroup>()) return "World.DrawMergeSkipLod";
  if (!HasPlainVertices(*mesh->Data())) return "World.DrawMergeSkipAttributes";
  const std::vector<Ref<Material>>& materials = renderer.materials;
  // Slot and mesh part are matched by index, so their numbers must agree.
  if (materials.empty() || materials.size() != mesh->Parts().size()) return "World.DrawMergeSkipMaterials";
  for (const Ref<Material>& material : materials) {
    if (!material || !material->LiveShader()) return TransparentReason;
    if (material->Has(shading::Foliage)) return "World.DrawMergeSkipFoliage";
  }
  // Dense means both many triangles and a small extent; a large mesh with as many triangles is
  // merged normally.
  const bool dense =
      WorldDetailCulling::Triangles(*mesh) >= DenseTriangles && glm::length(mesh->bounds.extents) < DenseRadius;
  if (std::ranges::none_of(materials, IsBlended)) return dense ? DenseReason : "";
  // One solid and one blended slot pass in atlas mode, unless the mesh is dense. Without atlas
  // mode a single blended slot refuses the renderer.
  return atlasMode && !dense && !std::ranges::all_of(materials, IsBlended) ? "" : TransparentReason;
}

bool MergePlan::Collect(MeshRenderer& renderer, bool joinOnly) {
  const Mat4 place = toRoot * renderer.Owner().LocalToWorld();
  const float determinant = glm::determinant(place);
  // The cell comes from the middle of the bounds in the root's space. Only x and z enter the key,
  // so height never separates two parts.
  const Vec3 cell = glm::floor(MovePoint(place, renderer.mesh->bounds.center) / CellSize);
  // A negative determinant means a mirrored placement, accepted only in atlas mode. Zero or a
  // value that is not a number fails both comparisons and is refused in either mode.
  if (!(determinant > 0 || (determinant < 0 && atlasMode)) || !IsFinite(cell)) {
    GamePerformance::Increment("World.DrawMergeSkipMirrored");
    return false;
  }

  const int layer = renderer.Owner().Layer();
  // Collected first and filed afterwards, so that a dense renderer with one slot lacking a group
  // is refused as a whole and leaves no half of itself behind.
  std::vector<std::pair<GroupKey, Part>> parts;
  for (std::size_t slot = 0; slot < renderer.materials.size(); ++slot) {
    Material& material = *renderer.materials[slot];
    if (&material == hidden || IsBlended(material)) continue;
    // A dense renderer looks only for a group of its own material, never for an atlas group.
    const Material* atlas = atlasMode && !joinOnly ? AtlasOf(material) : nullptr;
    // The flag keeps a material's own group apart from the atlas group that the same material
    // represents.
    const GroupKey key{atlas ? atlas : &material, atlas != nullptr, layer, renderer.castsShadows,
                       renderer.receivesShadows,  cell.x,           cell.z};
    if (joinOnly && !groupOf.contains(key)) return false;
    parts.emplace_back(key, Part{renderer.mesh, slot, place, material, determinant < 0});
  }
  for (const auto& [key, part] : parts) {
    // The size is the index that the new group receives just below, so the two insertions must
    // stay together.
    const auto [found, isNew] = groupOf.try_emplace(key, groups.size());
    if (isNew) {
      const bool atlas = std::get<1>(key);
      groups.push_back({atlas ? AtlasOf(*part.material) : part.material, atlas, layer, renderer.castsShadows,
                        renderer.receivesShadows});
    }
    groups[found->second].parts.push_back(part);
  }
  if (determinant < 0) GamePerformance::Increment("World.DrawMergeMirrored");
  // Counts all slots of the renderer, including those skipped above.
  primitives += int(renderer.materials.size());
  sources.push_back(renderer);
  return true;
}

// Returns the first material of the same atlas; null for a material that belongs to none.
Material* MergePlan::AtlasOf(Material& material) {
  // The entry starts as null, which also stores the answer for materials without an atlas.
  const auto [known, isNew] = atlasOf.try_emplace(&material);
  if (!isNew || !IsAtlasMember(material)) return known->second;
  const auto same = std::ranges::find_if(atlases, [&](const Material* atlas) { return ShareAtlas(*atlas, material); });
  // If no known atlas matches, the material becomes the representative for later ones.
  return known->second = same != atlases.end() ? *same : atlases.emplace_back(&material);
}

}  // namespace orvessa
