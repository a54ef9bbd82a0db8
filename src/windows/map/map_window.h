#pragma once

#include "windows/frame/game_window.h"
#include "windows/map/map_fallback.h"

namespace orvessa {

struct UiState;

// Shows the maps: the full map in its window, and the radar that opens it. If one of them cannot be built of elements,
// it is drawn in immediate mode.
class MapWindow final : public GameWindow {
 public:
  explicit MapWindow(WindowSlot& slot) : GameWindow(slot), map(slot.client) {}

  void BuildRadar(ToolkitUI::Parent hud);
  // Call from OnGui. In the panel's units.
  void DrawFallbacks(gui::Gui& gui, UiState& ui, const Rect& safeArea);

  WorldMiniMap map;

 private:
  void Observe() override;
  void Reset() override;
  WindowFrame Frame() const override;
  void Key(ViewKey&) const override {}
  void Build(const ToolkitWindow& window) override;

  std::string MapTitle() const;
  void KeepTitle(const Ref<Label>& title);

  MapFallback fallback{map};
  bool radarFallsBack = false;
  Ref<Element> emptyBody;  // body of a window whose map is drawn in immediate mode
};

}  // namespace orvessa
