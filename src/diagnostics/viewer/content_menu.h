#pragma once

#include <functional>
#include <string>

#include "engine/gui/gui.h"
#include "settings/base.h"

namespace engine {
class Engine;
}

namespace orvessa {

class ContentViewer;
class GameCamera;
class InspectionPanels;
class PreviewPerformance;
class TextureUploadCheck;
class HostWorld;
struct HostState;
struct UiState;

// The developer's menu in the viewer. Drawn with the immediate-mode GUI, above all panels.
class ContentMenu {
 public:
  ContentMenu(Engine& engine, HostWorld& world, GameCamera& camera, UiState& ui, ContentViewer& viewer,
              PreviewPerformance& performance, TextureUploadCheck& textureCheck);

  // Call from OnGui.
  void Draw();

  std::function<void()> openLogin;
  InspectionPanels* inspection = nullptr;

 private:
  float WantedHeight() const;
  bool Idle() const;

  // Both draw the next row of the column.
  bool Button(std::string_view text);
  void Label(std::string_view text);
  // Draws "<" and ">" around the content drawn by `middle`. Returns -1 or 1 for a press, else 0.
  int Stepper(const std::function<void(const Rect&)>& middle);
  int Stepper(std::string_view middle);

  void DrawHeader();
  void DrawBody();
  void DrawPerformance();
  void DrawTextureCheck();
  void DrawStreamRetry();
  void DrawModels();
  void DrawNPCs();
  void DrawClips();
  void DrawClipSearch();
  void DrawCamera();
  void DrawInspections();
  void DrawASTCProfile();
  void DrawRegions();
  void DrawCollisions();

  Engine& engine;
  gui::Gui& gui;
  HostWorld& world;
  HostState& host;
  GameCamera& camera;
  UiState& ui;
  ContentViewer& viewer;
  PreviewPerformance& performance;
  TextureUploadCheck& textureCheck;

  bool controlsVisible = true, showNPCChoices = false;
  Vec2 controlsScroll{0, 0};
  float columnWidth = 0;
  float contentHeight = 0;  // height in the last frame
};

}  // namespace orvessa
