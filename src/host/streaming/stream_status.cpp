/*
 * Reports the state of streaming in three forms: a line of text for display, performance counters,
 * and log lines about slow frames and slow plans. Sum adds up the figures of the main region and
 * its neighbours, and both the text and the counters draw on it. The rest is read from the shared
 * stream state and its helpers; apart from the bookkeeping that limits the slow-frame log, nothing
 * is changed here.
 */
#include "host/streaming/stream_status.h"

#include "engine/device/device.h"
#include "import/astc/world_texture_cache.h"
#include "import/pacing/committed_engine_load_gate.h"
#include "import/pacing/world_import_defer_agent.h"
#include "measure/game_performance.h"
#include "models/bundles/mobile_bundle_resources.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/numbers.h"
#include "world/ground/world_surface_chunk.h"
#include "world/streaming/region_plan.h"

namespace orvessa {
namespace {

// A frame counts as slow from 250 ms. Lines are at least 10 s apart and end after 24, so the whole
// allowance lasts for 230 s or more.
constexpr double SlowPlanMilliseconds = 100, SlowFrameSeconds = 0.25, SlowFrameLogSeconds = 10;
constexpr int MostSlowFrameLogs = 24;

}  // namespace

StreamStatus::Sums StreamStatus::Sum() const {
  Sums sums;
  for (const SharedRegion& region : stream.AllRegions()) {
    // A region without a streamer is left out entirely, its planned file bytes included.
    if (!region->streamer) continue;
    sums.resident += region->streamer->ResidentCount();
    sums.loading += region->streamer->LoadingCount();
    sums.pendingRequests += region->streamer->PendingRequestCount();
    sums.plannedFileBytes += region->fileCost;
  }
  return sums;
}

// Circle, view and texture figures come from the shared backlog and are as old as its last update,
// while resident and loading counts are taken now. The retry number is the coming one: after two
// recoveries it shows 3.
std::string StreamStatus::DescribeStreaming() const {
  const Sums sums = Sum();
  const WorldBacklog& backlog = stream.host.backlog;
  return Concat(
      L::F("Мир: частей {0} · не хватает {1} из {2} · строится {3}", sums.resident, backlog.missingCircleChunks,
           interest.NetworkCircleWanted(), sums.loading),
      L::F(" · в кадре рядом не хватает {0}", backlog.missingViewChunks),
      L::F(" · текстур в очереди {0} · мутных частей {1}", backlog.pendingTextureUploads, backlog.reducedChunks),
      failures.HasFailed() ? L::F(" · ошибка, повтор {0}", failures.Recoveries() + 1) : "");
}

void StreamStatus::SampleWorldPerformance() const {
  // Leaves before anything is summed, so that a frame without recording costs next to nothing.
  if (!GamePerformance::IsRecording()) return;
  if (stream.host.content.mobileVisuals) stream.host.content.mobileVisuals->SamplePerformance();
  WorldImportDeferAgent::SamplePerformance();
  using Textures = WorldTextureCache;
  const Sums sums = Sum();
  // May be null before a world is open; the counters that need it then report 0 instead of being
  // left out.
  const LoadedRegion* main = stream.main.get();
  const CommittedEngineLoadGate::Counts loads = CommittedEngineLoadGate::State();
  // Flags are stored as 0 or 1, so they can be recorded in the same way as counts. A new counter
  // needs only a new row here.
  const std::pair<const char*, std::int64_t> counters[] = {
      {"world.resident_chunks", sums.resident},
      {"world.chunk_requests_pending", sums.pendingRequests},
      {"world.chunk_loads_in_flight", sums.loading},
      {"world.planned_chunk_file_bytes", sums.plannedFileBytes},
      {"world.adjacent_regions", std::ssize(stream.neighbours)},
      {"world.imports", geometry.ImportCount()},
      {"world.gallery_operations", stream.host.pendingOperations},
      {"world.active_surface_chunks", std::ssize(WorldSurfaceChunk::Active())},
      {"world.region_catalog_chunks", main && main->catalog ? main->catalog->Count() : 0},
      {"world.requested_chunks", main ? std::ssize(main->desired) : 0},
      {"world.metadata_entries", metadata.Count()},
      {"world.metadata_file_bytes", metadata.Bytes()},
      {"world.shared_textures", Textures::Count()},
      {"world.shared_texture_hits", Textures::Hits()},
      {"world.shared_texture_uploads", Textures::Uploads()},
      {"Actors.SharedTextures", Textures::Count(Textures::Store::Actors)},
      {"Actors.SharedTextureUploads", Textures::Uploads(Textures::Store::Actors)},
      {"world.gltf_loads_active", loads.active},
      {"world.gltf_loads_waiting", loads.waiting},
      {"world.gltf_loads_peak", loads.peakActive},
      {"world.stream_pending", work.PassPending()},
      {"world.adjacent_pending", work.Neighbour() != nullptr},
      {"world.initial_files_pending", work.PreparesFiles()},
      {"world.stream_failed", failures.HasFailed()},
      {"world.stream_paused", stream.host.streamingPaused},
      {"world.memory_pressure_mode", interest.UnderMemoryPressure()},
  };
  for (const auto& [name, value] : counters) GamePerformance::Counter(name, value);
}

// Samples the counters at every call, but logs only slow frames. Streams() is tested before the
// log line reaches for the main region.
void StreamStatus::ObserveFrame() {
  SampleWorldPerformance();
  const double seconds = stream.engine.frame.delta;
  if (seconds < SlowFrameSeconds || !stream.engine.device.facts.isDevelopmentBuild || !stream.Streams()) return;
  // The count is never reset here, so once the allowance is used up this object logs no more slow
  // frames.
  if (slowFrameLogs >= MostSlowFrameLogs || stream.Now() < nextSlowFrameLog) return;
  ++slowFrameLogs;
  nextSlowFrameLog = stream.Now() + SlowFrameLogSeconds;
  // Seconds become whole milliseconds by cutting, not rounding: 0.3127 s is logged as 312.
  LogInfo("[OVWorld] frameMs=", TruncateTo<int>(seconds * 1000), " resident=", stream.main->ResidentCount(),
          " imports=", geometry.ImportCount(), " engineMiB=", GamePerformance::HeapUsed() / Mebibyte);
}

void ObserveNetworkPlan(const StreamState& stream, const RegionPlan& plan) {
  const auto whole = TruncateTo<std::int64_t>;
  std::int64_t files = 0;
  // Counts files per chunk, so a file that two chunks share is counted twice: closures of 2 and 3
  // files give 5 even if one is common to both.
  for (const PlannedChunk& chunk : plan.chunks) files += std::ssize(chunk.closure->files);
  GamePerformance::Increment("world.plans_completed");
  GamePerformance::Increment("world.plan_cached_closures", plan.cachedClosures);
  GamePerformance::Increment("world.plan_created_closures", plan.createdClosures);
  // Multiplied before it is cut to a whole number, which keeps the microseconds: 12.3456 ms is
  // recorded as 12345.
  GamePerformance::Counter("world.last_plan_wall_us", whole(plan.planningWallMilliseconds * 1000));
  GamePerformance::Counter("world.last_plan_dependency_us", whole(plan.dependencyElapsedMilliseconds * 1000));
  GamePerformance::Counter("world.last_plan_files", files);
  // The counters above are recorded for every plan; only this line is kept for plans of 100 ms or
  // more in development builds.
  if (plan.planningWallMilliseconds >= SlowPlanMilliseconds && stream.engine.device.facts.isDevelopmentBuild)
    LogInfo("OVPLAN wall_ms=", whole(plan.planningWallMilliseconds),
            " dependencies_ms=", whole(plan.dependencyElapsedMilliseconds), " cached=", plan.cachedClosures,
            " created=", plan.createdClosures, " files=", files);
}

}  // namespace orvessa
