/*
 * Downloads chunk files for a wide circle around the player, one run at a time.
 * ScheduleCircularPreparation checks that no other work prepares files and that the place is new,
 * then starts PrepareCircularFiles, which selects candidates for each region and passes them to
 * PrepareLanes. ObserveCircularPreparation cancels the run when the player strays or turns. A
 * cancelled or failed run does not count as completed, so the same place can be tried again after
 * the rest.
 */
#include "host/loading/circle_preparation.h"

#include "content/update/game_download_plan.h"
#include "measure/game_performance.h"
#include "world/streaming/region_planner.h"

namespace orvessa {
namespace {

constexpr double RestSeconds = 2;
// For directions of length one, 0.5 is a turn of 60 degrees; a wider one ends the run.
constexpr float Turned = 0.5f;  // a cosine
constexpr std::size_t MostRemembered = 4096;

bool Walks(Vec2 direction) { return direction != Vec2(0); }

}  // namespace

void CirclePreparation::ScheduleCircularPreparation() {
  if (running || !stream.Streams() || !stream.main->planner || !stream.position) return;
  if (work.PreparesFiles() || stream.host.streamingPaused) return;
  if (stream.Now() < retryAt || interest.UnderMemoryPressure()) return;
  // The remembered chunks count only for the session that fetched them.
  if (session.lock() != stream.Session()) Forget();
  session = stream.Session();

  const Vec3 center = *stream.position;
  const Vec2 direction = interest.NetworkStreamingDirection();
  // The cell is 32 metres wide: x = 70 gives 2 and x = -1 gives -1. A new cell, sector or list of
  // regions makes a new key.
  Key key{{}, glm::floor(center / Drift), MobileWorldPolicy::NoSector};
  if (Walks(direction)) key.sector = MobileWorldPolicy::Sector(direction.x, direction.y);
  for (const SharedRegion& region : stream.AllRegions()) key.jobs.push_back(region->job);
  if (key != completed) PrepareCircularFiles({{}, center, direction}, std::move(key)).Detach();
}

void CirclePreparation::ObserveCircularPreparation(Vec3 position) {
  if (!running) return;
  const Vec2 direction = interest.NetworkStreamingDirection();
  // A player who stands still has no direction, so stopping is not a turn.
  const bool turned = Walks(direction) && Walks(running->direction) && glm::dot(direction, running->direction) < Turned;
  if (turned || glm::distance(position, running->center) > Drift) work.CancelCircularPreparation();
}

void CirclePreparation::Forget() {
  work.CancelCircularPreparation();
  prepared.clear();
  completed.reset();
}

Task<> CirclePreparation::PrepareCircularFiles(Running run, Key key) {
  const HostOperation operation(stream.host);
  // Set before the first wait, so that another call to schedule sees this run and returns.
  running = run;
  work.BeginCircularPreparation(run.source);
  // Also runs when an exception leaves the function, so failed runs are followed by the rest of
  // two seconds too.
  const AtExit ended([this] {
    running.reset();
    retryAt = stream.Now() + RestSeconds;
  });
  try {
    const CircularInterest wide{.center = run.center,
                                .radius = MobileWorldPolicy::Prepare,
                                .nearRadius = MobileWorldPolicy::Near,
                                .direction = run.direction,
                                .ahead = MobileWorldPolicy::Ahead,
                                .view = interest.NetworkViewPlanes(run.center),
                                .viewSector = interest.ViewSector()};
    std::vector<Lane> lanes;
    // Regions with a pack do not need the files of their chunks.
    for (const SharedRegion& region : stream.AllRegions())
      if (!region->pack)
        lanes.push_back({region->planner->PreparationPlanner(), region->catalog->SelectCircular(wide)});
    co_await PrepareLanes(std::move(lanes), run.source.Token());
    // Also reached when the byte or candidate limit stopped the lanes. What remains of this circle
    // then waits for another key or a Forget.
    completed = std::move(key);
  } catch (const std::exception& error) {
    if (!run.source.IsCancelled()) failures.ReportNetworkOptionalFailure(error);
  }
}

// The regions take turns, a batch each.
Task<> CirclePreparation::PrepareLanes(std::vector<Lane> lanes, CancelToken token) {
  std::int64_t remaining = MobileWorldPolicy::PreparationBytes;
  int examined = 0, fetched = 0;
  for (std::size_t turn = 0; !lanes.empty() && remaining > 0 && examined < MaximumPreparationCandidates; ++turn) {
    Lane& lane = lanes[turn % lanes.size()];
    // The last batch shrinks to the limit: after 252 examined candidates at most 4 are taken.
    const ChunkIds batch = NextBatch(lane, std::min(BatchSize, MaximumPreparationCandidates - examined));
    if (batch.empty()) {
      lanes.erase(lanes.begin() + turn % lanes.size());
      continue;
    }
    examined += int(batch.size());
    const RegionPlan plan = co_await lane.planner->Plan({}, batch, {BatchSize, remaining}, token);
    co_await lane.planner->Files(plan)->Ensure(token);
    token.ThrowIfCancelled();
    remaining -= plan.perChunkFileBytes;
    fetched += plan.Count();
    // Clears the whole set instead of single entries: 4090 remembered and 8 new ones would exceed
    // 4096. Forgotten chunks may be planned again later.
    if (prepared.size() + plan.chunks.size() > MostRemembered) prepared.clear();
    // Candidates that the plan left out are not remembered, so a later run can offer them again.
    for (const PlannedChunk& chunk : plan.chunks) prepared.insert(NetworkChunkKey(lane.planner->JobID(), chunk.id));
  }
  GamePerformance::Counter("world.circular_prepared_chunks", fetched);
  GamePerformance::Counter("world.circular_prepared_candidates", examined);
  GamePerformance::Counter("world.circular_prepared_file_bytes", MobileWorldPolicy::PreparationBytes - remaining);
}

ChunkIds CirclePreparation::NextBatch(Lane& lane, int atMost) const {
  ChunkIds batch;
  // Prepared ids are passed over without filling the batch. An empty batch therefore means that
  // the lane is used up, and the caller removes it.
  for (; lane.next < lane.candidates.size() && std::ssize(batch) < atMost; ++lane.next) {
    const std::string& id = lane.candidates[lane.next];
    if (!prepared.contains(NetworkChunkKey(lane.planner->JobID(), id))) batch.push_back(id);
  }
  return batch;
}

}  // namespace orvessa
