#include "host/streaming/stream_pump.h"

#include "engine/render/camera.h"
#include "engine/scene/scene.h"
#include "host/host_world.h"
#include "import/astc/astc_mip_policy.h"
#include "import/pacing/texture_upload_scheduler.h"
#include "import/pacing/world_import_budget.h"
#include "measure/game_performance.h"
#include "measure/perf_flags.h"
#include "measure/stall_stage_log.h"
#include "world/drawing/world_chunk_draw_merge.h"
#include "world/materials/world_material_cache.h"

namespace orvessa {
namespace {

constexpr double LongestGap = 1;  // seconds between two pieces of work that belong together
constexpr double ViewerMargin = 4, ViewerHysteresis = 8;
constexpr const char* StallKind = "sync_elapsed";

}  // namespace

void StreamPump::Update() {
  const auto scope = GamePerformance::Measure("World.Update");
  world.stream.host.backlog.pendingTextureUploads = TextureUploadScheduler::Pending();
  world.stream.host.backlog.reducedChunks = ASTCMipPolicy::ReducedChunks();
  world.status.SampleWorldPerformance();
  const auto stall = StallStageLog::Begin("gallery.Update", StallKind);
  world.status.ObserveWorldStreamFrame();
  const bool merges = WorldChunkDrawMerge::PumpDeferred(LoadingSituation::Now().viewHoles);
  WorldMaterialCache::DropOrphans();
  world.failures.RecoverFailedNetworkStream();
  if (IsDue()) Choose();
  if (merges || IsBusy()) busyAt = world.stream.Now();
}

bool StreamPump::IsBusy() const {
  return world.stream.Opening() || world.stream.host.pendingOperations > 0 ||
         !world.stream.packNeighboursLoading.empty() || world.stream.host.backlog.pendingTextureUploads > 0 ||
         world.stream.teardown->Pending() > 0;
}

bool StreamPump::IsAtRest() const { return !IsBusy() && world.stream.Now() - busyAt > LongestGap; }

bool StreamPump::IsDue() const {
  const SharedRegion& main = world.stream.main;
  return main && main->streamer && !world.stream.Opening() && !world.failures.HasFailed() &&
         !world.stream.host.streamingPaused && world.work.IsChoiceDue();
}

void StreamPump::Choose() {
  world.work.ChooseAfter(ChoiceSeconds);
  const Camera* camera = world.stream.engine.scene.mainCamera.Get();
  if (!camera) return;
  const RegionFrustum view = ToRegionFrustum(camera->Frustum());
  world.interest.ObserveView(camera->Owner().Forward(), view);
  if (world.stream.host.networkWorld) return ChooseForNetworkWorld(view);
  const LoadedRegion& shown = *world.stream.main;
  HandOver(shown.catalog->Select(view, ViewerMargin, shown.streamer->Resident(), ViewerHysteresis));
}

void StreamPump::ChooseForNetworkWorld(const RegionFrustum& view) {
  const StreamState& stream = world.stream;
  StreamInterest& interest = world.interest;
  if (!stream.position) return;
  ASTCMipPolicy::Pump(*stream.position, float(interest.NetworkNearRadius()), interest.UnderMemoryPressure());
  if (!world.work.IsFree()) return;
  if (!world.index.SameNetworkTile(*stream.position)) return;

  const LoadedRegion& main = *world.stream.main;
  if (main.pack) {
    interest.ObserveMissing(0, 0, 0);  // whatever the region that he came from was lacking
    world.requests.TryPrefetchAdjacentView(view);
    return;
  }
  auto finding = StallStageLog::Begin("stream.RequiredGround", StallKind);
  ChunkIds required = world.floor.RequiredNetworkChunks();
  finding.Dispose();
  if (main.window) return TakeTurns(required, view);

  // Packaged content has no plans: it is counted, not weighed.
  const int limit = interest.NetworkViewLimits().chunks;
  for (const std::string& id : interest.MainNetworkViewCandidates(required, view).nearby)
    if (std::ssize(required) < limit && std::ranges::count(required, id) == 0) required.push_back(id);
  HandOver(std::move(required));
}

// While the view has holes, the main region and the neighbours take turns; afterwards the neighbours come first. When
// neither needs anything, files are fetched ahead.
void StreamPump::TakeTurns(const ChunkIds& required, const RegionFrustum& view) {
  const RegionChunkStreamer& streamer = *world.stream.main->streamer;
  if (world.failures.ViewRests() && streamer.HoldsAll(required)) return;
  auto selecting = StallStageLog::Begin("stream.SelectNear", StallKind);
  const StreamInterest::Candidates candidates = world.interest.MainNetworkViewCandidates(required, view);
  selecting.Dispose();
  const WindowInterest wanted{IdDigest(required), IdDigest(candidates.circle), IdDigest(streamer.Resident()),
                              world.interest.NetworkViewLimits()};
  const bool changed = !world.work.IsPlanned(wanted);
  const bool primaryFirst =
      changed && world.stream.host.backlog.missingViewChunks > 0 && (!primaryHadTurn || PerfFlags::primaryFirst);
  if (!primaryFirst) {
    const auto scope = GamePerformance::Measure("World.PrefetchSyncStart");
    const auto stall = StallStageLog::Begin("stream.PrefetchStart", StallKind);
    if (world.requests.TryPrefetchAdjacentView(view)) {
      primaryHadTurn = false;
      return;
    }
  }
  if (!changed) return world.circle.ScheduleCircularPreparation();
  const auto scope = GamePerformance::Measure("World.WindowSyncStart");
  const auto stall = StallStageLog::Begin("stream.WindowStart", StallKind);
  primaryHadTurn = true;
  world.primary.StreamNetworkWindow(required, candidates.nearby, wanted).Detach();
}

void StreamPump::HandOver(ChunkIds selection) {
  const LoadedRegion& main = *world.stream.main;
  const bool unchanged = selection.empty() ? main.desired.empty() && main.ResidentCount() == 0
                                           : IdDigest(selection) == IdDigest(main.desired);
  if (!unchanged) world.primary.StreamRegion(std::move(selection)).Detach();
}

void StreamPump::SetStreamingPaused(bool paused) {
  world.stream.host.streamingPaused = paused;
  world.work.CancelCircularPreparation();
  world.work.CancelAdjacentNetworkRequest();
  LoadedRegion* main = world.stream.main.get();
  if (!world.stream.Opening()) {
    world.work.CancelNetworkWindowWork("SetStreamingPaused");
    if (paused && main && main->streamer) main->streamer->CancelPending();
  }
  if (main && !paused) main->desired.clear();
  if (paused) LoadingSituation::Now().viewHoles = false;
  world.work.ChooseAtOnce();
}

void StreamPump::OnWorldMemoryPressure() {
  world.work.CancelCircularPreparation();
  GamePerformance::Increment("world.low_memory_events");
  world.work.ChooseAtOnce();
  world.interest.ObserveMemoryPressure();
  if (world.work.PassPending()) world.work.CancelNetworkWindowWork("OnWorldMemoryPressure");
  // While a world opens, its first chunks and the neighbours that share their pass are left in peace.
  if (!world.stream.Opening() && world.stream.Streams()) world.stream.main->streamer->CancelPending();
  if (!world.stream.host.regionLoading) world.neighbours.DropOptionalAdjacentWindows();
  LogInfo("[OVWorld] lowMemory: reduced byte/chunk budget for 30 s; circular interest and movement floor retained");
}

}  // namespace orvessa
