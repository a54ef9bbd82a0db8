/*
 * Ties the recorder, the report, the scenarios, the panel and the badge together and drives them
 * once a frame. The recorder is created by the first call of Recorder(), from the report's hook or
 * on entering the sandbox; until then the pointer is null and the probe of the ground is skipped.
 */
#include "diagnostics/sandbox/performance_tools.h"

#include "measure/perf_flags.h"
#include "world/camera/game_camera.h"

namespace orvessa {

PerformanceTools::PerformanceTools(Engine& engine, Clock& clock, InterfaceDocument& document, WorldEnvironment& around,
                                   GameCamera& camera, Folders wanted, Hooks handed)
    : engine(engine),
      clock(clock),
      camera(camera),
      folders(std::move(wanted)),
      hooks(std::move(handed)),
      object(SceneObject::Create("Performance")),
      groundProbe(engine),
      report(
          engine, clock, folders.data, folders.downloads,
          {[this]() -> GamePerformanceRecorder& { return Recorder(); }, hooks.reportLabel, [this] { return Place(); }}),
      scenarios(clock, hooks.panel.runCommand),
      panel(engine, document, around, camera, report, scenarios, hooks.panel),
      badge(engine, document, report) {
  cameraPlaced = camera.Placed.Subscribe([this] {
    const auto scope = GamePerformance::Measure("Camera.GroundProbe");
    // Needs "this->", since the plain name would mean the constructor's parameter, which is not
    // captured.
    if (const SceneObject* player = this->camera.Target(); player && recorder)
      groundProbe.TryRecord(*recorder, player->Position(), this->camera.View());
  });
}

PerformanceTools::~PerformanceTools() {
  // Runs before the members are destroyed, so the report and its profile still exist while the
  // recorder stops.
  if (recorder) recorder->StopRecording("quit");
}

GamePerformanceRecorder& PerformanceTools::Recorder() {
  if (recorder) return *recorder;
  GamePerformance::Unlock();
  recorder = GamePerformanceRecorder::Ensure(*object, engine, clock, folders.data);
  recorder->SetContentIdentity(hooks.contentIdentity());
  recorder->SetBenchmarkSource(hooks.pose);
  return *recorder;
}

std::optional<ProfileData::Place> PerformanceTools::Place() const {
  const BenchmarkPose pose = hooks.pose();
  return pose.available ? std::optional(ProfileData::Place{pose.server[0], pose.server[1]}) : std::nullopt;
}

void PerformanceTools::Update(bool inWorld, bool inSandbox) {
  if (inSandbox) Recorder();
  // True in the first frame after leaving the sandbox: the old value is true and the new one
  // false. A running recording is then turned into a report.
  if (std::exchange(wasInSandbox, inSandbox) && !inSandbox) {
    scenarios.Cancel();
    report.Stop().Detach();
    panel.Leave();
  }
  report.Update();
  badge.Update(inWorld);
  panel.Update(inWorld && inSandbox && PerfFlags::showSandboxPanel);
}

}  // namespace orvessa
