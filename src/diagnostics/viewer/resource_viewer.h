#pragma once

#include "diagnostics/inspection/texture_upload_check.h"
#include "diagnostics/viewer/content_menu.h"
#include "diagnostics/viewer/content_viewer.h"
#include "diagnostics/viewer/preview_performance.h"

namespace orvessa {

class WorldView;

// The developers' look at content, in the place of the game's own interface. Nothing of it runs while it is closed.
class ResourceViewer {
 public:
  ResourceViewer(Engine& engine, AssetGallery& content, WorldView& view, UiState& ui);

  // The player has left the world.
  void Open();
  void Close();
  bool IsOpen() const { return isOpen; }

  // The menu also offers these panels, which live longer.
  void Inspect(InspectionPanels& panels);

  // In every frame, and from OnGui.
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
