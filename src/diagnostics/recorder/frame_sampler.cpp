/*
 * Gathers a row of figures for each frame, along with asset and import observations, and bundles
 * them into windows. RecordFrame drains the asset diagnostics, commits the frame's counters, then
 * fills and ranks the row before the sink sees it. TakeWindow moves the collected data out and
 * resets the shared GamePerformance window. Losses are counted twice, for the window and for the
 * whole recording. Begin comes first, and Continue follows a pause so that old timings and the
 * paused time are left out.
 */
#include "diagnostics/recorder/frame_sampler.h"

#include <algorithm>

#include "engine/engine.h"
#include "engine/render/drawing.h"
#include "world/ground/world_surface_chunk.h"

namespace orvessa {
namespace {

using Assets = AssetLoadDiagnostics;

constexpr int RankedScopes = 5;

double PositiveOrNothing(double value) { return value > 0 ? value : NAN; }

}  // namespace

FrameSampler::FrameSampler(Engine& engine) : engine(engine) {
  // Space for a full window is set aside here, so that recording a frame does not have to grow the
  // vector.
  frames.reserve(MaximumFrames);
  drained.resize(Assets::Capacity);
  stages.reserve(Assets::MaximumWindowEvents);
}

void FrameSampler::Begin(std::int64_t ticks) {
  frames.clear();
  metrics = {};
  startTicks = ticks;
  windowStarted = 0;
  stages.clear();
  aggregates = {};
  stagesDropped = totalImportsDropped = 0;
  losses = totalLosses = {};
  SkipTimings();
}

void FrameSampler::Continue(double now) {
  windowStarted = now;
  SkipTimings();
}

// TakeTimings accepts only a later start than this, so the timings present now are never used.
void FrameSampler::SkipTimings() { lastTimed = engine.drawing.statistics.started; }

void FrameSampler::RecordFrame(double now, double ms, double overheadMs) {
  // Asset stages and surface counters are added before CommitFrame so that they belong to this
  // frame.
  DrainAssetStages(true);
  WorldSurfaceChunk::FlushPerformanceCounters();
  GamePerformance::CommitFrame();
  metrics.Read(engine);

  // The sink gets a reference into `frames`, so it must copy what it wants to keep after the call.
  FrameRow& row = frames.emplace_back();
  row.fill(NAN);
  // The engine's number has already moved on from the frame that ended.
  row[FrameColumn::Frame] = engine.frame.number - 1;
  row[FrameColumn::Elapsed] = now;
  row[FrameColumn::FrameMs] = ms;
  row[FrameColumn::MainThreadMs] = metrics.Latest(EngineMetrics::MainThread);
  row[FrameColumn::RenderThreadMs] = metrics.Latest(EngineMetrics::RenderThread);
  row[FrameColumn::DrawCalls] = metrics.Latest(EngineMetrics::DrawCalls);
  row[FrameColumn::Batches] = metrics.Latest(EngineMetrics::Batches);
  row[FrameColumn::SetPass] = metrics.Latest(EngineMetrics::SetPass);
  row[FrameColumn::Triangles] = metrics.Latest(EngineMetrics::Triangles);
  row[FrameColumn::AllocatedBytes] = metrics.Latest(EngineMetrics::AllocatedBytes);
  row[FrameColumn::Collections] = 0;  // there is no collector
  row[FrameColumn::RecorderMs] = overheadMs;
  RankScopes(row);
  TakeTimings(row);
  if (sink) sink->Frame(row);
}

// Keeps the scopes with the most ticks in descending order by insertion. Needs FrameMs in the row,
// because only a frame longer than HitchMs gets all five ranks; exactly 50 ms gets one.
void FrameSampler::RankScopes(FrameRow& row) {
  struct Ranked {
    int id = -1;
    std::int64_t ticks = 0;
  };
  std::array<Ranked, RankedScopes> ranking;
  const bool isHitch = row[FrameColumn::FrameMs] > HitchMs;
  const auto end = ranking.begin() + (isHitch ? RankedScopes : 1);
  const std::span<const GamePerformance::ScopeData> scopes = GamePerformance::Scopes();
  for (int id = 0; id < std::ssize(scopes); ++id) {
    const std::int64_t ticks = scopes[id].frameTicks;
    // With 30, 50 and 40 ticks, the ranking grows from 30 to 50, 30 and then to 50, 40, 30. On a
    // tie the lower id stays ahead, and a scope with zero ticks never enters.
    const auto place = std::find_if(ranking.begin(), end, [&](const Ranked& ranked) { return ticks > ranked.ticks; });
    if (place == end) continue;
    std::shift_right(place, end, 1);
    *place = {id, ticks};
  }
  // Each rank fills two neighbouring columns, id and milliseconds. An unused rank shows id -1 and
  // 0 ms.
  const auto put = [&](int column, const Ranked& ranked) {
    row.data()[column] = ranked.id;
    row.data()[column + 1] = double(ranked.ticks) * GamePerformance::TickMilliseconds;
  };
  put(int(FrameColumn::TopScope), ranking.front());
  if (!isHitch) return;
  // Ranks 1 to 4 start at Hitch2 plus 0, 2, 4 and 6, so these columns must stay adjacent in
  // FrameColumn.
  for (int rank = 1; rank < RankedScopes; ++rank) put(int(FrameColumn::Hitch2) + 2 * (rank - 1), ranking[rank]);
}

// Adds the timings of an earlier frame, each of which is used only once.
void FrameSampler::TakeTimings(FrameRow& row) {
  const Statistics& timed = engine.drawing.statistics;
  if (timed.started <= lastTimed) return;
  lastTimed = timed.started;
  row[FrameColumn::GpuMs] = PositiveOrNothing(timed.gpuMs);
  row[FrameColumn::TimedFrameMs] = PositiveOrNothing(timed.frameMs);
  row[FrameColumn::TimedMainThreadMs] = PositiveOrNothing(timed.mainThreadMs);
  // A wait of zero is a real value, so the main thread's time decides whether it is known.
  if (timed.mainThreadMs > 0) row[FrameColumn::TimedWaitMs] = timed.waitMs;
  row[FrameColumn::TimedStart] = double(timed.started);
}

// Counters are recorded only from RecordFrame, where CommitFrame follows. Observations beyond the
// window's limit still reach the sink and the counters, but are not stored.
void FrameSampler::DrainAssetStages(bool recordCounters) {
  const Assets::Drained taken = Assets::Drain(drained);
  for (AssetLosses* sum : {&losses, &totalLosses}) {
    sum->ring += taken.ringDropped;
    sum->admission += taken.admissionDropped;
  }
  std::array<Assets::Aggregate, AssetStageCount> sums;
  Assets::DrainAggregates(sums);
  for (int stage = 0; stage < AssetStageCount; ++stage) aggregates[stage].Merge(sums[stage]);

  // With 2 dropped by the diagnostics and room for 1 of 4 observations, this ends at 5, and the
  // window losses rise by 3.
  std::int64_t lost = taken.Dropped();
  for (Assets::Observation& seen : std::span(drained).first(taken.count)) {
    if (recordCounters)
      GamePerformance::Counter(Assets::CounterNames[int(seen.stage)], (seen.finished - seen.started) / 1000);
    // Must come before the push below, which moves the observation's contents away.
    if (sink) sink->AssetStage(seen);
    if (stages.size() < Assets::MaximumWindowEvents) {
      stages.push_back(std::move(seen));
    } else {
      ++lost;
      ++losses.window;
      ++totalLosses.window;
    }
  }
  if (recordCounters && taken.receivedBytes > 0) GamePerformance::Increment(Assets::BytesCounter, taken.receivedBytes);
  if (recordCounters && lost > 0) GamePerformance::Increment(Assets::DropsCounter, lost);
  stagesDropped += lost;
}

void FrameSampler::FreezeAssetStages() {
  // Loads still open count as boundary losses. They are not in stagesDropped, which is why IsEmpty
  // tests them separately.
  const std::int64_t open = Assets::Freeze();
  losses.boundary += open;
  totalLosses.boundary += open;
  // Fetches what finished before the freeze, ahead of Disable.
  DrainAssetStages(false);
  Assets::Disable();
}

// Relies on TakeWindow having just drained the stages and imports.
bool FrameSampler::IsEmpty() const {
  return frames.empty() && stages.empty() && stagesDropped == 0 && losses.boundary == 0 && imports.empty() &&
         std::ranges::all_of(aggregates, [](const Assets::Aggregate& sum) { return sum.count == 0; }) &&
         GamePerformance::Scopes().empty() && GamePerformance::Counters().empty();
}

std::unique_ptr<GamePerformanceWriter::Window> FrameSampler::TakeWindow(double now) {
  DrainAssetStages(false);
  // Drain needs a buffer of full size, which is then cut to the number received.
  imports.resize(ImportLoadDiagnostics::SnapshotCapacity);
  const ImportLoadDiagnostics::Drained taken = ImportLoadDiagnostics::Drain(imports);
  imports.resize(taken.count);
  totalImportsDropped += taken.dropped;
  // The start moves on even when null is returned, so a quiet stretch does not lengthen the next
  // window. A clock that went back gives 0.
  const double duration = std::max(0.0, now - std::exchange(windowStarted, now));
  if (IsEmpty() && taken.dropped == 0) return {};

  auto window = std::make_unique<GamePerformanceWriter::Window>(tables);
  window->elapsed = now;
  window->duration = duration;
  window->frames.clear();
  // Swapping gives the sampler the window's old vector, so the reserve below allocates only if its
  // capacity is too small.
  window->frames.swap(frames);
  frames.reserve(MaximumFrames);
  const auto scopes = GamePerformance::Scopes();
  const auto counters = GamePerformance::Counters();
  // Scopes, counters and the lost count must be copied before ResetWindow clears them for the next
  // window.
  window->scopes.assign(scopes.begin(), scopes.end());
  window->counters.assign(counters.begin(), counters.end());
  window->metrics = metrics.Take();
  window->started = startTicks;
  window->stages = std::exchange(stages, {});
  window->aggregates = std::exchange(aggregates, {});
  window->stagesDropped = std::exchange(stagesDropped, 0);
  window->losses = std::exchange(losses, {});
  window->imports = std::exchange(imports, {});
  window->importsDropped = taken.dropped;
  window->lost = GamePerformance::Lost();
  GamePerformance::ResetWindow();
  return window;
}

}  // namespace orvessa
