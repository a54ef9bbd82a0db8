#pragma once

#include "diagnostics/inspection/texture_upload_check.h"
#include "diagnostics/viewer/content_menu.h"
#include "diagnostics/viewer/content_viewer.h"
#include "diagnostics/viewer/preview_performance.h"

namespace orvessa {

class WorldView;

// The developers' viewer for content, which replaces the game's own interface. Nothing of it runs while it is closed.
class ResourceViewer {
 public:
  ResourceViewer(Engine& engine, ContentHost& content, WorldView& view, UiState& ui);

  // Call after the player has left the world.
  void Open();
  void Close();
  bool IsOpen() const { return isOpen; }

  // Adds these panels to the menu; they must outlive the viewer.
  void Inspect(InspectionPanels& panels);

  // Call Update in every frame, and Draw from OnGui.
  void Update();
  void Draw();
  void Pause();

  ContentViewer viewer;
  PreviewPerformance performance;
  TextureUploadCheck textureCheck;
  ContentMenu menu;

 private:
  WorldView& view;
  UiState& ui;
  bool isOpen = false;
};

}  // namespace orvessa
