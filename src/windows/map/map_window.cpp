/*
 * Connects the maps with the window system and chooses how each is drawn. BuildRadar and Build try
 * the element views first and note a failure in `radarFallsBack` or `emptyBody`. DrawFallbacks
 * reads these notes on each call and paints only what is missing. Both ways share one `map`, which
 * Observe updates.
 */
#include "windows/map/map_window.h"

#include "engine/engine.h"
#include "engine/gui/gui.h"
#include "engine/ui/panels.h"
#include "protocol/localization.h"
#include "ui/ui_state.h"
#include "windows/map/atlas_view.h"

namespace orvessa {
namespace {

constexpr double TitleSeconds = 0.25;

// Returns null if the view cannot be built, and logs the reason.
template <class View>
Ref<Element> TryBuild(ToolkitUI::Parent parent, WorldMiniMap& map) {
  Ref<Element> view;
  LogFailure("OVWorldMap view unavailable", [&] {
    const auto sheet = Engine::Current().panels.LoadSheet("MobileInterface/WorldMap");
    // Checked before the view is added, so a missing sheet leaves the parent without a
    // half-finished child.
    if (!sheet) throw InvalidOperationError("The style sheet of the maps is missing");
    view = parent->Add<View>(map);
    view->AddSheet(sheet);
  });
  return view;
}

}  // namespace

void MapWindow::BuildRadar(ToolkitUI::Parent hud) {
  const Ref<Element> radar = TryBuild<RadarView>(hud, map);
  radarFallsBack = !radar;
  if (!radar) return;
  radar->tooltip = L::T("Открыть карту");
  radar->On<Click>([this] { slot.Open(GameWindowKind::Map); });
}

void MapWindow::Observe() {
  // Behind a question, the full map counts as shown, so that it keeps its place and the objective that it follows.
  if (slot.IsOpen(GameWindowKind::Map) && slot.Window() != GameWindowKind::Map) map.atlas.drawnAt = Now();
  map.Update();
}

void MapWindow::Reset() {
  map.Reset();
  // Keeps the immediate radar away until BuildRadar has failed again.
  radarFallsBack = false;
}

std::string MapWindow::MapTitle() const {
  const std::string title = map.AtlasShowsWorld() ? L::T("Карта") : L::F("Карта  ·  {0}", map.ActiveMap().Title());
  const int minute = Stores().world.GameMinuteOfDay();
  // A negative minute leaves the time out; 125 is shown as 02:05.
  return minute < 0 ? title : L::F("{0}  ·  Время {1:D2}:{2:D2}", title, minute / 60, minute % 60);
}

WindowFrame MapWindow::Frame() const {
  return {.title = MapTitle(), .maxWidth = 1200, .heightPercent = 92, .footer = false};
}

void MapWindow::Build(const ToolkitWindow& window) {
  KeepTitle(window.header->Find<Label>(".modal-title"));
  window.body->Set(style::Padding, 0);
  // A successful build also clears the body remembered from an earlier failure.
  emptyBody = TryBuild<AtlasView>(window.body, map) ? nullptr : window.body;
}

void MapWindow::KeepTitle(const Ref<Label>& title) {
  // The title depends on these values; comparing them, with the map by its address, avoids
  // composing the text at every tick.
  const auto source = [this] {
    return std::tuple(Stores().world.GameMinuteOfDay(), map.AtlasShowsWorld(), &map.ActiveMap());
  };
  title->Every(TitleSeconds, [this, title, source, shown = source()]() mutable {
    if (std::exchange(shown, source()) != source()) title->SetText(MapTitle());
  });
}

void MapWindow::DrawFallbacks(gui::Gui& gui, UiState& ui, const Rect& safeArea) {
  // Cleared before the early returns, so that no area stays reserved when the radar is not drawn.
  ui.interfaceAreas.all[InterfaceAreas::Map] = {};
  if (!map.Active()) return;
  if (emptyBody) fallback.DrawFullAtlas(gui, emptyBody->PanelRect());
  // The radar is left out while an open window covers the world, but the full map above is drawn
  // regardless.
  if (!radarFallsBack || ui.open.CoversWorld()) return;
  const Rect rect = MapFallback::PreviewLayout(safeArea);
  ui.interfaceAreas.Cover(InterfaceAreas::Map, rect, gui.scale);
  if (fallback.DrawPreview(gui, rect)) slot.Open(GameWindowKind::Map);
}

}  // namespace orvessa
