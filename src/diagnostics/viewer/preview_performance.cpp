/*
 * Counts frames and their time while the viewer is open and turns them into a one-line summary for
 * about every second. Update fills the current window and publishes fps, memory and summary
 * together when it is full; Restart discards an unfinished window. CopyDetails puts the last
 * published values and the facts of the device into a Snapshot, which goes to the clipboard as
 * JSON.
 */
#include "diagnostics/viewer/preview_performance.h"

#include "engine/device/device.h"
#include "engine/device/screen.h"
#include "engine/engine.h"
#include "engine/render/texture_format.h"
#include "measure/game_performance.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "runtime/json.h"

namespace orvessa {
namespace {

constexpr double WindowSeconds = 1;
// Multiplying bytes by this gives mebibytes: 268435456 becomes 256.
constexpr float Mebibytes = 1.0f / (1 << 20);

struct Snapshot {
  std::string capturedUtc, appVersion, engineVersion, deviceModel, os, gpu, graphicsApi, selection, animation;
  // Travels with the numbers, so that a reader of the copied text knows what they cover.
  std::string measurementScope =
      "FPS over the latest measurement window; Engine allocated memory, not whole-process RSS. Offline resource "
      "preview.";
  bool developmentBuild = false, astcSupported = false, etc2Supported = false, fpsSampled = false;
  std::optional<ETC2DeviceCheck::Proof> textureCheck;
  int screenWidth = 0, screenHeight = 0, requestedFps = 0;
  float dpi = 0, fps = 0, cameraHeight = 0;
  std::int64_t engineAllocatedBytes = 0;
};
// Gives the JSON key for each member. A new member of Snapshot needs a line here to appear in the
// copied text.
void Fields(auto& json, Snapshot& snapshot) {
  json("captured_utc", snapshot.capturedUtc);
  json("app_version", snapshot.appVersion);
  json("engine_version", snapshot.engineVersion);
  json("device_model", snapshot.deviceModel);
  json("os", snapshot.os);
  json("gpu", snapshot.gpu);
  json("graphics_api", snapshot.graphicsApi);
  json("selection", snapshot.selection);
  json("animation", snapshot.animation);
  json("measurement_scope", snapshot.measurementScope);
  json("development_build", snapshot.developmentBuild);
  json("astc_supported", snapshot.astcSupported);
  json("etc2_supported", snapshot.etc2Supported);
  json("fps_sampled", snapshot.fpsSampled);
  json("texture_check", snapshot.textureCheck);
  json("screen_width", snapshot.screenWidth);
  json("screen_height", snapshot.screenHeight);
  json("requested_fps", snapshot.requestedFps);
  json("dpi", snapshot.dpi);
  json("fps", snapshot.fps);
  json("camera_height", snapshot.cameraHeight);
  json("engine_allocated_bytes", snapshot.engineAllocatedBytes);
}

}  // namespace

void PreviewPerformance::Restart() {
  elapsed = 0;
  frames = 0;
  // The old fps and memory values stay in their fields; only this flag says that they don't belong
  // to a current measurement.
  sampled = false;
  summary = L::T("Измеряем частоту кадров…");
}

void PreviewPerformance::Update() {
  ++frames;
  elapsed += engine.frame.delta;
  if (elapsed < WindowSeconds) return;
  // Divides by the real length of the window, because the last frame usually overshoots the
  // second: 50 frames in 1.02 s are 49.0 FPS, not 50.
  fps = float(frames / elapsed);
  engineBytes = GamePerformance::HeapUsed();
  sampled = true;
  summary = L::F("{0:F0} FPS · память Engine {1:F0} МБ", fps, float(engineBytes) * Mebibytes);
  // Starts the next window. The results and `sampled` stay, so CopyDetails has values in the
  // meantime.
  elapsed = 0;
  frames = 0;
}

void PreviewPerformance::SetSavingPower(bool saving) {
  requestedFrameRate = saving ? SavingFrameRate : FullFrameRate;
  engine.targetFrameRate = *requestedFrameRate;
}

void PreviewPerformance::CopyDetails(const std::string& selection, const std::string& animation, float cameraHeight,
                                     const std::optional<ETC2DeviceCheck::Proof>& textureCheck) const {
  const DeviceFacts& facts = engine.device.facts;
  // Without a screen there is no clipboard to copy to.
  if (!engine.device.screen) return;
  // The requested rate comes from the engine, so it is filled even if SetSavingPower was never
  // called.
  const Snapshot snapshot{.capturedUtc = RoundTripTime(Clock::System().Utc()),
                          .appVersion = facts.appVersion,
                          .engineVersion = facts.engineVersion,
                          .deviceModel = facts.model,
                          .os = facts.system,
                          .gpu = facts.gpu,
                          .graphicsApi = facts.graphicsApi,
                          .selection = selection,
                          .animation = animation,
                          .developmentBuild = facts.isDevelopmentBuild,
                          .astcSupported = facts.textures.contains(TextureFormat::Astc6x6),
                          .etc2Supported = facts.textures.contains(TextureFormat::Etc2Rgba8),
                          .fpsSampled = sampled,
                          .textureCheck = textureCheck,
                          .screenWidth = facts.width,
                          .screenHeight = facts.height,
                          .requestedFps = engine.targetFrameRate,
                          .dpi = facts.dpi,
                          .fps = fps,
                          .cameraHeight = cameraHeight,
                          .engineAllocatedBytes = engineBytes};
  engine.device.screen->Copy(ToJson(snapshot, JsonStyle::Indented));
}

}  // namespace orvessa
