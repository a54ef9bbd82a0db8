#pragma once

#include "diagnostics/probes/world_ground_material_probe.h"
#include "diagnostics/sandbox/performance_report.h"
#include "diagnostics/sandbox/sandbox_panel_view.h"
#include "diagnostics/sandbox/sandbox_scenarios.h"

namespace orvessa {

// The recorder and the tools around it. The recorder is created only when a recording starts or the tools are opened.
class PerformanceTools {
 public:
  struct Hooks {
    std::function<BenchmarkPose()> pose;
    std::function<std::string()> contentIdentity, reportLabel;
    SandboxPanelView::Hooks panel;
  };
  struct Folders {
    FilePath data, downloads;
  };

  PerformanceTools(Engine& engine, Clock& clock, InterfaceDocument& document, WorldEnvironment& around,
                   GameCamera& camera, Folders folders, Hooks hooks);
  // Called when the program ends.
  ~PerformanceTools();

  // Returns the recorder, and creates it if necessary.
  GamePerformanceRecorder& Recorder();
  // Call once a frame, after the camera was placed. `inWorld`: the player is in the world; `inSandbox`: on the servers
  // inside the app.
  void Update(bool inWorld, bool inSandbox);

 private:
  std::optional<ProfileData::Place> Place() const;

  Engine& engine;
  Clock& clock;
  GameCamera& camera;
  const Folders folders;
  const Hooks hooks;
  const Owned<SceneObject> object;
  GamePerformanceRecorder* recorder = nullptr;
  WorldGroundMaterialProbe groundProbe;
  Subscription cameraPlaced;
  bool wasInSandbox = false;

 public:
  PerformanceReport report;
  SandboxScenarios scenarios;
  SandboxPanelView panel;
  PerformanceReportBadge badge;
};

}  // namespace orvessa
