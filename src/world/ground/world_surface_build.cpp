// Builds the ground of a streamed chunk from its visible meshes.
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "import/pacing/world_import_budget.h"
#include "measure/game_performance.h"
#include "measure/lap_timer.h"
#include "measure/stall_stage_log.h"
#include "runtime/log.h"
#include "world/ground/tree_names.h"
#include "world/ground/world_ground_exclusion.h"
#include "world/ground/world_ground_probe_triangle.h"
#include "world/ground/world_surface_chunk.h"
#include "world/materials/world_water_materials.h"
#include "world/obstruction/camera_obstruction_chunk.h"

namespace orvessa {
namespace {

// Tested before a mesh is taken, so a batch may exceed it by one mesh: with 262,000 vertices
// pending, a mesh of 50,000 is still added and 312,000 go to the worker.
constexpr std::size_t MostPendingVertices = 262'144;

// Copy of the triangles of one mesh that may be ground, for a worker.
struct MeshSnapshot {
  std::vector<Vec3> points;
  std::vector<std::uint32_t> indices;
  Mat4 toAnchor;
  bool terrain;
};

// Collects ground triangles in parts of a bounded size. One thread at a time.
class PartBaker {
 public:
  void Add(const MeshSnapshot& mesh, const CancelToken& token) {
    constexpr std::size_t IndicesBetweenChecks = 3 * 256;
    // Maps each vertex of this mesh to its place in the open part. It starts afresh for each mesh
    // because vertex 5 of one mesh is not vertex 5 of the next, while the part itself stays open
    // and may hold triangles of several meshes.
    copies.assign(mesh.points.size(), NotCopied);
    for (std::size_t at = 0; at + 2 < mesh.indices.size(); at += 3) {
      if (at % IndicesBetweenChecks == 0) token.ThrowIfCancelled();
      AddTriangle(mesh, std::span(mesh.indices).subspan(at).first<3>());
    }
  }

  void ClosePart() {
    if (!indices.empty()) parts.push_back(CollisionMesh::Build(points, indices));
    points.clear();
    indices.clear();
    // The entries point into the list of points that was just cleared. Without this, the rest of
    // the mesh would refer to vertices that the new part doesn't have.
    std::ranges::fill(copies, NotCopied);
  }

  std::vector<GroundPart> parts;
  int triangles = 0;

 private:
  static constexpr std::uint32_t NotCopied = ~0u;

  void AddTriangle(const MeshSnapshot& mesh, std::span<const std::uint32_t, 3> corners) {
    const auto placed = [&](int corner) { return MovePoint(mesh.toAnchor, mesh.points[corners[corner]]); };
    // Computed from corners already in the anchor's space, so slope is judged by how the mesh
    // stands there and not by how it was modelled.
    const Vec3 normal = glm::cross(placed(1) - placed(0), placed(2) - placed(0));
    if (!WorldGroundProbeTriangle::GroundEligible(normal.y, glm::length(normal), mesh.terrain)) return;
    // The count runs over all parts and meshes of the build. The exception leaves through Bake and
    // ends Build before anything is published.
    if (++triangles > WorldSurfaceChunk::MaximumTriangles) throw InvalidOperationError("Ground surface triangle limit");
    // Turns every triangle to face up. For corners (0,0,0), (1,0,0), (0,0,1) the normal is
    // (0,-1,0), so the last two are swapped and the stored normal points to +y.
    for (const int corner : normal.y > 0 ? std::array{0, 1, 2} : std::array{0, 2, 1}) {
      std::uint32_t& copy = copies[corners[corner]];
      // Corners shared by triangles of one mesh are stored once per part; vertices that no ground
      // triangle uses are never copied.
      if (copy == NotCopied) {
        copy = std::uint32_t(points.size());
        points.push_back(placed(corner));
      }
      indices.push_back(copy);
    }
    // A part is closed exactly at 8192 triangles, which is 24,576 indices. A smaller remainder
    // stays open until the last batch.
    if (indices.size() == 3 * WorldSurfaceChunk::MaximumPartTriangles) ClosePart();
  }

