#pragma once

#include "diagnostics/probes/world_ground_material_probe.h"
#include "diagnostics/sandbox/performance_report.h"
#include "diagnostics/sandbox/sandbox_panel_view.h"
#include "diagnostics/sandbox/sandbox_scenarios.h"

namespace orvessa {

// The recorder and the tools around it. Until somebody records, or opens the tools, there is none of them.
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
                   GalleryCamera& camera, Folders folders, Hooks hooks);
  // The program ends.
  ~PerformanceTools();

  // Makes recording available.
  GamePerformanceRecorder& Recorder();
  // Once a frame, after the camera. `inWorld`: the player plays; `inSandbox`: with the servers inside the app.
  void Update(bool inWorld, bool inSandbox);

 private:
  std::optional<ProfileData::Place> Place() const;

  Engine& engine;
  Clock& clock;
  GalleryCamera& camera;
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
