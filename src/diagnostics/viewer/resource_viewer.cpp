/*
 * Opens and closes the viewer as a whole and passes frames, drawing and pauses on to its parts.
 * Open prepares the view and the orbit camera before the first model starts to load, and Close
 * undoes this in reverse. Update and Draw do nothing while it is closed.
 */
#include "diagnostics/viewer/resource_viewer.h"

#include "diagnostics/inspection/inspection_panels.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/render/camera.h"
#include "host/content_host.h"
#include "host/host_world.h"
#include "ui/ui_state.h"
#include "world/camera/game_camera.h"
#include "world/camera/world_view.h"

namespace orvessa {
namespace {

// Colour of the background: without a world there is no sky.
constexpr Vec4 Backdrop{0.2f, 0.27f, 0.3f, 1};

}  // namespace

// The menu keeps references to the three parts before it, so it is declared and initialised after
// them.
ResourceViewer::ResourceViewer(Engine& engine, ContentHost& content, WorldView& view, UiState& ui)
    : viewer(content, view.Orbit(), engine.device.facts),
      performance(engine),
      textureCheck(content.Streaming().host, content.configuration.Settings().packagedRoot),
      menu(engine, content.Streaming(), view.Orbit(), ui, viewer, performance, textureCheck),
      view(view),
      ui(ui) {}

void ResourceViewer::Open() {
  // A second Open has no effect, so the camera and the measurement are not reset.
  if (std::exchange(isOpen, true)) return;
  view.Open();
  view.Orbit().SetGameplayView(false);
  view.Orbit().ResetCamera();
  view.Orbit().View().clear = Backdrop;
  performance.Restart();
  viewer.OpenViewer().Detach();
}

void ResourceViewer::Close() {
  if (!std::exchange(isOpen, false)) return;
  viewer.CloseViewer();
  view.Orbit().View().clear.reset();
  view.Close();
  ui.interfaceAreas.Cover(InterfaceAreas::Main, {}, 1);
}

void ResourceViewer::Inspect(InspectionPanels& panels) {
  menu.inspection = &panels;
  viewer.collision = &panels.collision;
}

void ResourceViewer::Update() {
  if (isOpen) performance.Update();
}

void ResourceViewer::Draw() {
  if (isOpen) menu.Draw();
}

void ResourceViewer::Pause() {
  // Frames from before and after a pause must not share a window.
  performance.Restart();
  viewer.astc.Cancel();
}

}  // namespace orvessa
