#include "hud/hud_layer.h"

#include "engine/ui/panels.h"
#include "measure/run_step.h"
#include "protocol/localization.h"
#include "session/client_state.h"
#include "ui/shell/interface_document.h"
#include "ui/toolkit/toolkit_decoration.h"

namespace orvessa {

HudLayer::HudLayer(Engine& engine, ClientState& client, UiState& ui, InterfaceDocument& document)
    : client(client), ui(ui), document(document) {
  if (const auto sheet = engine.panels.LoadSheet("MobileInterface/Hud")) document.hud->AddSheet(sheet);
  presses = document.panel->Root()->Listen<PointerDown>(
      [this](PointerDown& press) {
        if (!menu.Owns(press.target)) menu.SetOpen(false);
      },
      Phase::TrickleDown);
}

bool HudLayer::Shown() const {
  return client.InWorld() && !ui.open.CoversWorld() && !client.reconnecting && !ui.exitOpen && !ui.closeGamePrompt;
}

void HudLayer::Update() {
  if (!client.InWorld() && builtFor) {
    builtFor.reset();
    document.hud->Clear();
  }
  if (const bool hide = builtFor && !Shown(); std::exchange(hidden, hide) != hide) document.hud->Show(!hide);
  if (!Shown()) return;
  const std::int64_t wanted = Key();
  if (builtFor == wanted) return;
  builtFor = wanted;
  Build();
}

std::int64_t HudLayer::Key() {
  key.Add(client.stores.world.PlayerId(), L::Revision(), display.Key());
  for (const HudBlock& block : blocks) {
    if (block.key) RunStep(block.name, [&] { block.key(key); }, InterfaceArea);
  }
  return key.Finish();
}

void HudLayer::Build() {
  ++builds;
  const Ref<Element>& layer = document.hud;
  layer->Clear();
  menu.Follow(client.stores.world.PlayerId());
  const HudPlaces places{layer, ToolkitUI::Ignored(ToolkitUI::Box(layer, "hud-column")), menu.Begin(layer)};
  display.Begin();
  for (const HudBlock& block : blocks) RunStep(block.name, [&] { block.build(places); }, InterfaceArea);
  display.End();
  menu.Distribute();
  ToolkitDecoration::SetSurfaceOpacity(document.root, ui.surfaceOpacity, true);
}

}  // namespace orvessa
