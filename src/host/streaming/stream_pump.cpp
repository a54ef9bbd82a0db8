/*
 * Decides in the frame loop and before movement steps which load is started next. Update refreshes
 * the backlog counts, lets failures recover and, when a choice is due, turns the camera's view
 * into a selection for the main region or a prefetch for a neighbour. Movement steps go past that
 * timer: they can start a pass, cancel work that does not bring the needed floor, or make a choice
 * due at once. Both paths compare a digest of what is wanted with what is already planned, so an
 * unchanged wish starts no second pass.
 */
#include "host/streaming/stream_pump.h"

#include <algorithm>

#include "engine/render/camera.h"
#include "engine/scene/scene.h"
#include "host/streamed_world.h"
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

constexpr double LongestGap = 1;  // longest pause, in seconds, within continuous work
constexpr double ViewerMargin = 4, ViewerHysteresis = 8;
constexpr const char* StallKind = "sync_elapsed";

void RequireBounded(CoverageStep step, const char* refusal) {
  // Written as a negation so that a step with NaN in it is refused as well as one that is too
  // long.
  if (!(glm::distance(step.from, step.to) <= StreamedWorld::MaximumCoverageStep)) throw ArgumentError(refusal);
}

}  // namespace

// ---- In every frame

void StreamPump::Update() {
  const auto scope = GamePerformance::Measure("World.Update");
  stream.host.backlog.pendingTextureUploads = TextureUploadScheduler::Pending();
  stream.host.backlog.reducedChunks = ASTCMipPolicy::ReducedChunks();
  const auto stall = StallStageLog::Begin("gallery.Update", StallKind);
  const bool merges = WorldChunkDrawMerge::PumpDeferred(LoadingSituation::Now().viewHoles);
  WorldMaterialCache::DropOrphans();
  // Comes before IsDue, which refuses any choice while a failure stands.
  failures.RecoverFailedNetworkStream();
  if (IsDue()) Choose();
  // Asked after Choose, so that operations are counted as they stand at the end of this frame's
  // choice. The upload count it reads was refreshed above.
  if (merges || IsBusy()) busyAt = stream.Now();
}

bool StreamPump::IsBusy() const {
  return stream.Opening() || stream.host.pendingOperations > 0 || !stream.packNeighboursLoading.empty() ||
         stream.host.backlog.pendingTextureUploads > 0 || stream.teardown->Pending() > 0;
}

// The time since `busyAt` bridges short pauses between two loads: last busy at 10.0 s, the pump is
// not yet at rest at 10.8 s, but is at 11.2 s.
bool StreamPump::IsAtRest() const { return !IsBusy() && stream.Now() - busyAt > LongestGap; }

bool StreamPump::IsDue() const {
  const SharedRegion& main = stream.main;
  return main && main->streamer && !stream.Opening() && !failures.HasFailed() && !stream.host.streamingPaused &&
         work.IsChoiceDue();
}

void StreamPump::Choose() {
  // Set before the early returns below, so that a frame without a camera or position also waits
  // for the next interval instead of trying again in every frame.
  work.ChooseAfter(ChoiceSeconds);
  const Camera* camera = stream.engine.scene.mainCamera.Get();
  if (!camera) return;
  const RegionFrustum view = ToRegionFrustum(camera->Frustum());
  with.interest.ObserveView(camera->Owner().Forward(), view);
  if (stream.host.networkWorld) return ChooseForNetworkWorld(view);
  const LoadedRegion& shown = *stream.main;
  // The resident chunks and the hysteresis go into the selection, so it depends on what is already
  // loaded and not on the view alone.
  HandOver(shown.catalog->Select(view, ViewerMargin, shown.streamer->Resident(), ViewerHysteresis));
}

