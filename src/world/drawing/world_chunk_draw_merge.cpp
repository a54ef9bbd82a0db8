/*
 * Turns a merge plan into meshes that are drawn in place of many small renderers. Apply makes the
 * plan, then a MergeRun builds one mesh for each group and one for the blended slots of each mixed
 * source, with break points in between where the agent can pause the work or the token cancel it.
 * The new objects stay inactive until Finish switches them on and hides the sources. Until then
 * the run holds the component, so leaving early destroys it along with what was built.
 */
#include "world/drawing/world_chunk_draw_merge.h"

#include <algorithm>

#include "engine/animation/clip_player.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/gltf/defer_agent.h"
#include "engine/render/camera.h"
#include "engine/render/mesh_memory.h"
#include "engine/render/shader_source.h"
#include "engine/render/still_group.h"
#include "engine/scene/scene.h"
#include "measure/game_performance.h"
#include "measure/perf_flags.h"
#include "runtime/format.h"
#include "runtime/process_wide.h"
#include "world/drawing/hidden_for.h"
#include "world/drawing/merge_plan.h"
#include "world/materials/world_shaders.h"

namespace orvessa {
namespace {

// Buffers for building a mesh. With the flag mergeScratchPool all chunks reuse the same memory.
struct MergeScratch {
  // Sets whose position buffers have grown past the limit are not kept, so one huge group does not
  // hold its memory for the life of the process.
  static constexpr std::size_t PooledSets = 2, PooledVertices = 524'288;

  // A rented set leaves the pool, so two joiners alive at once never share buffers.
  static MergeScratch Rent() {
    std::vector<MergeScratch>& pool = ProcessWide<std::vector<MergeScratch>>();
    if (!PerfFlags::mergeScratchPool || pool.empty()) return {};
    MergeScratch rented = std::move(pool.back());
    pool.pop_back();
    return rented;
  }

  void Return() {
    std::vector<MergeScratch>& pool = ProcessWide<std::vector<MergeScratch>>();
    if (!PerfFlags::mergeScratchPool || pool.size() == PooledSets ||
        std::max(positions.capacity(), sourcePositions.capacity()) > PooledVertices)
      return;
    // Clearing keeps the capacity, which is what the next user gains. The source arrays can stay
    // filled, since a new joiner has no mesh loaded and reads them again.
    positions.clear();
    normals.clear();
    uvs.clear();
    indices.clear();
    pool.push_back(std::move(*this));
  }

  std::vector<Vec3> sourcePositions, sourceNormals, positions, normals;
  std::vector<Vec2> sourceUvs, uvs;
  std::vector<std::uint32_t> indices, copies;
};

// Builds one mesh from parts of others.
class MeshJoiner : MergeScratch {
 public:
  explicit MeshJoiner(bool atlas) : MergeScratch(Rent()), atlas(atlas) {}
  MeshJoiner(const MeshJoiner&) = delete;
  ~MeshJoiner() { Return(); }

  // Appends the triangles of one slot. The source arrays are read only when the mesh differs from
  // that of the previous call, so parts of the same mesh should follow each other.
  void Add(const MergePlan::Part& part) {
    const auto scope = GamePerformance::Measure("World.DrawMergeBuild");
    const MeshData& source = *part.mesh->Data();
    if (std::exchange(loaded, part.mesh) != part.mesh) {
      source.Read(Attribute::Position, sourcePositions);
      source.Read(Attribute::Normal, sourceNormals);
      source.Read(Attribute::Uv0, sourceUvs);
    }
    // Starts afresh for each part, because the same source vertex needs another copy under another
    // place or tint.
    copies.assign(source.vertexCount, NotCopied);
    const Mat3 turn = NormalMatrix(part.place);
    // Copies a vertex on its first use and returns its new index. In an empty joiner the corners
    // 7, 8, 9 and 9, 8, 10 become 0, 1, 2 and 2, 1, 3: four vertices, still shared, and none that
    // only other slots use.
    const auto copied = [&](std::uint32_t vertex) {
      if (copies[vertex] != NotCopied) return copies[vertex];
      positions.push_back(MovePoint(part.place, sourcePositions[vertex]));
      normals.push_back(Unit(turn * sourceNormals[vertex]));
      uvs.push_back(sourceUvs[vertex]);
      return copies[vertex] = std::uint32_t(positions.size() - 1);
    };
    const MeshPart& range = source.parts[part.slot];
    // An incomplete triangle at the end is dropped: 7 indices give the triangles at 0 and 3.
    for (std::uint32_t at = 0; at + 2 < range.indexCount; at += 3) {
      // Mirroring turns the winding round, so two corners are swapped to keep front faces in
      // front.
      for (const int corner : part.mirrored ? std::array{0, 2, 1} : std::array{0, 1, 2})
        indices.push_back(copied(range.baseVertex + source.indices[range.firstIndex + at + corner]));
    }
    // Resizing fills only the vertices this part has added. After parts of 10 and 5 vertices,
    // entries 10 to 14 carry the second one's tint and slice, so a single material can draw both.
    if (!atlas) return;
    tints.resize(positions.size(), glm::clamp(part.material->Vector(shading::BaseColor), 0.0f, 1.0f));
    slices.resize(positions.size(), Vec2(part.material->Float(shading::BaseSlice), 0));
  }

