#include "hud/hud_features.h"

#include "controls/control_features.h"
#include "hud/arrangement/hud_arrangement.h"
#include "hud/hero/hero_card.h"
#include "hud/hud_skinning.h"
#include "hud/joystick/hud_joystick.h"
#include "ui/auth/social_links.h"
#include "ui/shell/ui_pass.h"
#include "windows/game_windows.h"

namespace orvessa {

HudFeatures::HudFeatures(ControlFeatures& controls, GameWindows& windows, InventorySkillsPanel& panel)
    : state(controls.movement.ui),
      context{controls.movement, state, controls.combat, windows, panel},
      arrangement(std::make_unique<HudArrangement>(context)),
      joystick(std::make_unique<HudJoystick>(context, controls.movement.state.joystick)),
      skinning(std::make_unique<HudSkinning>(context, *joystick)) {
  AddBlocks();
}

HudFeatures::~HudFeatures() { context.document.hud->Clear(); }

void HudFeatures::AddBlocks() {
  const HudContext& c = context;
  layer.Add(HudOrder::Hero, {"hero card", [&c](const HudPlaces& places) {
                               BuildConnectionNotice(places.layer, c.client);
                               BuildHeroCard(places.layer, c.Toolkit(), c.client,
                                             [&c] { c.combat.Select(c.Stores().world.PlayerId()); });
                             }});
  layer.Add(HudOrder::Toolbar,
            {"links", [](const HudPlaces& places) { SocialLinks::BuildMenuButtons(places.toolbar); }});
  layer.Add(HudOrder::Windows, {"blocks of the windows",
                                [&c](const HudPlaces& places) { c.windows.BuildHud(places.layer, places.toolbar); },
                                [&c](ViewKey& key) { key.Add(c.windows.HudScopeKey()); }});
  layer.Add(HudOrder::QuickRow,
            {"quick buttons", [](const HudPlaces& places) { places.toolbar->BuildQuickBlocks(places.layer); }});
}

void HudFeatures::Join(PacketChain&, UiPass& uiPass) {
  uiPass.AddKey("hudKey", [this] { return layer.Key(); });
  uiPass.urgentKey = [this] { return context.Stores().inventorySkills.ShortcutsRevision(); };
  uiPass.rebuildHud = [this](bool plainDirty) {
    const int before = layer.BuildCount();
    layer.Rebuild(plainDirty);
    if (layer.BuildCount() != before) arrangement->Watch();
  };
  uiPass.placers.push_back({"joystick", [this] { joystick->UpdateHudJoystick(); }});
}

}  // namespace orvessa
