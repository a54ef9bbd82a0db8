/*
 * Runs the extra steps of a world part's import around the creation of its scene objects. The
 * constructor starts two scans of the GLB bytes on workers; BeforeInstance awaits the terrain
 * materials and AfterInstance the nodes without collision. BeforeInstance also leaves the plans
 * `lit` and `fixes`, which AfterInstance applies to the instance. Draw merging comes last, when
 * materials and ground are done.
 */
#include "host/geometry/world_passes.h"

#include "import/pacing/world_import_budget.h"
#include "measure/game_performance.h"
#include "measure/perf_flags.h"
#include "measure/stall_stage_log.h"
#include "world/drawing/world_chunk_draw_merge.h"
#include "world/drawing/world_depth_priority.h"
#include "world/drawing/world_detail_culling.h"
#include "world/ground/world_ground_exclusion.h"
#include "world/materials/world_fx_materials.h"
#include "world/materials/world_material_diagnostics.h"
#include "world/materials/world_terrain_detail.h"
#include "world/materials/world_water_materials.h"

namespace orvessa {
namespace {

// Unreadable flags cost only the ground exclusion: the empty list lets the import continue. Errors
// of other types reach the code that awaits the task.
std::vector<int> ReadNonCollidingNodes(ByteSpan glb, std::string_view path, const CancelToken& token) {
  try {
    return WorldGroundExclusion::NonCollidingNodes(glb, token);
  } catch (const DataError& error) {
    LogWarning("OVWorldGround collision flags unreadable · ", path, " · ", error.Message());
    return {};
  }
}

}  // namespace

// Both lambdas hold their own copy of `glb`, so the bytes stay alive while the workers read them,
// whatever the caller does with its copy.
WorldPasses::WorldPasses(ImportRun& run, SharedBytes glb, std::string path)
    : run(run),
      path(path),
      terrainMaterials(RunOnWorker([glb] { return WorldTerrainDetail::TerrainMaterials(*glb); })),
      nonCollidingNodes(
          RunOnWorker([glb, path, token = run.Token()] { return ReadNonCollidingNodes(*glb, path, token); })) {
  terrainMaterials.Ignore();  // if the importer rejects the file, its error is the one to report
  WorldMaterialDiagnostics::BeforeImport(path);
}

ASTCProfileImportAddon::Retexture WorldPasses::Retexture() { return WorldMaterialCache::Retexture; }

void WorldPasses::Prepare(ImportRun::AddOns* addOns) const {
  addOns->push_back(std::make_shared<WorldMaterialCache::Owner>());
}

Task<> WorldPasses::BeforeInstance() {
  const gltf::Import& import = run.Import();
  {
    // The block ends the measurement before the next co_await, so waiting is not counted. The
    // other blocks here do the same.
    const auto scope = GamePerformance::Measure("Import.MaterialDiagnostics");
    WorldMaterialDiagnostics::AfterImport(path, import);
  }
  const std::vector<int> terrain = co_await terrainMaterials;
  co_await run.Turn();
  WorldTerrainDetail::Apply(import, terrain);

  co_await run.Turn();
  {
    const auto scope = GamePerformance::Measure("World.SurfaceMaterials");
    WorldWaterMaterials::Apply(import);
    WorldFxMaterials::Apply(import);
    lit = WorldLitMaterials::Apply(import);
  }
  co_await run.Turn();
  const auto scope = GamePerformance::Measure("World.MaterialFixTargets");
  // Targets are chosen on the import, and the changes are made later on the instance.
  fixes = WorldMaterialFixes::Targets(import);
}

Task<> WorldPasses::AfterInstance(Ref<SceneObject> parent) {
  // An empty plan skips its step together with its turn.
  if (lit) {
    co_await run.Turn();
    WorldLitMaterials::Assign(run.Instance(), *lit);
  }
  const std::vector<int> nodes = co_await nonCollidingNodes;
  co_await run.Turn();
  {
    const auto scope = GamePerformance::Measure("World.GroundExclusion");
    WorldGroundExclusion::Apply(run.Import(), run.Instance(), nodes);
  }
  if (fixes) {
    co_await run.Turn();
    const auto scope = GamePerformance::Measure("World.MaterialFixApply");
    WorldMaterialFixes::Apply(run.Instance(), *fixes);
  }
  {
    const auto scope = GamePerformance::Measure("World.DepthPriority");
    // Follows the lit materials and the fixes, so it works on the materials that they have put in
    // place.
    WorldDepthPriority::Apply(run.Instance(), lit ? lit->owner : nullptr);
  }
  co_await MergeDraws(parent);
}

// When the merge is deferred, the function returns at once, and detail culling is not applied here
// either.
Task<> WorldPasses::MergeDraws(Ref<SceneObject> parent) {
  // While chunks are missing in view, loading them has priority.
  if (PerfFlags::mergeLater && LoadingSituation::Now().viewHoles)
    co_return WorldChunkDrawMerge::Defer(parent, /*pack=*/false);
  {
    // Unlike the measurements above, this one is meant to span the await, so it includes the time
    // spent waiting for the merge.
    const auto stall = StallStageLog::Begin("astc.profile.DrawMerge", "await_wall", path);
    co_await WorldChunkDrawMerge::Apply(parent, run.Agent(), run.Token());
  }
  co_await run.Turn();
  const auto scope = GamePerformance::Measure("World.DetailCullingApply");
  WorldDetailCulling::Apply(*parent);
}

}  // namespace orvessa
