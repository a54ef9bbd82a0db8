/*
 * Turns one parsed region pack into a drawn and walkable scene, in a single coroutine that spreads
 * its main-thread work over frames. Workers fill the render meshes and the ground while the main
 * thread uploads textures; then come the mesh uploads, the materials, the looks and finally the
 * cells. Finished meshes and cell anchors go into the RegionPackWorld, while `ground` and `looks`
 * stay here for the cells to read. Meshes, looks and ground parts are found by their position in
 * the pack's tables, so the steps must keep that order and must end before the first cell is
 * built.
 */
#include "world/packs/pack_builder.h"

#include "engine/render/detail_group.h"
#include "engine/render/still_group.h"
#include "engine/scene/scene_object.h"
#include "measure/game_performance.h"
#include "measure/lap_timer.h"
#include "measure/perf_flags.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/wait.h"
#include "world/drawing/world_chunk_draw_merge.h"
#include "world/drawing/world_depth_priority.h"
#include "world/drawing/world_detail_culling.h"
#include "world/obstruction/camera_obstruction_chunk.h"
#include "world/packs/pack_geometry.h"
#include "world/packs/pack_loading_frame.h"

namespace orvessa {
namespace {

using Pack = RegionPackData;

// Returns fill(pack, entry) for each entry of one of the pack's tables. Each worker takes its share in one go.
template <class Entry, class Made>
Task<std::vector<Made>> FillOnWorkers(std::shared_ptr<const Pack> pack, std::vector<Entry> Pack::* table,
                                      Made (*fill)(const Pack&, const Entry&), CancelToken token) {
  // The shares interleave: with 4 workers and 10 entries, the first share takes entries 0, 4 and
  // 8, the second 1, 5 and 9. No two shares write the same element and the vector is not resized,
  // so no lock is needed.
  const std::size_t workers = RegionPackWorld::Workers();
  // Shared, because the lambdas copy this pointer and the pack's; a share that is still running
  // keeps both alive even if the coroutine is gone.
  const auto made = std::make_shared<std::vector<Made>>(((*pack).*table).size());
  std::vector<Task<>> shares;
  for (std::size_t first = 0; first < workers; ++first) {
    shares.push_back(RunOnWorker([=] {
      for (std::size_t i = first; i < made->size(); i += workers) {
        token.ThrowIfCancelled();
        (*made)[i] = fill(*pack, ((*pack).*table)[i]);
      }
    }));
  }
  co_await WhenAll(std::move(shares));
  co_return std::move(*made);
}

}  // namespace

// The members are initialized in the order of their declaration, so `materials` comes last and can
// use `pack` and `token`. It takes `this->token` because the parameter of the same name has been
// moved from by then.
PackBuilder::PackBuilder(RegionPackWorld& world, ReadRegionPack read, CancelToken token,
                         RegionPackWorld::Progress progress)
    : world(world),
      pack(std::make_shared<const Pack>(std::move(read.pack))),
      verifiedBefore(read.verifiedBefore),
      token(std::move(token)),
      progress(std::move(progress)),
      materials(std::in_place, pack, world.resources, this->token) {}

// The tasks stop first, since they use the members. The materials go next because they hold their
// own pointer to the pack, which would otherwise outlast the one handed to the worker and could
// free the memory on this thread.
PackBuilder::~PackBuilder() {
  StopTasks();
  materials.reset();
  PostToWorker([large = std::move(pack)] {});  // giving so much memory back takes milliseconds
}

void PackBuilder::Report(const std::string& status) const {
  if (progress) progress(status);
}

Task<> PackBuilder::Build(std::string regionPath, std::int64_t began) {
  std::int64_t lapBegan = began;
  // Returns the milliseconds since the previous lap and starts the next one. The first lap counts
  // from `began`, so it covers the reading done before this call.
  const auto lap = [&] { return int(MillisecondsSince(std::exchange(lapBegan, Nanoseconds()))); };
  const int readMs = lap();

  Report(L::T("Подготовка геометрии…"));
  // Both jobs are started before the textures so that the workers are busy while the main thread
  // uploads.
  Task<std::vector<PreparedMesh>> filling = FillOnWorkers(pack, &Pack::meshes, FillRender, token);
  Task<std::vector<GroundPart>> baking = FillOnWorkers(pack, &Pack::ground, FillGround, token);
  filling.Ignore();  // for when another step fails first
  baking.Ignore();
  co_await materials->BuildTextureArrays();
  const int texturesMs = lap();
  std::vector<PreparedMesh> prepared = co_await std::move(filling);
  // Measures just the wait that was left after the textures: if those took 300 ms and the filling
  // 200 ms, this is about 0. The same holds for `bakeMs`.
  const int fillMs = lap();
  co_await UploadMeshes(std::move(prepared));
  const int applyMs = lap();

  Report(L::T("Подготовка поверхности…"));
  ground = co_await std::move(baking);
  const int bakeMs = lap();

  Report(L::T("Загрузка материалов…"));
  co_await materials->BuildMaterials();
  // Needs the finished materials, and the impostor shader that BuildMaterials looks up.
  co_await ChooseLooks();
  const int materialsMs = lap();

  Report(L::T("Размещение объектов…"));
  for (const Pack::CellEntry& cell : pack->cells) co_await BuildCell(&cell);
  const int cellsMs = lap();

  co_await PackLoadingFrame::Turn(token);
  {
    const auto scope = GamePerformance::Measure("World.DepthPriority");
    WorldDepthPriority::Apply(world.Owner());
  }
  for (const auto& [id, anchor] : world.cells) {
    if (PerfFlags::packMerge) WorldChunkDrawMerge::Defer(anchor, true);
  }
  {
    const auto scope = GamePerformance::Measure("World.DetailCullingApply");
    WorldDetailCulling::Apply(world.Owner());
  }
  GamePerformance::Increment("world.pack_regions_loaded");
  LogInfo("OVRegionPack loaded region=", regionPath, " cells=", pack->cells.size(), " meshes=", pack->meshes.size(),
          " objects=", pack->objects.size(), " ground=", pack->ground.size(),
          " verifiedBefore=", verifiedBefore ? "True" : "False", " arrays=", pack->arrays.size(),
          " materials=", pack->materials.size(), " workers=", RegionPackWorld::Workers(), " read+parse=", readMs,
          " fill=", fillMs, " apply=", applyMs, " bake=", bakeMs, " textures=", texturesMs, " materials=", materialsMs,
          " cells=", cellsMs, " total=", MillisecondsSince(began), "ms");
}

// The meshes keep their data on the CPU, because the merge and the camera read it.
Task<> PackBuilder::UploadMeshes(std::vector<PreparedMesh> prepared) {
  // A mesh of 1.2 MiB takes two steps of 512 KiB with a possible change of frame after each, and
  // Finish handles the remaining 0.2 MiB. A mesh of up to 512 KiB goes straight to Finish.
  constexpr std::size_t StepBytes = 512 << 10;
  for (PreparedMesh& mesh : prepared) {
    co_await PackLoadingFrame::Turn(token);
    MeshUpload upload(std::move(mesh));
    while (upload.BytesLeft() > StepBytes) {
      upload.Continue(StepBytes);
      co_await PackLoadingFrame::Turn(token);
    }
    // Show uses the pack's mesh numbers as indexes into this list, so meshes must be added in the
    // pack's order, to a list that starts empty.
    world.meshes.push_back(upload.Finish(true));
  }
}

// Makes one look per mesh, in the pack's order, and then links the impostors by name. The keys of
// `byName` point into the pack's strings, which outlive the waits here. If two meshes share a
// name, the later one is found.
Task<> PackBuilder::ChooseLooks() {
  std::map<std::string_view, std::size_t> byName;
  for (const Pack::MeshEntry& mesh : pack->meshes) {
    co_await PackLoadingFrame::Turn(token);
    byName[mesh.name] = looks.size();
    looks.push_back({materials->For(mesh)});
  }
  // Without the impostor shader no look gets an impostor, so Place shows the whole mesh at every
  // distance.
  if (!materials->DrawsImpostors()) co_return;
  for (const auto& [name, index] : byName) {
    if (!name.ends_with(PackMaterials::ImpostorSuffix)) continue;
    // For "oak#impostor" this cuts off the 9 characters of the suffix and looks up "oak". An
    // impostor without such a partner is left unlinked.
    const auto whole = byName.find(name.substr(0, name.size() - PackMaterials::ImpostorSuffix.size()));
    if (whole != byName.end()) looks[whole->second].impostor = index;
  }
}

Task<> PackBuilder::BuildCell(const Pack::CellEntry* cell) {
  co_await PackLoadingFrame::Turn(token);
  // The anchor is entered in `world.cells` before it is filled, so a cell that a cancellation
  // leaves half built can still be found there.
  const Ref<SceneObject> anchor = world.cells[cell->id] = SceneObject::Create(cell->id, &world.Owner());
  anchor->SetLocalPosition(cell->anchor);
  anchor->Add<StillGroup>();
  for (const Pack::ObjectEntry& object : std::span(pack->objects).subspan(cell->firstObject, cell->objectCount)) {
    // Asking HasTime first avoids starting a coroutine for an object while the frame has time
    // left.
    if (!PackLoadingFrame::HasTime()) co_await PackLoadingFrame::Turn(token);
    WorldSurfaceChunk::Current(anchor, token);
    Place(object, *anchor);
  }
  // FillOnWorkers stored each part at its entry's index, so the cell's range in the pack's table
  // also fits `ground`.
  WorldSurfaceChunk::BuildPrepared(*anchor, std::span(ground).subspan(cell->firstGround, cell->groundCount));
  co_await CameraObstructionChunk::BuildAsync(anchor, token);
}

void PackBuilder::Place(const Pack::ObjectEntry& entry, SceneObject& anchor) const {
  const bool isLevel = entry.name == "environment";
  SceneObject& object =
      SceneObject::Create(isLevel ? Concat(WorldDepthPriority::LevelPrefix, anchor.name) : entry.name, &anchor);
  object.SetLocal(entry.pose);
  MeshRenderer& whole = Show(object, entry.mesh);
  // With an impostor the object has two levels: in a picture 1000 pixels high, the whole mesh is
  // drawn down to a height of 180 pixels, the impostor from there to 4 pixels, and nothing below
  // that.
  if (const std::optional<std::size_t> impostor = looks[entry.mesh].impostor) {
    // A child without a pose of its own, so it stands exactly where the whole mesh does.
    MeshRenderer& distant = Show(SceneObject::Create("impostor", &object), *impostor);
    distant.castsShadows = false;
    auto& detail = object.Add<DetailGroup>();
    detail.levels = {{ImpostorScreenHeight, {whole}}, {ImpostorCullHeight, {distant}}};
    if (PerfFlags::treeCrossFade) detail.fadeSeconds = TreeFadeSeconds;
  } else if (entry.name == "litter") {
    // Litter has a single level and disappears below 12% of the picture's height.
    object.Add<DetailGroup>().levels = {{LitterScreenHeight, {whole}}};
  }
}

MeshRenderer& PackBuilder::Show(SceneObject& object, std::size_t mesh) const {
  auto& renderer = object.Add<MeshRenderer>();
  renderer.mesh = world.meshes[mesh];
  renderer.materials = looks[mesh].materials;
  return renderer;
}

}  // namespace orvessa
