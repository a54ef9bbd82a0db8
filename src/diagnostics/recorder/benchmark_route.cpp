/*
 * Captures a walk through the world as a series of records: a manifest, timed samples, markers and
 * an end. Begin supplies the recording with its callbacks, Start gives the capture an identifier,
 * Tick and Mark add to it, and Stop writes the end and clears the identifier. The policy decides
 * by elapsed time and limits what may be taken, and Write gathers the state of the engine for each
 * record. A record that cannot be written is counted, not repeated, and later records carry that
 * count.
 */
#include "diagnostics/recorder/benchmark_route.h"

#include <algorithm>
#include <optional>

#include "diagnostics/recorder/record_line.h"
#include "diagnostics/recorder/session_header.h"
#include "diagnostics/reports/report_store.h"
#include "engine/engine.h"
#include "engine/render/camera.h"
#include "engine/render/drawing.h"
#include "engine/scene/scene_object.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "settings/graphics/game_graphics_settings.h"

namespace orvessa {
namespace {

using Policy = GamePerformanceBenchmarkPolicy;

constexpr std::size_t IdDigits = 32;

std::array<float, 3> Numbers(const Vec3& v) { return {v.x, v.y, v.z}; }
std::array<float, 4> Numbers(const Quat& q) { return {q.x, q.y, q.z, q.w}; }
std::array<float, 4> Numbers(const Color& c) { return {c.r, c.g, c.b, c.a}; }

void WriteLighting(RecordLine& line, const Surroundings& scene) {
  const auto& sun = scene.sun;
  // With the sun off, its values are left empty instead of showing settings that light nothing.
  const auto known = [&](auto value) { return sun.on ? std::optional(value) : std::nullopt; };
  line("sun_rotation_xyzw", known(Numbers(sun.rotation)))("sun_color", known(Numbers(sun.color)));
  line("sun_intensity", known(sun.intensity))("ambient_mode", int(scene.flatAmbient));
  line("ambient_color", Numbers(scene.ambient))("ambient_intensity", 1)("fog", scene.fog.on);
  line("fog_color", Numbers(scene.fog.color))("fog_density", 0)("fog_start", scene.fog.start)("fog_end", scene.fog.end);
}

}  // namespace

bool Policy::IsMarker(std::string_view name) { return std::ranges::count(Markers, name) > 0; }

bool Policy::Observe(double elapsed) {
  // Time may stand still but not run back. A refused value leaves the last one unchanged.
  if (!std::isfinite(elapsed) || elapsed < 0 || elapsed < lastObservation) return false;
  lastObservation = elapsed;
  return true;
}

bool Policy::TakeSample(double elapsed) {
  // Observe runs first, so the time advances even when no sample is due or the limit is reached.
  if (!Observe(elapsed) || samples == MaximumSamples || elapsed < nextSample) return false;
  ++samples;
  // Counted from the actual time, not the planned one: after a long frame, one sample follows, not
  // a burst to catch up.
  nextSample = elapsed + SampleInterval;
  return true;
}

bool Policy::TakeMarker(std::string_view marker, double elapsed) {
  // An unknown name or a full count is refused before Observe, and so doesn't move the time that
  // samples and markers share.
  if (!IsMarker(marker) || markers == MaximumMarkers || !Observe(elapsed)) return false;
  ++markers;
  return true;
}

// The pose is available exactly if there is a camera. Without one, the server position is still
// stored, but the camera's values keep their defaults.
BenchmarkPose::BenchmarkPose(int x, int y, int z, int revision, const Camera* camera, std::string identity)
    : available(camera), server{x, y, z}, revision(revision), contentIdentity(std::move(identity)) {
  if (!camera) return;
  cameraPosition = camera->Owner().Position();
  cameraRotation = camera->Owner().Rotation();
  fieldOfView = camera->fieldOfView;
}

struct BenchmarkRoute::Record : GamePerformanceWriter::Record {
  void Write(std::string& text) const override;

