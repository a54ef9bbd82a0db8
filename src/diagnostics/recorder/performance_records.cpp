/*
 * Turns the queued records into JSON, one object per call, appended to the text that the writer
 * passes in. This happens on the writer's thread, so sorting frame times and formatting cost the
 * recorded frame nothing directly. A window holds the measurements of a stretch of frames, an
 * event marks a change in the recording, and telemetry describes the device. Values that were not
 * observed are passed on as empty optionals, so that a zero is not taken for a measurement.
 */
#include "diagnostics/recorder/performance_records.h"

#include <algorithm>
#include <numeric>

#include "diagnostics/recorder/record_line.h"

namespace orvessa {
namespace {

// The second is the length of a frame at 30 frames per second, 33.33 ms, used for the count named
// over_33.
constexpr double NanosecondsPerMs = 1e6, ThirtyFramesMs = 100.0 / 3;

std::string_view NameOf(AssetLoadDiagnostics::Outcome outcome) {
  using Outcome = AssetLoadDiagnostics::Outcome;
  return outcome == Outcome::Completed ? "completed" : outcome == Outcome::Cancelled ? "cancelled" : "failed";
}

// Indexed by the number of the import's phase, so the order must match that enumeration. The same
// holds for the outcomes below.
constexpr std::string_view PhaseNames[] = {"Created",      "Queued",    "Engine", "Loaded",    "Instantiate",
                                           "Instantiated", "Completed", "Failed", "Cancelled", "Incomplete"};
constexpr std::string_view OutcomeNames[] = {"active", "completed", "cancelled", "failed", "incomplete"};

// The caller computes the value in either case; only its output depends on the condition.
template <class V>
std::optional<V> When(bool known, V value) {
  return known ? std::optional<V>(std::move(value)) : std::nullopt;
}

// These fields are written both in separate records and within a window.
void WriteLosses(RecordLine& line, const AssetLosses& losses) {
  line("asset_stage_ring_dropped", losses.ring)("asset_stage_window_dropped", losses.window);
  line("asset_stage_admission_dropped", losses.admission)("asset_stage_boundary_incomplete", losses.boundary);
}

}  // namespace

// Takes the nearest rank without interpolating, so the result is a value that was really measured.
// For ten values, 0.95 gives rank 9.5, rounded up to 10, the largest; 0.5 gives the fifth. The
// values must be sorted and the fraction must not exceed 1, or the index leaves the span. No
// values give NaN.
double Percentile(std::span<const double> ascending, double fraction) {
  if (ascending.empty()) return NAN;
  const auto rank = std::ptrdiff_t(std::ceil(double(ascending.size()) * fraction));
  return ascending[std::max<std::ptrdiff_t>(rank, 1) - 1];
}

void GamePerformanceWriter::Window::Write(std::string& text) const {
  RecordLine line(text);
  line.Object([&] {
    line("type", "window")("elapsed_s", elapsed)("duration_s", duration)("scenario", scenario);
    line.Object("frame_ms", [&] { WriteFrameTimes(line); });
    line("samples", frames);
    line.Objects("scopes", scopes, [&](const GamePerformance::ScopeData& scope) {
      // The id is the position in the list, worked out from the address, so the callback must
      // receive the element itself and not a copy.
      line("id", &scope - scopes.data())("name", scope.name)("calls", scope.calls);
      line("total_ms", double(scope.totalTicks) * GamePerformance::TickMilliseconds);
      line("max_ms", double(scope.maxTicks) * GamePerformance::TickMilliseconds);
    });
    line.Objects("counters", counters, [&](const GamePerformance::CounterData& counter) {
      const GamePerformance::Observations& seen = counter.window;
      line("id", &counter - counters.data())("name", counter.name)("kind", counter.events ? "event" : "gauge");
      // A counter without observations in this window reports a count of 0 and no last, smallest
      // or largest value.
      line("count", seen.count)("last", When(seen.count > 0, seen.last))("min", When(seen.count > 0, seen.min));
      line("max", When(seen.count > 0, seen.max))("total", seen.total);
    });
    line.Objects("metrics", metrics, [&](const PerformanceMetric& metric) {
      line("name", metric.name)("unit", metric.unit)("available", metric.available)("samples", metric.count);
      line("mean", When(metric.count > 0, metric.sum / metric.count))("max", When(metric.count > 0, metric.max));
    });
    WriteAssetStages(line);
    WriteImports(line);
    // The state of the writer when this window was queued, not when it is written.
    line.Object("writer", [&] { line("queued", queued)("dropped", dropped)("bytes", bytes); });
    line("rejected_names", lost.rejectedNames)("cross_frame_scopes", lost.crossFrameScopes);
    line("wrong_thread_calls", lost.wrongThreadCalls);
  });
}

// One sorted copy serves the percentiles, the maximum and the counts, while the rows keep their
// recorded order. Without rows the mean is 0 / 0, which is NaN like the percentiles.
void GamePerformanceWriter::Window::WriteFrameTimes(RecordLine& line) const {
  std::vector<double> times;
  for (const FrameRow& row : frames) times.push_back(row[FrameColumn::FrameMs]);
  std::ranges::sort(times);
  const double count = double(times.size());
  line("count", times.size())("mean", std::accumulate(times.begin(), times.end(), 0.0) / count);
  line("p50", Percentile(times, 0.5))("p95", Percentile(times, 0.95))("p99", Percentile(times, 0.99));
  line("max", Percentile(times, 1));
  // Counts the times strictly above the limit. Of 16, 50 and 120 ms, two are over 33 and one is
  // over 50. The counts overlap: the 120 ms frame is also in over_33, over_50 and over_100.
  const auto over = [&](double limit) { return times.end() - std::ranges::upper_bound(times, limit); };
  line("over_33", over(ThirtyFramesMs))("over_50", over(50))("over_100", over(100))("over_250", over(250));
}

void GamePerformanceWriter::Window::WriteAssetStages(RecordLine& line) const {
  line.Objects("asset_load_stages", stages, [&](const AssetLoadDiagnostics::Observation& stage) {
    line("stage", AssetStageNames[int(stage.stage)])("flow", stage.flow.id);
    line("job", When(!stage.flow.job.empty(), stage.flow.job));
    line("start_s", Seconds(stage.started))("end_s", Seconds(stage.finished));
    // The times are in nanoseconds, so a difference of 2500000 is written as 2.5 ms.
    line("wall_ms", double(stage.finished - stage.started) / NanosecondsPerMs)("outcome", NameOf(stage.outcome));
  });
  line("asset_load_stages_dropped", stagesDropped);
  WriteLosses(line, losses);

  // Collects the numbers of the stages that occurred, so that the others take no space in the
  // line. The number also selects the name, so aggregates and names must share one order.
  std::vector<int> seen;
  for (int stage = 0; stage < AssetStageCount; ++stage)
    if (aggregates[stage].count > 0) seen.push_back(stage);
  line.Objects("asset_stage_aggregates", seen, [&](int stage) {
    const AssetLoadDiagnostics::Aggregate& sum = aggregates[stage];
    line("stage", AssetStageNames[stage])("count", sum.count)("total_wall_ms",
                                                              double(sum.totalTicks) / NanosecondsPerMs);
    line("max_wall_ms", double(sum.maxTicks) / NanosecondsPerMs);
    line("start_s", Seconds(sum.started))("end_s", Seconds(sum.finished));
  });
}

void GamePerformanceWriter::Window::WriteImports(RecordLine& line) const {
  // A time of 0 means that the step has not happened. Converted to seconds, it would look like a
  // real moment.
  const auto moment = [&](std::int64_t at) { return When(at != 0, Seconds(at)); };
  const auto ms = [](std::int64_t ticks) { return double(ticks) / NanosecondsPerMs; };
  line.Objects("import_summaries", imports, [&](const ImportLoadDiagnostics::Observation& import) {
    line("id", import.id)("epoch", import.epoch)("kind", orvessa::NameOf(import.kind))("flow", import.flowId);
    line("job", When(!import.job.empty(), import.job))("start_unknown", import.startUnknown);
    // When the start is unknown, only the first observation can be given. The wall time below
    // always counts from that observation, so it can leave out earlier work.
    line("start_s", When(!import.startUnknown, Seconds(import.started)));
    line("observed_start_s", Seconds(import.observed))("end_s", Seconds(import.finished));
    line("observed_wall_ms", ms(import.finished - import.observed));
    line("outcome", OutcomeNames[int(import.outcome)])("phase", PhaseNames[int(import.currentPhase)]);
    // Whether the load was committed says something only after it was called. The success fields
    // below likewise stay empty until their step has returned, which keeps "not finished" apart
    // from "failed".
    line("cooperative", import.cooperative)("committed", When(import.loadCalled, import.committed));
    line("load_count", import.loadCount)("instantiate_count", import.instantiateCount);
    line("native_entered", import.nativeEntered)("native_returned", import.nativeReturned);
    line("native_succeeded", When(import.nativeReturned, import.nativeSucceeded));
    line("instantiate_returned", import.instantiateReturned);
    line("instantiate_succeeded", When(import.instantiateReturned, import.instantiateSucceeded));
    line("queue_wall_ms", ms(import.queueTicks))("engine_wall_ms", ms(import.engineTicks));
    line("instantiate_wall_ms", ms(import.instantiateTicks))("latest_queued_s", moment(import.latestQueued));
    line("latest_native_entered_s", moment(import.latestNativeEntered));
    line("latest_native_finished_s", moment(import.latestNativeFinished));
    line("latest_instantiate_started_s", moment(import.latestInstantiateStarted));
    line("latest_instantiate_finished_s", moment(import.latestInstantiateFinished));
    line("checks", import.checks)("grants", import.grants)("deferred_checks", import.deferredChecks);
    line("deferred_frames", import.deferredFrames)("breakpoint_yields", import.breakpointYields);
    line("breakpoint_wait_us", import.waitUs)("deferred_poll_wait_us", import.deferredPollWaitUs);
    // A negative streak stands for an unknown one, while 0 is a valid result.
    line("max_deferred_frame_streak", When(import.maxDeferredFrameStreak >= 0, import.maxDeferredFrameStreak));
    line("expired_queue_entries", import.expiredQueueEntries)("wrong_thread_checks", import.wrongThreadChecks);
    line("pending_breakpoints", import.pendingBreakpoints);
  });
  line("import_summaries_dropped", importsDropped);
}

void GamePerformanceWriter::Event::Write(std::string& text) const {
  RecordLine line(text);
  line.Object([&] {
    line("type", type)("elapsed_s", elapsed)("scenario", scenario)("reason", reason);
    line("content_identity", contentIdentity)("dropped", dropped)("lost_frames", lostFrames);
    line("incomplete", incomplete)("excluded_partial_frames", excludedPartialFrames);
    line("excluded_partial_ms", excludedPartialMs);
    WriteLosses(line, losses);
    line("import_summaries_dropped", importsDropped);
    // Only closing events are signed by the writer and carry these two fields. Other events leave
    // them out, as the header of their part already names the run and the part.
    if (!runId.empty()) line("run_id", runId)("part_index", partIndex);
  });
}

// A size of 0 counts as not measured. Each availability field is written beside its value, so a
// reader can tell why the value is absent.
void GamePerformanceWriter::Telemetry::Write(std::string& text) const {
  RecordLine line(text);
  line.Object([&] {
    line("type", "telemetry")("elapsed_s", elapsed)("engine_allocated_bytes", When(allocated > 0, allocated));
    line("engine_reserved_bytes", When(reserved > 0, reserved));
    // Depends on the reserved size, not on itself, because no unused memory is a valid result when
    // some is reserved. The managed memory in use depends on the heap size in the same way.
    line("engine_unused_reserved_bytes", When(reserved > 0, unused));
    line("managed_used_bytes", When(managedHeap > 0, managedUsed));
    line("managed_heap_bytes", When(managedHeap > 0, managedHeap))("graphics_used_bytes", graphics);
    line("graphics_memory_availability", graphicsStatus)("battery_temperature_c", batteryTemperature);
    line("battery_temperature_availability", batteryTemperatureStatus)("thermal_headroom", thermalHeadroom);
    line("thermal_headroom_availability", thermalHeadroomStatus);
    line("android_environment_probe_ms", environmentProbeMs)("android_pss_kb", pss)("android_thermal_status", thermal);
    line("android_pss_availability", pssStatus)("android_thermal_availability", thermalStatus);
    line("battery_level", battery)("battery_status", batteryStatus)("recorder_ms", recorderMs);
    line("engine_memory_probe_ms", engineMemoryMs)("battery_probe_ms", batteryMs);
    line("android_thermal_probe_ms", thermalMs)("android_pss_async", pssAsync);
    line("android_pss_schedule_ms", pssScheduleMs)("android_pss_worker_ms", pssWorkerMs);
    // The PSS reading has its own times for request, start and completion, because it can belong
    // to another moment than the elapsed time of this record.
    line("android_pss_read_ms", pssReadMs)("android_pss_requested_elapsed_s", pssRequested);
    line("android_pss_started_elapsed_s", pssStarted)("android_pss_completed_elapsed_s", pssCompleted);
    line("android_pss_completion_delay_ms", pssCompletionDelayMs);
  });
}

}  // namespace orvessa
