#include "hud/hud_layer.h"

#include "engine/device/device.h"
#include "engine/ui/back.h"
#include "measure/game_performance.h"
#include "measure/run_step.h"
#include "protocol/localization.h"
#include "settings/controls/control_settings.h"
#include "state/combat/combat_store.h"

namespace orvessa {

HudLayer::HudLayer(const HudContext& context) : c(context) {
  c.document.hud->LeaveKeys();  // the HUD leaves keys to the world
  presses = c.document.panel->Root()->Listen<PointerDown>(
      [this](PointerDown& press) {
        if (menu && !menu->Owns(press.target)) menu->SetOpen(false);
      },
      Phase::TrickleDown);
  // Back closes the menu, or leaves the line that is being typed.
  backs = c.document.hud->Listen<Back>([this](Back& event) {
    const Ref<Element>& focused = c.document.panel->Focused();
    if (menu && menu->IsOpen()) {
      menu->SetOpen(false);
    } else if (c.document.hud->Contains(focused)) {
      focused->Blur();
    } else {
      return;
    }
    event.Stop();
  });
}

bool HudLayer::Wanted() const {
  const OpenInterface& open = c.ui.open;
  return c.client.InWorld() && !c.client.reconnecting && !open.inventoryPanel && !open.gameWindow &&
         !open.worldActions && !open.automationWindow && !open.exitWindow;
}

std::int64_t HudLayer::Key() {
  if (!Wanted()) return scope.Sum();
  const DeviceFacts& facts = c.engine.device.facts;
  const auto& combat = c.Stores().combat;
  ownersKey.Add(combat ? combat->Identity() : nullptr);
  skinKey.Add(c.hud.skin);
  stateKey.Add(L::Revision(), display.Key());
  stateKey.Add(c.Stores().world.PlayerId(), c.Player() != nullptr, ControlSettings::leftHanded());
  stateKey.Add(facts.width, facts.height, facts.safeArea.width, facts.safeArea.height, c.document.panel->Scale());
  for (const auto& [order, block] : blocks) {
    if (block.key) RunStep(block.name, [&] { block.key(blocksKey); }, InterfaceArea);
  }
  scope = {ownersKey.Finish(), skinKey.Finish(), stateKey.Finish(), blocksKey.Finish()};
  return scope.Sum();
}

bool HudLayer::HudLayerReusable(bool plainDirty) {
  const auto decide = [this](std::string_view why, bool reusable) {
    decision = why;
    return reusable;
  };
  const OpenInterface& open = c.ui.open;
  if (!built) return decide("not-built", false);
  if (!c.client.InWorld() || c.client.reconnecting) return decide("outside-world", false);
  if (open.hudEditor) return decide("editor", false);
  if (plainDirty) return decide("plain-dirty", false);
  if (open.inventoryPanel || open.worldActions || open.automationWindow) return decide("bag/death/automation", false);
  if (!Wanted()) return decide("kept-hidden", true);
  if (!hidden) return decide("shown-changed", false);
  if (!c.document.hud->Find("#hud-chat")) return decide("chat-unbound", false);
  if (scope.owners != builtScope.owners) return decide("scope owners", false);
  if (scope.skin != builtScope.skin) return decide("scope skin", false);
  if (scope.state != builtScope.state) return decide("scope state", false);
  if (scope.blocks != builtScope.blocks) return decide("scope windows", false);
  return decide("reused", true);
}

bool HudLayer::Rebuild(bool plainDirty) {
  const Ref<Element>& layer = c.document.hud;
  const bool reusable = HudLayerReusable(plainDirty);
  hidden = reusable && !Wanted();
  layer->Show(!hidden);
  if (reusable) {
    GamePerformance::Increment(hidden ? "UI.HudRetained" : "UI.HudReused");
    return false;
  }
  if (std::exchange(built, false)) layer->Clear();
  if (Wanted()) Build();
  return built;
}

void HudLayer::Build() {
  ++builds;
  built = true;
  builtScope = scope;
  menuState.Follow(c.Stores().world.PlayerId());
  HudPlaces places{c.document.hud, {}};
  const auto buildBetween = [&](HudOrder first, HudOrder last) {
    for (auto at = blocks.lower_bound(first); at != blocks.upper_bound(last); ++at)
      RunStep(at->second.name, [&] { at->second.build(places); }, InterfaceArea);
  };
  display.Begin();
  buildBetween(HudOrder::Hero, HudOrder::Party);
  places.toolbar = menu = places.layer->Add<GlobalMenuBar>(menuState);
  buildBetween(HudOrder::Toolbar, HudOrder::Windows);
  menu->Distribute();
  menu->changed = [this] { c.ui.toolkitDirty = true; };
  buildBetween(HudOrder::QuickRow, HudOrder::Fishing);
  display.End();
  menu->Raise();
}

}  // namespace orvessa