  std::vector<Vec3> points;
  std::vector<std::uint32_t> indices, copies;
};

// Trees and excluded nodes drop out as whole meshes, while water and leaves drop out slot by slot,
// so a trunk can remain ground after its leaves are left out.
std::vector<std::uint32_t> GroundIndices(const MeshRenderer& renderer, const Mesh& mesh) {
  if (TreeObject(mesh.name) || WorldGroundExclusion::Excluded(renderer)) {
    GamePerformance::Increment("world.ground_meshes_excluded");
    return {};
  }
  std::vector<std::uint32_t> indices;
  bool skipped = false;
  for (std::size_t slot = 0; slot < mesh.Parts().size(); ++slot) {
    // A slot without a material is kept as ground, since nothing tells it apart as water or
    // leaves.
    const Material* material = slot < renderer.materials.size() ? renderer.materials[slot].Get() : nullptr;
    if (material && (WorldWaterMaterials::IsSurface(material->name) || TryLeafCutoff(mesh.name, material))) {
      skipped = true;
      continue;
    }
    // Indices are relative to the slot's base vertex: index 3 with base 100 becomes 103, which
    // fits the position array of the whole mesh.
    const MeshPart& part = mesh.Parts()[slot];
    for (const std::uint32_t index : std::span(mesh.Data()->indices).subspan(part.firstIndex, part.indexCount))
      indices.push_back(part.baseVertex + index);
  }
  if (skipped) GamePerformance::Increment("world.ground_submeshes_skipped");
  return indices;
}

// Reads everything needed from the scene and copies it, so that the worker touches no renderer,
// mesh or material.
std::optional<MeshSnapshot> TakeSnapshot(const MeshRenderer* renderer, const SceneObject& anchor) {
  const Mesh* mesh = renderer ? renderer->mesh.Get() : nullptr;
  if (!mesh || !mesh->Data()) return {};
  const auto scope = GamePerformance::Measure("World.GroundMeshSnapshot");
  const auto stall = StallStageLog::Begin("surface.meshSnapshot", "sync_elapsed");
  MeshSnapshot snapshot{.indices = GroundIndices(*renderer, *mesh),
                        .toAnchor = anchor.WorldToLocal() * renderer->Owner().LocalToWorld(),
                        .terrain = WorldGroundProbeTriangle::TerrainMesh(mesh->name)};
  // Leaves before the positions are read, which spares the copy for meshes without ground.
  if (snapshot.indices.empty()) return {};
  mesh->Data()->Read(Attribute::Position, snapshot.points);
  GamePerformance::Increment("world.ground_snapshot_vertices", std::ssize(snapshot.points));
  GamePerformance::Increment("world.ground_snapshot_indices", std::ssize(snapshot.indices));
  return snapshot;
}

std::vector<Ref<MeshRenderer>> RenderersBelow(const SceneObject& anchor) {
  const auto scope = GamePerformance::Measure("World.GroundCollectFilters");
  std::vector<MeshRenderer*> found;
  anchor.Collect(found, Include::Everything);
  GamePerformance::Increment("world.ground_build_requests");
  GamePerformance::Increment("world.ground_source_filters", std::ssize(found));
  // The raw pointers become Refs before Build first waits, because a renderer may be destroyed
  // between frames; TakeSnapshot then gets null and passes over it.
  return {found.begin(), found.end()};
}

// Parameters are taken by value because the coroutine outlives the call's temporaries. Build
// awaits each batch before it starts the next, which is what keeps the shared baker to one thread
// at a time.
Task<> Bake(std::shared_ptr<PartBaker> baker, std::vector<MeshSnapshot> meshes, bool last, CancelToken token) {
  const auto stall = StallStageLog::Begin("surface.Prepare", "await_wall");
  StallStageLog::Emit(co_await RunOnWorker(
      [baker, meshes = std::move(meshes), last, token] {
        const auto work = StallStageLog::Begin("surface.Prepare.worker", "sync_elapsed");
        for (const MeshSnapshot& mesh : meshes) baker->Add(mesh, token);
        // Earlier batches leave their part open so that the next batch can go on filling it.
        if (last) baker->ClosePart();
        return work.Capture();
      },
      token));
}

}  // namespace

// Read anew at each check, so a build that is under way changes between 12 and 2 milliseconds as
// loading starts or ends.
double WorldSurfaceChunk::SliceMilliseconds() {
  return LoadingSituation::Now().loadingBurst ? LoadingSliceMilliseconds : GameplaySliceMilliseconds;
}

void WorldSurfaceChunk::Current(Ref<SceneObject> anchor, const CancelToken& token) {
  token.ThrowIfCancelled();
  if (!anchor) throw CancelledError(token, "Ground chunk was unloaded");
}

Task<> WorldSurfaceChunk::NextFrame(Ref<SceneObject> anchor, CancelToken token) {
  co_await runtime::NextFrame(token);
  // The anchor may have gone during the wait even though the token was not cancelled.
  Current(anchor, token);
}

Task<> WorldSurfaceChunk::Build(Ref<SceneObject> anchor, CancelToken token) {
  const auto stall = StallStageLog::Begin("surface.Build", "await_wall");
  Current(anchor, token);
  const std::int64_t began = Nanoseconds();
  const auto baker = std::make_shared<PartBaker>();
  std::vector<MeshSnapshot> pending;
  std::size_t pendingVertices = 0;
  int frameWaits = 0;

  // The first slice starts before the renderers are collected, so that the time for collecting
  // them counts against it.
  std::int64_t sliceBegan = began;
  for (const Ref<MeshRenderer>& renderer : RenderersBelow(*anchor)) {
    if (pendingVertices >= MostPendingVertices || MillisecondsSince(sliceBegan) >= SliceMilliseconds()) {
      // The exchange leaves an empty list behind for the next batch.
      co_await Bake(baker, std::exchange(pending, {}), false, token);
      co_await NextFrame(anchor, token);
      ++frameWaits;
      pendingVertices = 0;
      sliceBegan = Nanoseconds();
    }
    if (std::optional<MeshSnapshot> snapshot = TakeSnapshot(renderer.Get(), *anchor)) {
      pendingVertices += snapshot->points.size();
      pending.push_back(std::move(*snapshot));
    }
  }
  co_await Bake(baker, std::move(pending), true, token);
  // Needed after every wait, since the anchor is dereferenced further down.
  Current(anchor, token);

  auto obstructing = StallStageLog::Begin("surface.cameraObstruction", "await_wall");
  co_await CameraObstructionChunk::BuildAsync(anchor, token);
  obstructing.Dispose();
  Current(anchor, token);
  // Publishing comes last, so cancellation or an exception in any earlier step leaves no ground
  // component on the anchor.
  BuildPrepared(*anchor, baker->parts);
  LogInfo("OVWorldTiming ground chunk=", anchor->name, " parts=", baker->parts.size(), " triangles=", baker->triangles,
          " frameWaits=", frameWaits, " burst=", LoadingSituation::Now().loadingBurst ? "True" : "False",
          " build=", MillisecondsSince(began), "ms");
}

}  // namespace orvessa