void StreamPump::ChooseForNetworkWorld(const RegionFrustum& view) {
  StreamInterest& interest = with.interest;
  if (!stream.position) return;
  // Stands before the test for free work, so that mip levels are still adjusted at each choice
  // while a pass is running.
  ASTCMipPolicy::Pump(*stream.position, float(interest.NetworkNearRadius()), interest.UnderMemoryPressure());
  if (!work.IsFree()) return;
  // Outside the main tile the choice ends here; passes for the main region are then started by
  // StepIntoMainRegion.
  if (!with.index.SameNetworkTile(*stream.position)) return;

  const LoadedRegion& main = *stream.main;
  if (main.pack) {
    interest.ObserveMissing(0, 0, 0);  // clears the count of the previous region
    with.requests.TryPrefetchAdjacentView(view);
    return;
  }
  auto finding = StallStageLog::Begin("stream.RequiredGround", StallKind);
  ChunkIds required = with.floor.RequiredNetworkChunks();
  // Ends the measured stage here, so that the turns and the hand-over below are not counted as the
  // search for ground.
  finding.Dispose();
  if (main.planner) return TakeTurns(required, view);

  // Packaged content has no plans, so its chunks are limited by number, not by size.
  const int limit = interest.NetworkViewLimits().chunks;
  // The floor comes first and is never cut; nearby chunks only fill what is left. With a limit of
  // 6, a floor of 4 gets at most two more, and a floor of 8 stays at 8. Ids already in the floor
  // are skipped.
  for (const std::string& id : interest.MainNetworkViewCandidates(required, view).nearby)
    if (std::ssize(required) < limit && std::ranges::count(required, id) == 0) required.push_back(id);
  HandOver(std::move(required));
}

// While chunks are missing in view, the main region and the neighbours take turns; afterwards the neighbours come
// first. When neither needs anything, files are downloaded in advance.
void StreamPump::TakeTurns(const ChunkIds& required, const RegionFrustum& view) {
  const RegionChunkStreamer& streamer = *stream.main->streamer;
  const bool hasFloor = streamer.HoldsAll(required);
  // After a chunk of the view has failed, nothing more is chosen here for a time, unless floor is
  // missing.
  if (hasFloor && failures.ViewRests()) return;
  auto selecting = StallStageLog::Begin("stream.SelectNear", StallKind);
  const StreamInterest::Candidates candidates = with.interest.MainNetworkViewCandidates(required, view);
  selecting.Dispose();
  // The resident chunks and the limits are part of the interest, so a chunk that arrives or is
  // released, or a smaller budget, calls for a new plan even when the player stands still.
  const PlanInterest wanted{IdDigest(required), IdDigest(candidates.circle), IdDigest(streamer.Resident()),
                            with.interest.NetworkViewLimits()};
  const bool changed = !work.IsPlanned(wanted);
  // With five chunks missing in view and no turn taken yet, the main region goes first. If its
  // plan has changed again at the next choice, the neighbours are asked first; a prefetch that
  // starts clears the flag, and the main region leads again. If they need nothing, control falls
  // through to the main region. Without its floor the main region goes first regardless.
  const bool primaryFirst =
      changed && stream.host.backlog.missingViewChunks > 0 && (!primaryHadTurn || PerfFlags::primaryFirst);
  if (hasFloor && !primaryFirst) {
    const auto scope = GamePerformance::Measure("World.PrefetchSyncStart");
    const auto stall = StallStageLog::Begin("stream.PrefetchStart", StallKind);
    if (with.requests.TryPrefetchAdjacentView(view)) {
      primaryHadTurn = false;
      return;
    }
  }
  if (!changed) return with.circle.ScheduleCircularPreparation();
  const auto scope = GamePerformance::Measure("World.WindowSyncStart");
  const auto stall = StallStageLog::Begin("stream.WindowStart", StallKind);
  primaryHadTurn = true;
  with.primary.RunPass(required, candidates.nearby, wanted).Detach();
}

void StreamPump::HandOver(ChunkIds selection) {
  const LoadedRegion& main = *stream.main;
  // An empty selection counts as unchanged only when nothing is resident either. While chunks
  // remain, it is still handed over, so that the region can drop them.
  const bool unchanged = selection.empty() ? main.desired.empty() && main.ResidentCount() == 0
                                           : IdDigest(selection) == IdDigest(main.desired);
  if (!unchanged) with.primary.StreamRegion(std::move(selection)).Detach();
}

// ---- Before each step