  // Turns the indices gathered since the last call into one slot of the mesh. The vertices carry
  // on, so later parts share the same vertex arrays.
  void EndPart() {
    mesh.AddPart(indices);
    indices.clear();
  }

  Owned<Mesh> Finish() {
    const auto scope = GamePerformance::Measure("World.DrawMergeMesh");
    // IsMergedMesh knows merged meshes by this name alone, and detail culling skips them because
    // of it.
    mesh.name = WorldChunkDrawMerge::MergedMeshName;
    mesh.vertexCount = std::uint32_t(positions.size());
    mesh.fields = {{Attribute::Position, Number::F32, 3},
                   {Attribute::Normal, Number::Signed10, 3},
                   {Attribute::Uv0, Number::F32, 2}};
    if (atlas) {
      mesh.fields.push_back({Attribute::Uv1, Number::F16, 2});
      mesh.fields.push_back({Attribute::Color, Number::Unit8, 4});
    }
    // The stride follows from the fields, so the list must be complete before the stream gets its
    // size, and the size must be set before the writes.
    mesh.streams[0].resize(StrideOf(mesh.fields, 0) * mesh.vertexCount);
    mesh.Write(Attribute::Position, positions);
    mesh.Write(Attribute::Normal, normals, Number::Signed10);
    mesh.Write(Attribute::Uv0, uvs);
    if (atlas) {
      mesh.Write(Attribute::Uv1, slices, Number::F16);
      mesh.Write(Attribute::Color, tints, Number::Unit8);
    }
    mesh.FitBounds();
    return Mesh::Create(std::move(mesh), false);
  }

 private:
  static constexpr std::uint32_t NotCopied = ~0u;

  const bool atlas;
  MeshData mesh;
  Ref<Mesh> loaded;
  std::vector<Vec2> slices;
  std::vector<Vec4> tints;
};

// MeshJoiner::Add uses the data without a check, so this has to be asked first, and again after
// each wait.
bool IsReadable(const Ref<Mesh>& mesh) { return mesh && mesh->Data(); }

std::string VectorText(Vec3 v) { return Format(Culture::Invariant(), "({0:F1}, {1:F1}, {2:F1})", v.x, v.y, v.z); }
std::string_view Told(bool value) { return value ? "True" : "False"; }

// Needs a first material and a mesh; Describe calls it only for draws that have both.
std::string DescribeAtlasDraw(const MeshRenderer& draw) {
  const Material& material = *draw.materials[0];
  const Bounds world = draw.WorldBounds();
  return Concat(" | ", material.name, " v=", draw.mesh->VertexCount(), " attrs=", draw.mesh->Fields().size(),
                " meshBounds=", VectorText(draw.mesh->bounds.extents * 2.0f), " worldBounds=", VectorText(world.center),
                VectorText(world.extents * 2.0f), " vis=", Told(draw.WasSeen()),
                " act=", Told(draw.Owner().IsActiveInScene()), " shader=", material.Uses().name,
                " supported=", Told(material.Uses().IsSupported()), " pass=", material.Uses().Source().passes.size(),
                " queue=", material.Queue());
}

}  // namespace

// A running merge. Destroying it before it is finished undoes it.
class MergeRun {
 public:
  MergeRun(SceneObject& root, std::shared_ptr<gltf::DeferAgent> agent, CancelToken token)
      : owner(root.Add<WorldChunkDrawMerge>()), agent(std::move(agent)), token(std::move(token)) {}
  ~MergeRun() { Destroy(owner); }

  // Returns false when the root is gone.
  static Task<bool> BreakPoint(MergeRun* run) {
    if (run->agent && run->agent->ShouldDefer()) co_await run->agent->BreakPoint();
    // Both checks come after the wait, since the token and the root can change during it.
    // Cancelling leaves by an exception, which destroys the run in Apply.
    run->token.ThrowIfCancelled();
    co_return bool(run->owner);
  }

