/*
 * Downloads files of chunks around the player in advance, while no entry download runs.
 * ScheduleCircularPreparation starts a run when the place, the direction sector or the open
 * regions differ from the last completed run. PrepareCircularFiles selects candidates in the
 * regions without a pack, and PrepareLanes fetches them in batches, under limits on bytes and
 * candidates. ObserveCircularPreparation cancels a run that the player has left behind. Fetched
 * chunks are remembered, so that later runs pass over them.
 */
#include "host/streaming/circle_preparation.h"

#include "content/update/game_download_plan.h"
#include "host/host_world.h"
#include "measure/game_performance.h"
#include "world/streaming/world_streaming_window.h"

namespace orvessa {
namespace {

constexpr double RestSeconds = 2;
constexpr float Turned = 0.5f;  // a cosine
constexpr std::size_t MostRemembered = 4096;

bool Walks(Vec2 direction) { return direction != Vec2(0); }

}  // namespace

void CirclePreparation::ScheduleCircularPreparation() {
  if (running || !world.stream.Streams() || !world.stream.main->window || !world.stream.position) return;
  if (world.work.PreparesFiles() || world.stream.host.streamingPaused) return;
  if (world.stream.Now() < retryAt || world.interest.UnderMemoryPressure()) return;
  // What was prepared counts only for the session it came from. An expired weak pointer gives
  // null, which differs from a live session.
  if (session.lock() != world.stream.Session()) Forget();
  session = world.stream.Session();

  const Vec3 center = *world.stream.position;
  const Vec2 direction = world.interest.NetworkStreamingDirection();
  // The position is rounded down to a cell of side Drift, so small moves mostly keep the key. A
  // coordinate of 1.5 Drift falls in cell 1, and one of -0.5 Drift in cell -1.
  Key key{{}, glm::floor(center / Drift), MobileWorldPolicy::NoSector};
  if (Walks(direction)) key.sector = MobileWorldPolicy::Sector(direction.x, direction.y);
  for (const SharedRegion& region : world.stream.AllRegions()) key.jobs.push_back(region->job);
  if (key != completed) PrepareCircularFiles({{}, center, direction}, std::move(key)).Detach();
}

void CirclePreparation::ObserveCircularPreparation(Vec3 position) {
  if (!running) return;
  const Vec2 direction = world.interest.NetworkStreamingDirection();
  // For directions of unit length, a product below 0.5 means a turn of more than 60 degrees.
  // Starting or stopping is not a turn.
  const bool turned = Walks(direction) && Walks(running->direction) && glm::dot(direction, running->direction) < Turned;
  if (turned || glm::distance(position, running->center) > Drift) world.work.CancelCircularPreparation();
}

void CirclePreparation::Forget() {
  world.work.CancelCircularPreparation();
  prepared.clear();
  completed.reset();
}

Task<> CirclePreparation::PrepareCircularFiles(Running run, Key key) {
  const HostOperation operation(world.stream.host);
  running = run;
  world.work.BeginCircularPreparation(run.source);
  // Runs after success, failure and cancellation alike, so the next run waits at least two seconds
  // after this one has ended.
  const AtExit ended([this] {
    running.reset();
    retryAt = world.stream.Now() + RestSeconds;
  });
  try {
    const CircularInterest interest{.center = run.center,
                                    .radius = MobileWorldPolicy::Prepare,
                                    .nearRadius = MobileWorldPolicy::Near,
                                    .direction = run.direction,
                                    .ahead = MobileWorldPolicy::Ahead,
                                    .view = world.interest.NetworkViewPlanes(run.center),
                                    .viewSector = world.interest.ViewSector()};
    std::vector<Lane> lanes;
    // A pack has made the files of its chunks needless.
    for (const SharedRegion& region : world.stream.AllRegions())
      if (!region->pack)
        lanes.push_back({region->window->PreparationPlanner(), region->catalog->SelectCircular(interest)});
    co_await PrepareLanes(std::move(lanes), run.source.Token());
    // Reached only without an exception. A cancelled or failed run keeps the old key, so the same
    // place can be tried again after the rest.
    completed = std::move(key);
  } catch (const std::exception& error) {
    if (!run.source.IsCancelled()) world.failures.ReportNetworkOptionalFailure(error);
  }
}

// The regions take turns, a batch each.
Task<> CirclePreparation::PrepareLanes(std::vector<Lane> lanes, CancelToken token) {
  std::int64_t remaining = MobileWorldPolicy::PreparationBytes;
  int examined = 0, fetched = 0;
  for (std::size_t turn = 0; !lanes.empty() && remaining > 0 && examined < MaximumPreparationCandidates; ++turn) {
    Lane& lane = lanes[turn % lanes.size()];
    const ChunkIds batch = NextBatch(lane, std::min(BatchSize, MaximumPreparationCandidates - examined));
    if (batch.empty()) {
      lanes.erase(lanes.begin() + turn % lanes.size());
      continue;
    }
    examined += int(batch.size());
    const WorldWindowPlan plan = co_await lane.planner->Plan({}, batch, {BatchSize, remaining}, token);
    co_await lane.planner->Files(plan)->Ensure(token);
    token.ThrowIfCancelled();
    remaining -= plan.perChunkFileBytes;
    fetched += plan.Count();
    // Makes room by forgetting everything: with 4090 chunks remembered, a plan of 10 empties the
    // set and leaves its own 10.
    if (prepared.size() + plan.chunks.size() > MostRemembered) prepared.clear();
    for (const PlannedChunk& chunk : plan.chunks) prepared.insert(NetworkChunkKey(lane.planner->JobID(), chunk.id));
  }
  GamePerformance::Counter("world.circular_prepared_chunks", fetched);
  GamePerformance::Counter("world.circular_prepared_candidates", examined);
  GamePerformance::Counter("world.circular_prepared_file_bytes", MobileWorldPolicy::PreparationBytes - remaining);
}

// Moves lane.next past prepared chunks as well, so a lane looks at a candidate once per run, and
// only the returned ones count as examined.
ChunkIds CirclePreparation::NextBatch(Lane& lane, int atMost) const {
  ChunkIds batch;
  for (; lane.next < lane.candidates.size() && std::ssize(batch) < atMost; ++lane.next) {
    const std::string& id = lane.candidates[lane.next];
    if (!prepared.contains(NetworkChunkKey(lane.planner->JobID(), id))) batch.push_back(id);
  }
  return batch;
}

}  // namespace orvessa
