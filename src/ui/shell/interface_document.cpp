/*
 * Builds the shell from its template, finds its layers and connects the panel's input to them. The
 * panel comes first, then the shell, then the layers found in it, and only then events and icons.
 * The pointer gate and ToolkitBlocks both rely on IsInterfaceElement to tell interface from world.
 */
#include "ui/shell/interface_document.h"

#include "engine/device/device.h"
#include "engine/ui/panels.h"
#include "engine/ui/template.h"
#include "measure/perf_flags.h"
#include "protocol/localization.h"
#include "session/client_state.h"
#include "ui/icons/icon_viewport.h"
#include "ui/presses/presses.h"
#include "ui/toolkit/hover_hint.h"

namespace orvessa {
namespace {

constexpr int PanelOrder = 100;

Ref<Element> BuildShell(Panels& panels, const Ref<Element>& panelRoot) {
  const auto layout = panels.LoadTemplate("MobileInterface/Shell");
  const auto theme = panels.LoadSheet("MobileInterface/DefaultRuntimeTheme");
  const auto game = panels.LoadSheet("MobileInterface/Tavrin");
  const auto beforeTheWorld = panels.LoadSheet("MobileInterface/AuthLobby");
  // Checked before anything is attached, so a missing asset leaves no half-styled shell on the
  // panel.
  if (!layout || !theme || !game || !beforeTheWorld)
    throw InvalidOperationError(L::T("Разметка интерфейса отсутствует"));
  panelRoot->AddSheet(theme);  // the lists of drop-downs open beside the shell
  const Ref<Element> shell = layout->CloneInto(panelRoot);
  shell->AddSheet(game);
  shell->AddSheet(beforeTheWorld);
  return shell;
}

}  // namespace

// The factory's callback sets both dirty flags: with `toolkitDirty` alone, UiPass would drop the
// request while only the settings are shown.
InterfaceDocument::InterfaceDocument(Engine& engine, UiState& ui)
    : panel(engine.panels.Open(PanelOrder)),
      root(BuildShell(engine.panels, panel->Root())),
      background(root->Find("#login-background")),
      safe(root->Find("#safe")),
      hud(root->Find("#hud")),
      screen(root->Find("#screen")),
      modal(root->Find("#modal")),
      tooltips(root->Find("#tooltip-layer")),
      version(root->Find<Label>("#auth-version")),
      toolkit(tooltips, [&ui] { ui.toolkitDirty = ui.toolkitUiDirty = true; }) {
  version->SetText("v" + engine.device.facts.appVersion);
  const auto followMasks = [this](std::string_view = {}) { root->ToggleClass("cheap-masks", PerfFlags::cheapMasks); };
  followMasks();
  flagChanges = PerfFlags::Changed().Subscribe(followMasks);
  BindPointerGate();
  BindItemIcons();
  ShowHoverHints(panel);
  safe->On<GeometryChanged>([this] { KeepFocusedFieldInView(); });
}

void InterfaceDocument::BindPointerGate() {
  const Ref<Element> top = panel->Root();
  top->On<PointerDown>(
      [this](PointerDown& event) {
        // An ignored press has another target than the element that was hit.
        if (IsInterfaceElement(panel->Pick(event.position))) pointerGate.Press(event.pointer);
      },
      Phase::TrickleDown);
  GuardPresses(panel);
  // Releases without picking, so a finger that went down on a button and lifts over the world
  // still frees its pointer.
  const auto release = [this](PointerEvent& event) { pointerGate.Release(event.pointer); };
  top->On<PointerUp>(release, Phase::TrickleDown);
  top->On<PointerCancel>(release, Phase::TrickleDown);
}

void InterfaceDocument::BindItemIcons() {
  constexpr int MostIcons = 128;
  constexpr double RefreshSeconds = 0.1;
  // Both closures share the viewport, so it lives as long as either of them.
  const std::shared_ptr<ToolkitViewport> viewport = icons.CreateToolkitViewport(MostIcons);
  toolkit.itemIcon = [viewport](Ref<ui::Image> image, int itemId) { viewport->Bind(image, IconKey::Item(itemId)); };
  root->Every(RefreshSeconds, [viewport] { viewport->Refresh(); });
}

// Called when the safe area has changed: the on-screen keyboard has appeared, or the device was turned.
void InterfaceDocument::KeepFocusedFieldInView() const {
  const Ref<TextField> field = RefAs<TextField>(panel->Focused());
  if (!field) return;
  // The scroll view is looked up only when the callback runs; a field outside one is left where it
  // is.
  field->Next([field] {
    if (const Ref<ScrollView> view = field->Closest<ScrollView>()) view->Reveal(field);
  });
}

// Compares identity, not ancestry: a button inside `hud` counts, `hud` itself does not. A null
// pick, where nothing was hit, is no interface either.
bool InterfaceDocument::IsInterfaceElement(const Ref<Element>& picked) const {
  const std::array bare{panel->Root(), root, background, safe, hud, screen, modal, tooltips};
  return picked && std::ranges::find(bare, picked) == bare.end();
}

// Outside the world every touch is blocked, and so is every touch while a tooltip is open,
// wherever it lands.
bool InterfaceDocument::ToolkitBlocks(const ClientState& client, Vec2 pixels) const {
  return !client.InWorld() || tooltips->Count() > 0 || IsInterfaceElement(panel->Pick(panel->FromScreen(pixels)));
}

}  // namespace orvessa