void StreamPump::RequestNetworkStreamCoverage(CoverageStep step) {
  RequireBounded(step, "Coverage requires one finite, bounded actual movement step");
  if (!stream.Streams() || stream.host.regionLoading) return;
  const bool fromMain = with.index.SameNetworkTile(step.from);
  if (!fromMain && !with.index.Serving(step.from)) return;
  // Recorded before the branches, so that the floor helpers and later passes find the newest step
  // whichever way it leads.
  stream.coverage = step;

  if (!with.index.SameNetworkTile(step.to)) return with.requests.RequestNeighbour(step);
  if (fromMain) with.requests.RequestAdjacentFloorAhead(step);
  const LoadedRegion& main = *stream.main;
  if (main.pack) return;
  // Taken only when nothing runs for a neighbour and no failure stands; otherwise the step goes on
  // to YieldToFloor.
  if (!fromMain && main.planner && !work.Neighbour() && !failures.HasFailed()) return StepIntoMainRegion(step);
  YieldToFloor(step.to);
}

// The pump rests while the player is outside the main region, so the pass is started here.
void StreamPump::StepIntoMainRegion(CoverageStep step) {
  ChunkIds required = with.floor.RequiredOwnedNetworkChunks(*stream.main, step);
  const PlanInterest interest{IdDigest(required)};
  if (!work.IsPlanned(interest)) with.primary.RunPass(required, {}, interest).Detach();
}

// Cancels work that does not load the floor that is needed now.
void StreamPump::YieldToFloor(Vec3 to) {
  const LoadedRegion& main = *stream.main;
  // Both lists must be sorted alike for `includes`. A pass whose chunks contain the whole floor
  // may go on, even if it brings more.
  if (work.PassPending() && !std::ranges::includes(*work.Main()->required, with.floor.RequiredNetworkChunks()))
    work.CancelMainRequest("RequestNetworkStreamCoverage");
  // Work for a neighbour that the player is walking into is spared, since it brings ground that he
  // will need too.
  if (work.Neighbour() && !work.WalksIntoNeighbour() && !main.streamer->HoldsAll(with.floor.RequiredNetworkChunks()))
    work.CancelAdjacentNetworkRequest();
  // Looks around the end of the step, not the present position, so that a gap ahead is noticed
  // without waiting out the interval.
  if (!main.streamer->HoldsAll(main.catalog->Around(to, StreamFloor::StandingMargin))) work.ChooseAtOnce();
}

void StreamPump::RetryNetworkStreamCoverage(CoverageStep step) {
  RequireBounded(step, "Coverage retry requires one finite, bounded actual movement step");
  if (!stream.Streams() || stream.host.regionLoading || stream.host.streamingPaused) return;
  if (!with.index.SameNetworkTile(step.from) && !with.index.Serving(step.from)) return;
  // Both calls precede the request, because its way back into the main region is closed while
  // neighbour work or a failure remains.
  work.CancelAdjacentNetworkRequest();
  failures.StartAgain("RetryNetworkStreamCoverage");
  RequestNetworkStreamCoverage(step);
}

// ---- Pause and memory pressure

void StreamPump::SetStreamingPaused(bool paused) {
  stream.host.streamingPaused = paused;
  work.CancelCircularPreparation();
  work.CancelAdjacentNetworkRequest();
  LoadedRegion* main = stream.main.get();
  // The first chunks of a world that is still opening are not cancelled, by a pause or by a
  // resume.
  if (!stream.Opening()) {
    work.CancelMainRequest("SetStreamingPaused");
    if (paused && main && main->streamer) main->streamer->CancelPending();
  }
  // Emptied on resume so that HandOver sees the next selection as changed, even if it equals the
  // one from before the pause.
  if (main && !paused) main->desired.clear();
  if (paused) LoadingSituation::Now().viewHoles = false;
  work.ChooseAtOnce();
}

void StreamPump::OnWorldMemoryPressure() {
  work.CancelCircularPreparation();
  GamePerformance::Increment("world.low_memory_events");
  work.ChooseAtOnce();
  // The next choice comes in a later Update, after this call, so it already works with the reduced
  // limits.
  with.interest.ObserveMemoryPressure();
  if (work.PassPending()) work.CancelMainRequest("OnWorldMemoryPressure");
  // While a world is opening, its first chunks and the neighbours loaded in the same pass are not cancelled.
  if (!stream.Opening() && stream.Streams()) stream.main->streamer->CancelPending();
  if (!stream.host.regionLoading) with.neighbours.DropOptional();
  LogInfo("[OVWorld] lowMemory: reduced byte/chunk budget for 30 s; circular interest and movement floor retained");
}

}  // namespace orvessa