  static Task<bool> BuildGroup(MergeRun* run, MergePlan::Group* group) {
    // Brings equal meshes together so that each is read once: the order A, B, A would need three
    // reads, A, A, B needs two. Among equals the order of the plan stays.
    std::ranges::stable_sort(group->parts, {}, &MergePlan::Part::mesh);
    MeshJoiner joiner(group->atlas);
    for (const MergePlan::Part& part : group->parts) {
      // The part is checked after the break point, because its mesh or material may have been
      // destroyed in the meantime.
      if (!co_await BreakPoint(run) || !IsReadable(part.mesh) || !part.material) co_return false;
      joiner.Add(part);
    }
    if (!co_await BreakPoint(run) || !group->material) co_return false;
    joiner.EndPart();
    MeshRenderer& draw = run->AddDraw(run->owner->Owner(), joiner.Finish(), group->layer);
    draw.materials = {group->atlas ? run->AtlasMaterial(*group->material) : group->material};
    draw.castsShadows = group->castsShadows;
    draw.receivesShadows = group->receivesShadows;
    if (group->atlas) GamePerformance::Increment("World.DrawMergeAtlasDraws");
    co_return true;
  }

  // Makes a mesh of the source's blended slots, which are still drawn separately.
  void BuildRemainder(const MeshRenderer& source) {
    // Finish hides a source as a whole, so its blended slots need a mesh of their own. It hangs
    // below the source's object with an identity placement, so the vertices stay in the source's
    // space.
    MeshJoiner joiner(false);
    std::vector<Ref<Material>> materials;
    // A material without a mesh part, or a part without a material, has nothing to be paired with
    // and is left out.
    for (std::size_t slot = 0; slot < std::min(source.materials.size(), source.mesh->Parts().size()); ++slot) {
      if (!IsBlended(source.materials[slot])) continue;
      // Each part is closed together with its material, so their positions agree: if slots 1 and 3
      // are blended, they become slots 0 and 1.
      joiner.Add({source.mesh, slot, Mat4(1), source.materials[slot], false});
      joiner.EndPart();
      materials.push_back(source.materials[slot]);
    }
    if (materials.empty()) return;
    MeshRenderer& draw = AddDraw(source.Owner(), joiner.Finish(), source.Owner().Layer());
    draw.materials = std::move(materials);
    draw.castsShadows = source.castsShadows;
    draw.receivesShadows = source.receivesShadows;
    draw.order = source.order;
    GamePerformance::Increment("World.DrawMergeMixedSplit");
  }

  // Swaps sources and merged meshes in one step, so that nothing is drawn twice or not at all.
  void Finish(std::span<const Ref<MeshRenderer>> sources) {
    // Nothing here waits, so no frame can fall between showing the merged objects and hiding the
    // sources.
    for (const Owned<SceneObject>& object : owner->objects) {
      if (object) object->SetActive(true);
    }
    for (const Ref<MeshRenderer>& source : sources) {
      if (!source) continue;
      source->Hide(hiddenFor::Merged, true);
      // Drawable still accepts a source disabled here, because it looks at the Merged reason as
      // well.
      if (PerfFlags::mergeDisableSources) source->SetEnabled(false);
      if (source->mesh) LeaveGpuWhenIdle(*source->mesh);
      owner->hidden.push_back(source);
    }
    // Lets go of the component, which now outlives the run.
    owner = {};
  }

 private:
  MeshRenderer& AddDraw(SceneObject& parent, Owned<Mesh> mesh, int layer) {
    SceneObject& object = *owner->objects.emplace_back(SceneObject::Create(mesh->name, &parent));
    // Switched off before the renderer is added, so a half-finished merge does not show beside its
    // sources.
    object.SetActive(false);
    object.SetLayer(layer);
    auto& draw = object.Add<MeshRenderer>();
    draw.mesh = owner->meshes.emplace_back(std::move(mesh));
    return draw;
  }

  // Makes one copy for each representative, used by all groups that have it. The keyword is
  // switched on in the copy, so the original material is unchanged.
  Ref<Material> AtlasMaterial(Material& representative) {
    Ref<Material>& drawn = atlases[representative];
    if (!drawn) {
      drawn = owner->atlasMaterials.emplace_back(representative.Copy(representative.name + " (atlas)"));
      drawn->Switch(MergePlan::AtlasKeyword, true);
    }
    return drawn;
  }