  std::string type, run, capture, marker, identity;
  double elapsed = 0, realtime = 0, gameTime = 0;
  UtcTicks utc = 0;
  BenchmarkPose pose;
  Surroundings scene;
  int quality = 0, target = 0, samples = 0, markers = 0;
  float scale = 1;
  std::int64_t dropped = 0;
};

void BenchmarkRoute::Record::Write(std::string& text) const {
  // Without a pose, positions are left empty, so that defaults cannot be taken for a real place.
  const auto known = [&](auto value) { return pose.available ? std::optional(value) : std::nullopt; };
  RecordLine line(text);
  line.Object([&] {
    line("type", type)("benchmark_schema_version", 2)("run_id", run)("capture_id", capture)("verified", false);
    line("capture_only", true)("deterministic_replay", false)("lighting_locked", false)("sample_hz", 1);
    line("elapsed_s", elapsed)("utc", RoundTripTime(utc))("realtime_s", realtime)("engine_time_s", gameTime);
    line("marker", marker.empty() ? std::nullopt : std::optional(marker))("content_identity", identity);
    line("pose_available", pose.available)("server_xyz", known(pose.server));
    line("server_position_revision", known(pose.revision))("camera_position", known(Numbers(pose.cameraPosition)));
    line("camera_rotation_xyzw", known(Numbers(pose.cameraRotation)))("camera_fov", known(pose.fieldOfView));
    line("quality_level", quality)("target_fps", target)("pipeline_render_scale", scale);
    // Fixed values: this program neither hides a layer nor forces a scale.
    line.Object("render_probe", [&] {
      line("active", false)("scale_mode", "default")("scale_applied", false)("effective_scale", NAN);
      line("baseline_scale", NAN)("hide_layer29_requested", false)("layer29_hidden", false);
      line("layer29_scope", "actors_doors_vehicles_movement_markers");
    });
    line.Object("lighting", [&] { WriteLighting(line, scene); });
    line("samples_attempted", samples)("markers_attempted", markers)("dropped", dropped);
  });
}

// Begins with an empty recording, whose missing `write` makes Start do nothing.
BenchmarkRoute::BenchmarkRoute(Engine& engine) : engine(engine) { Begin({}); }

// Drops a running capture without an end record; to get one, call Stop while the old recording is
// still set.
void BenchmarkRoute::Begin(Recording next) {
  recording = std::move(next);
  captureId.clear();
  status = L::T("Маршрут: запись выключена");
}

void BenchmarkRoute::Start() {
  if (!recording.write || Capturing()) return;
  const BenchmarkPose pose = source ? source() : BenchmarkPose();
  if (!pose.available) {
    status = L::T("Маршрут: дождитесь входа в мир");
    return;
  }
  // The limits and the sample times hold for one capture, so each starts with a new policy.
  policy = {};
  dropped = 0;
  // Must be set before Write, which copies it into the manifest. If the manifest is refused, it is
  // cleared again, so no capture goes on without one.
  captureId = RandomIdentifier(IdDigits);
  if (Write("benchmark_manifest", {}, pose)) {
    status = L::T("Маршрут: 1 Гц, capture only, verified=false");
  } else {
    captureId.clear();
    status = L::T("Маршрут: очередь записи заполнена");
  }
}

void BenchmarkRoute::Tick() {
  if (!Capturing()) return;
  if (policy.TakeSample(recording.elapsed())) {
    WriteHere("benchmark_sample", {});
    // TakeSample also fails when no sample is due yet, so only a full count ends the capture, on
    // the tick after the last sample.
    ShowCounts();
  } else if (policy.Samples() == Policy::MaximumSamples) {
    Stop("sample_limit");
  }
}

void BenchmarkRoute::Mark(std::string_view marker) {
  if (!Capturing()) return;
  // The marker is counted before it is written, so its record includes itself in the count.
  if (!policy.TakeMarker(marker, recording.elapsed())) {
    status = L::T("Маршрут: неверная отметка или лимит 128 отметок");
    return;
  }
  WriteHere("benchmark_marker", std::string(marker));
  ShowCounts();
}

void BenchmarkRoute::Stop(std::string_view reason) {
  if (!Capturing()) return;
  // Written before the identifier is cleared, since the record needs it. The reason takes the
  // place of the marker's name.
  WriteHere("benchmark_end", std::string(reason));
  captureId.clear();
  status = L::F("Маршрут завершён; verified=false; пропусков {0}", dropped);
}

void BenchmarkRoute::ShowCounts() {
  status = L::F("Маршрут: {0} точек, {1} отметок, пропусков {2}; verified=false", policy.Samples(),
                policy.MarkerCount(), dropped);
}

void BenchmarkRoute::WriteHere(std::string type, std::string marker) {
  // The record carries the failures before its own: after two, it says 2, and if it fails too, the
  // next says 3. The pose is asked for anew each time.
  dropped += !Write(std::move(type), std::move(marker), source ? source() : BenchmarkPose());
}

bool BenchmarkRoute::Write(std::string type, std::string marker, const BenchmarkPose& pose) {
  auto record = std::make_unique<Record>();
  record->type = std::move(type);
  record->marker = std::move(marker);
  record->run = recording.runId;
  record->capture = captureId;
  record->identity = recording.contentIdentity(pose.contentIdentity);
  record->elapsed = recording.elapsed();
  record->realtime = engine.frame.now;
  record->gameTime = engine.frame.time;
  record->utc = Clock::System().Utc();
  // The record holds copies of the pose and the lighting, so its text can be made later without
  // the camera or the scene.
  record->pose = pose;
  record->scene = engine.drawing.surroundings;
  record->quality = int(GameGraphicsSettings::Preset());
  record->target = engine.targetFrameRate;
  record->scale = engine.drawing.quality.renderScale;
  record->samples = policy.Samples();
  record->markers = policy.MarkerCount();
  record->dropped = dropped;
  return recording.write(std::move(record));
}

}  // namespace orvessa
