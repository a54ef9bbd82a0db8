#include "client/wiring/hud.h"

#include "client/client_features.h"
#include "controls/control_features.h"
#include "hud/combat/combat_hud.h"
#include "hud/hero/hero_card.h"
#include "hud/hud_features.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "protocol/localization.h"
#include "settings/controls/control_settings.h"
#include "windows/game_windows.h"

namespace orvessa {
namespace {

HudBlock Hero(ClientFeatures& f) {
  return {"hero card", [&f](const HudPlaces& places) {
            BuildConnectionNotice(places.layer, f.client);
            BuildHeroCard(places.column, f.document.toolkit, f.client,
                          [&f] { f.controls->combat.Select(f.client.stores.world.PlayerId()); });
          }};
}

HudBlock Windows(ClientFeatures& f) {
  return {"blocks of the windows",
          [&f](const HudPlaces& places) {
            f.windows->BuildHud(places.layer, places.toolbar);
            for (const char* selector : {"#hud-system-log", "#hud-chat"}) {
              if (const Ref<Element> block = places.layer->Find(selector))
                places.column->Insert(places.column->Count(), block->Remove());
            }
          },
          [&f](ViewKey& key) { key.Add(f.windows->HudScopeKey()); }};
}

HudBlock PanelBlocks(InventorySkillsPanel& panel) {
  return {"shortcuts and the panel's buttons",
          [&panel](const HudPlaces& places) {
            GlobalMenuBar::AddButton(places.toolbar, "hud-bag", "bag", L::T("Инвентарь"),
                                     [&panel] { panel.Open(PanelTab::Inventory); });
            GlobalMenuBar::AddButton(places.toolbar, "hud-book", "book", L::T("Навыки"),
                                     [&panel] { panel.Open(PanelTab::Skills); });
            GlobalMenuBar::AddButton(places.toolbar, "hud-stats", "crest", L::T("Персонаж"),
                                     [&panel] { panel.Open(PanelTab::CharacterStats); });
            panel.shortcuts.Build(places.layer);
          },
          [&panel](ViewKey& key) { panel.shortcuts.Key(key); }};
}

HudBlock Joystick(HudJoystickView& view) {
  return {"joystick",
          [&view](const HudPlaces& places) {
            view.Build(places.layer, ControlSettings::leftHanded(), ControlSettings::joystickSize());
          },
          [](ViewKey& key) { key.Add(ControlSettings::leftHanded(), ControlSettings::joystickSize()); }};
}

}  // namespace

void WireHud(ClientFeatures& f) {
  f.hud = std::make_unique<HudFeatures>(f.engine, f.client, f.ui, f.document);
  HudFeatures& hud = *f.hud;
  hud.layer.blocks = {
      Hero(f),
      Windows(f),
      PanelBlocks(*f.panel),
      Joystick(hud.joystick),
      {"force attack", [&f](const HudPlaces& places) { f.combatHud->BuildForceAttackToolbarButton(places.toolbar); }},
      {"exit button", [&f](const HudPlaces&) { f.exit.BuildExitButton(); }},
  };
  f.uiPass.updaters.push_back({"HUD layer", [&] { hud.layer.Update(); }});
  f.uiPass.updaters.push_back({"joystick", [&] {
                                 hud.joystick.Update(f.controls->movement.state.joystick);
                                 f.ui.joystickArea = hud.layer.Shown() ? hud.joystick.Area() : Rect{};
                               }});
}

}  // namespace orvessa
