#pragma once

#include "windows/frame/game_window.h"
#include "windows/map/map_fallback.h"

namespace orvessa {

struct UiState;

// The maps among the windows: the full map, and the radar that opens it. A form that cannot be built of elements is
// drawn in immediate mode.
class MapWindow final : public GameWindow {
 public:
  explicit MapWindow(WindowSlot& slot) : GameWindow(slot), map(slot.client) {}

  void BuildRadar(ToolkitUI::Parent hud);
  // From OnGui, in the panel's units.
  void DrawFallbacks(gui::Gui& gui, UiState& ui, const Rect& safeArea);

  WorldMiniMap map;

 private:
  void Observe() override { map.Update(); }
  void Reset() override;
  WindowFrame Frame() const override;
  void Key(ViewKey&) const override {}
  void Build(const ToolkitWindow& window) override;

  std::string MapTitle() const;
  void KeepTitle(const Ref<Label>& title);

  MapFallback fallback{map};
  bool radarFallsBack = false;
  Ref<Element> emptyBody;  // of a window whose map has fallen back
};

}  // namespace orvessa