  Ref<WorldChunkDrawMerge> owner;
  const std::shared_ptr<gltf::DeferAgent> agent;
  const CancelToken token;
  std::map<Ref<Material>, Ref<Material>> atlases;
};

// The limit itself is excluded: a device that reports exactly 3072 does not merge.
bool WorldChunkDrawMerge::Enabled() { return Engine::Current().device.facts.memoryMb > LowMemoryMegabytes; }

Task<WorldChunkDrawMerge::Result> WorldChunkDrawMerge::Apply(Ref<SceneObject> root,
                                                             std::shared_ptr<gltf::DeferAgent> agent,
                                                             CancelToken token) {
  if (!root) co_return {};
  // Comes before the memory check, so that the group is added even where merging is off. A
  // ClipPlayer anywhere below the root prevents it.
  if (!root->Find<StillGroup>() && !root->FindBelow<ClipPlayer>(Include::Everything)) root->Add<StillGroup>();
  if (!Enabled()) co_return {};
  MergePlan plan(*root);
  if (plan.sources.empty()) co_return {};

  MergeRun run(*root, std::move(agent), std::move(token));
  for (MergePlan::Group& group : plan.groups) {
    if (!co_await MergeRun::BuildGroup(&run, &group)) co_return {};
  }
  for (const Ref<MeshRenderer>& source : plan.mixed) {
    if (!co_await MergeRun::BreakPoint(&run) || !source || !IsReadable(source->mesh)) co_return {};
    run.BuildRemainder(*source);
  }
  run.Finish(plan.sources);
  GamePerformance::Increment("World.DrawMergePrimitives", plan.primitives);
  GamePerformance::Increment("World.DrawMergeDraws", std::ssize(plan.groups));
  // Counts the groups only, not the extra draws for blended slots.
  co_return {int(plan.groups.size()), plan.primitives};
}

bool WorldChunkDrawMerge::IsMergedSource(const Renderer* renderer) {
  return renderer && (renderer->HiddenFor() & hiddenFor::Merged) != 0;
}

bool WorldChunkDrawMerge::Drawable(const Renderer* renderer) {
  return renderer && (renderer->IsEnabled() || IsMergedSource(renderer));
}

void WorldChunkDrawMerge::Restore() {
  // The list is emptied first, so a second call finds no sources. They are enabled whether or not
  // the flag had disabled them, so the flag may change between merge and restore.
  for (const Ref<MeshRenderer>& source : std::exchange(hidden, {})) {
    if (!source) continue;
    source->Hide(hiddenFor::Merged, false);
    source->SetEnabled(true);
  }
  OnDestroy();
}

// Destroys the objects before the meshes and materials they draw with. The sources are not shown
// again here; that is left to Restore.
void WorldChunkDrawMerge::OnDestroy() {
  objects.clear();
  meshes.clear();
  atlasMaterials.clear();
}

std::string WorldChunkDrawMerge::Describe() {
  constexpr float NearDistance = 40;
  constexpr std::size_t LongestDetails = 1600;
  const Scene& scene = Engine::Current().scene;
  // Without a main camera, distances are measured from the origin.
  const Vec3 eye = scene.mainCamera ? scene.mainCamera->Owner().Position() : Vec3(0);
  std::vector<WorldChunkDrawMerge*> owners;
  scene.Collect(owners, Include::Everything);

  int meshCount = 0, empty = 0, atlas = 0, active = 0, enabled = 0, forcedOff = 0, visible = 0, atlasVisible = 0;
  std::string details;
  for (const WorldChunkDrawMerge* owner : owners) {
    for (const Owned<SceneObject>& object : owner->objects) {
      const auto* draw = object ? object->Find<MeshRenderer>() : nullptr;
      if (!draw || !draw->mesh) continue;
      const bool isAtlas = draw->materials[0] && draw->materials[0]->Has(MergePlan::AtlasKeyword);
      ++meshCount;
      empty += draw->mesh->VertexCount() == 0;
      atlas += isAtlas;
      active += object->IsActiveInScene();
      enabled += draw->IsEnabled();
      forcedOff += draw->HiddenFor() != 0;
      visible += draw->WasSeen();
      atlasVisible += isAtlas && draw->WasSeen();
      // The length is tested before adding, so the text may pass the limit by one entry.
      if (isAtlas && details.size() < LongestDetails && glm::distance(draw->WorldBounds().center, eye) < NearDistance)
        details += DescribeAtlasDraw(*draw);
    }
  }
  return Concat("owners=", owners.size(), " meshes=", meshCount, " empty=", empty, " renderers atlas=", atlas,
                " active=", active, " enabled=", enabled, " forcedOff=", forcedOff, " visible=", visible,
                " atlasVisible=", atlasVisible, " eye=", VectorText(eye), details);
}

}  // namespace orvessa
