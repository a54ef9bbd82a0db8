/*
 * Builds the session row of a recording as a single JSON object: facts about the run first, then
 * the nested objects device, settings and notes. SessionHeader owns the text and hands one
 * RecordLine to the two Write functions, which append their fields to whichever object is open at
 * that moment. The nested values come from the engine's device facts and drawing quality, from the
 * static getters of GameGraphicsSettings, and from constants. They are read during the call, so
 * the row is a snapshot and later changes of a setting do not reach it.
 */
#include "diagnostics/recorder/session_header.h"

#include "diagnostics/recorder/frame_table.h"
#include "diagnostics/recorder/record_line.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/render/drawing.h"
#include "measure/base.h"
#include "runtime/format.h"
#include "settings/graphics/game_graphics_settings.h"

namespace orvessa {
namespace {

using Settings = GameGraphicsSettings;

// Indexed with the number of Settings::Preset(), without a range check. The names must stay in the
// order of those numbers, and a new preset needs its name here, or the lookup reads past the
// array.
constexpr std::string_view PresetNames[] = {"Auto", "Low", "Medium", "High", "Custom"};
// The same rule holds for Settings::Shadows(): 0 gives Off, 1 Near and 2 Far, and a fourth value
// would need a fourth name.
constexpr std::string_view ShadowNames[] = {"Off", "Near", "Far"};

// One member of the notes object: name becomes the key and text its value. Both are plain pointers
// that own nothing, which suffices for string literals. Names must differ, since a repeated one
// would put the same key into the object twice.
struct Note {
  const char *name, *text;
};
// Explanations for readers of the recording.
constexpr Note Notes[] = {
    {"frame",
     "Monotonic Update-to-Update wall time, includes waits; pause/resume partial deltas explicitly reported; "
     "scenario markers apply after preserving the preceding complete frame. First warmup frame excluded."},
    {"engine",
     "Engine counter columns hold the engine's value for the last completed frame. They depend on platform "
     "and build and are null when unavailable, never zero for unavailable. Frame-timing samples can lag and "
     "are accepted only once per new frame-start timestamp; the ft_* columns all belong to that captured "
     "frame, not necessarily to the row's wall frame."},
    {"scopes",
     "Synchronous main-thread inclusive times committed only for complete measured frames; pause/stop partial "
     "frames explicitly excluded; scenario transition frames retained. Overlapping/nested scope totals are "
     "not additive. Maximum single invocation in max_ms; hottest inclusive scope per frame in "
     "top_scope_id/top_scope_ms; frames >50 ms additionally include ranks 2-5 in hitch_scope_* columns."},
    {"counters",
     "Gauge last/min/max/total/count are over calls in this window (not time weighted); event total is sum of "
     "Increment deltas. Zero observations means unknown, not zero gauge."},
    {"import_summaries",
     "Separate reserved lane: at most 64 active imports and 64 terminal summaries per window. Active rows "
     "repeat cumulative values for their epoch; do not sum repeated rows. Phase durations and checkpoint "
     "counts are clipped at capture/pause boundaries; start_unknown means the original start and maximum "
     "deferred streak are unavailable for this epoch. flow=0 means no current asset-stage flow correlation. "
     "Native/instantiate flags describe the latest operation state, including operations begun before "
     "capture. Repeated inspection loads/instances share one trace. Async wall times and overlapping "
     "breakpoint waits are not CPU time. deferred_poll_wait_us is the union of observed denial-to-grant "
     "intervals per importer, including unpolled gaps and live waits; it covers direct ShouldDefer polling "
     "and overlaps breakpoint waits, so never add the two. A completed native stage alone does not mean scene "
     "publication. import_summaries_dropped includes capacity overflow; writer drops still apply to complete "
     "windows."},
    {"asset_aggregation",
     "Successful asset stages below 1 ms are aggregated by stage with count/total/max and first/last "
     "timestamps; no per-flow attribution is implied. Slower, cancelled and failed stages stay detailed. "
     "Ring, admission, per-window detail loss and boundary-incomplete scopes have separate per-window counts; "
     "final stop totals are run-cumulative."},
    {"allocation_diagnostics",
     "Development-only synchronous thread-local allocation spans; no delta crosses await. "
     "Allocation.*.{Main|Worker}.Calls counts completed observations; Bytes covers Calls-Unavailable only "
     "(absent Bytes is N/A). Available gauge: -1=not probed, 0=unavailable, 1=counter advanced in a 256-byte "
     "capability probe. Inclusive nested bytes are not additive: VerifiedKey is inside VerifiedStamp, "
     "ActorsUpdateAll inside ClientUpdate. Worker observations belong to completion frame/window, not precise "
     "causal frame. allocation_boundary fields are excluded partial-call/byte and active-scope deltas, not "
     "terminal cumulative totals. First capability probes allocate outside the measured span; diagnostic "
     "overhead requires on/off comparison. DependencyPlan resident counts use the plan's captured resident "
     "snapshot; Files is the entire deduplicated selected set, not newly downloaded bytes."},
    {"memory",
     "The engine's allocated, reserved and unused counters, the managed heap counters and the graphics driver "
     "counter overlap: never add them to each other or to the Android process PSS as independent totals. "
     "Graphics used bytes come from the engine's graphics-memory counter (null when unavailable), not from "
     "the device's reported graphics memory capacity."},
    {"overhead",
     "recorder_ms in frame samples is the preceding recorder Update cost including snapshot copies/JNI, "
     "excludes per-call Measure/Counter overhead and background writer; telemetry recorder_ms measures its "
     "slow probe separately and overlaps frame recorder_ms."},
    {"telemetry",
     "elapsed_s is that of the main-thread snapshot of engine memory, battery and thermal state. recorder_ms "
     "covers only the main-thread snapshot, scheduling and result publication. The Android PSS is read on a "
     "single-flight attached worker and may complete later: android_pss_*_elapsed_s identify its request, "
     "start and completion; the worker and read milliseconds are background cost, never main frame cost. "
     "Engine memory, battery and thermal main-thread costs are reported individually. Cancelled, busy and "
     "timed-out probes are null, not cached old readings. battery_temperature_c is the battery sensor's "
     "temperature, never the chip's. thermal_headroom is a best effort on API 30 and later with a forecast of "
     "0 seconds, sampled at most every 10 seconds, so null can mean cadence or no support."},
    {"limits",
     "512 frames/window; flush every 2 seconds; 256 scopes + 384 counters; 16 queued records; 2100 seconds "
     "wall run including pauses; 16 MiB/part, 128 MiB/run; folder 256 MiB/64 files; previous runs pruned "
     "together only before start, never during rotation. run_id/part_index require contiguous parts and "
     "terminal records; loss makes acceptance incomplete."},
    {"privacy",
     "No device identifiers, account names, packets, positions, logs or credentials collected automatically. "
     "Opt-in benchmark route may record world coordinates separately. Caller scope/counter names must be "
     "constants; scenario and content identity must not contain personal data."},
    {"percentile",
     "Nearest rank from all recorded frame times, not arithmetic mean of window percentiles. Dropped records "
     "are reported; process death may omit a final stop row."},
};

// Appends fields without opening an object, so it must run inside the fill function of an Object
// call. Chained calls and separate statements give the same output, because RecordLine sets a
// comma according to the last character of the text.
void WriteDevice(RecordLine& line, const DeviceFacts& facts) {
  line("model", facts.model)("os", facts.system)("cpu", facts.processor)("gpu", facts.gpu);
  line("graphics_api", facts.graphicsApi)("graphics_version", facts.graphicsApi)("cpu_count", facts.processors);
  line("cpu_mhz", facts.processorMhz)("ram_mb", facts.memoryMb)("graphics_memory_mb", facts.gpuMemoryMb);
  // Fixed values rather than facts of the device, so they are equal in each recording and say
  // nothing about the GPU.
  line("graphics_shader_level", 0)("graphics_multithreaded", false);
}

// Settings that the engine does not have are written as 0.
void WriteSettings(RecordLine& line, const Engine& engine) {
  const DeviceFacts& facts = engine.device.facts;
  const Quality& quality = engine.drawing.quality;
  line("app_version", facts.appVersion)("build_guid", facts.buildId)("engine_version", facts.engineVersion);
  line("platform", facts.platform)("quality", PresetNames[int(Settings::Preset())]);
  line("render_pipeline", RenderPipelineName)("shadows", ShadowNames[int(Settings::Shadows())]);
  line("skin_weights", "FourBones")("development_build", facts.isDevelopmentBuild)("frame_timing_enabled", true);
  line("target_fps", engine.targetFrameRate)("vsync_count", 0)("screen_width", facts.width);
  // quality.samples goes out under two names, here and as pipeline_msaa below, so the two never
  // differ and are not separate figures. The same goes for shadow_distance and
  // pipeline_shadow_distance.
  line("screen_height", facts.height)("anti_aliasing", quality.samples);
  line("texture_mipmap_limit", Settings::TextureMipSkip())("pipeline_msaa", quality.samples)("dpi", facts.dpi);
  // lod_bias and the two render_scale_ fields are fixed at 1. The scale that can vary is in
  // pipeline_render_scale: with quality.renderScale at 0.75, the row holds 1, 1 and 0.75.
  line("lod_bias", 1)("shadow_distance", quality.shadowDistance)("render_scale_width", 1)("render_scale_height", 1);
  line("pipeline_render_scale", quality.renderScale)("pipeline_shadow_distance", quality.shadowDistance);
  // Takes the first rate of the list: with 60 and 120 in that order, the row says 60. An empty
  // list gives 0, since front() must not be called on an empty container.
  line("refresh_hz", facts.refreshRates.empty() ? 0 : facts.refreshRates.front());
}

}  // namespace

// The result has no line break at its end and none inside, because Quote writes one in a value as
// a backslash and an n. An empty scenario or content identity becomes an empty string, not null,
// since both are plain views rather than optionals.
std::string SessionHeader(const Engine& engine, UtcTicks started, std::string_view scenario,
                          std::string_view contentIdentity) {
  std::string text;
  // RecordLine keeps a reference to text, so text must be declared first and outlive it.
  RecordLine line(text);
  // Object writes the opening brace before it calls the function. The first field relies on that:
  // RecordLine reads text.back() to decide on a comma, which needs a text that is not empty.
  line.Object([&] {
    line("type", "session")("schema_version", 1)("started_utc", RoundTripTime(started))("scenario", scenario);
    line("content_identity", contentIdentity)("frame_columns", FrameColumns);
    line.Object("device", [&] { WriteDevice(line, engine.device.facts); });
    line.Object("settings", [&] { WriteSettings(line, engine); });
    line.Object("notes", [&] {
      for (const Note& note : Notes) line(note.name, note.text);
    });
  });
  return text;
}

}  // namespace orvessa
