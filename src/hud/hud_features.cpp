#include "hud/hud_features.h"

#include "controls/control_features.h"
#include "data/tables/action_catalog.h"
#include "hud/actions/action_buttons.h"
#include "hud/actions/action_panel.h"
#include "hud/actions/basic_actions.h"
#include "hud/actions/couple_invitation.h"
#include "hud/editor/hud_editor.h"
#include "hud/hero/effects_strip.h"
#include "hud/hero/hero_card.h"
#include "hud/hero/pet_card.h"
#include "hud/hud_skinning.h"
#include "hud/hud_targeting.h"
#include "hud/joystick/hud_joystick.h"
#include "hud/party/party_list.h"
#include "hud/status/death_banner.h"
#include "hud/status/idle_watch.h"
#include "hud/status/screen_messages.h"
#include "hud/status/status_strip.h"
#include "hud/status/zone_label.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "ui/auth/social_links.h"
#include "ui/shell/ui_pass.h"
#include "windows/game_windows.h"

namespace orvessa {

struct HudFeatures::Parts {
  const HudContext& c;
  MobileJoystick& stick;

  HudArrangement arrangement{c};
  HudJoystick joystick{c, stick};
  HudSkinning skinning{c, joystick};
  HudEditor editor{c, arrangement};

  HudTargeting targeting{c};
  ScreenMessages messages{c};
  BasicActions actions{c, messages};
  ActionButtons buttons{c};
  ActionPanel actionPanel{c};
  CoupleInvitation couple{c};

  HeroCard hero{c, targeting};
  PetCard pet{c, targeting, actions, buttons};
  PartyList party{c, targeting};

  StatusStrip status{c};
  IdleWatch idleness{c};
  DeathBanner deathBanner{c};
};

HudFeatures::HudFeatures(ControlFeatures& controls, GameWindows& windows, InventorySkillsPanel& panel)
    : state(controls.movement.ui),
      context{controls.movement, state, controls.combat, windows, panel},
      parts(new Parts{context, controls.movement.state.joystick}) {
  AddBlocks();
  InitializeActions();
}

HudFeatures::~HudFeatures() { context.document.hud->Clear(); }

HudSkinning& HudFeatures::Skinning() const { return parts->skinning; }
HudEdit& HudFeatures::Editing() const { return parts->editor.edit; }
BasicActions& HudFeatures::Actions() const { return parts->actions; }
ActionButtons& HudFeatures::Buttons() const { return parts->buttons; }
PetCard& HudFeatures::Pet() const { return parts->pet; }
IdleWatch& HudFeatures::Idleness() const { return parts->idleness; }

void HudFeatures::AddBlocks() {
  using At = const HudPlaces&;
  const HudContext& c = context;
  Parts& p = *parts;
  const auto hero = [&](At at) {
    const Ref<Element> card = p.hero.Build(at.layer);
    BuildPlayerEffects(c, card);
    // A low screen has no room for the pet's card below the hero.
    p.pet.BuildPetHud(c.document.root->HasClass("low") ? at.layer : card);
  };
  layer.Add(HudOrder::Hero, {"hero card", hero});
  layer.Add(HudOrder::Party, {"party", [&](At at) { p.party.BuildPartyHud(at.layer); }});
  layer.Add(HudOrder::Toolbar, {"links", [](At at) { SocialLinks::BuildMenuButtons(at.toolbar); }});
  layer.Add(HudOrder::Windows, {"blocks of the windows", [&](At at) { c.windows.BuildHud(at.layer, at.toolbar); },
                                [&](ViewKey& key) { key.Add(c.windows.HudScopeKey()); }});
  layer.Add(HudOrder::QuickRow, {"quick buttons", [](At at) { at.toolbar->BuildQuickBlocks(at.layer); }});
  layer.Add(HudOrder::Status, {"status strip", [&](At at) { p.status.BuildStatusStrip(at.layer); }});
  layer.Add(HudOrder::Zone, {"zone", [&](At at) { BuildCompassZone(at.layer, c.Stores().compassZone); }});
  layer.Add(HudOrder::ActionPanel, {"action panel", [&](At at) { p.actionPanel.BuildHudActionPanel(at.layer); }});
}

// Connects the inventory panel to the HUD.
void HudFeatures::InitializeActions() {
  const HudContext& c = context;
  Parts& p = *parts;
  c.panel.actions.actionRequested = [&](int id) { return p.actions.ExecuteBasicAction(id); };
  c.panel.actions.actionSupported = [&](int id) { return p.actions.IsActionSupported(id); };
  c.panel.actions.hasServitor = [&] { return c.Stores().world.pet.Active(); };
  c.panel.actions.servitorActionAllowed = [&](int id) {
    return SummonActionCatalog::Allowed(id, p.pet.OwnSummonTemplate());
  };
  c.panel.slot.forceAttack = [&] { return c.combat.forceAttack; };
  c.panel.slot.openHudEditor = [&] { p.editor.edit.OpenHudEditor(); };
}

void HudFeatures::Join(PacketChain& packets, UiPass& uiPass) {
  Parts& p = *parts;
  packets.Set(PacketConsumer::CoupleAction,
              [&](const WorldPacket& packet) { return p.couple.ApplyCoupleActionPacket(packet.bytes); });

  uiPass.frameRateCap = [&] { return p.idleness.IdleFrameRateCap(); };
  uiPass.updaters.insert(uiPass.updaters.end(), {{"HUD editor", [&] { p.editor.Observe(); }},
                                                 {"couple invitation", [&] { p.couple.Observe(); }},
                                                 {"hotkeys", [&] { p.actions.UpdateActionHotkeys(); }},
                                                 {"action drag", [&] { p.buttons.UpdateActionDrag(); }},
                                                 {"frame counter", [&] { p.status.UpdateFpsCounter(); }},
                                                 {"screen messages", [&] { p.messages.Update(); }},
                                                 {"death banner", [&] { p.deathBanner.UpdateDeathBanner(); }}});
  uiPass.placers.push_back({"joystick", [&] { p.joystick.UpdateHudJoystick(); }});

  uiPass.AddKey("hudKey", [this] { return layer.Key(); });
  uiPass.urgentKey = [this] { return context.Stores().inventorySkills.ShortcutsRevision(); };
  uiPass.settingsOnly = [this, &p] {
    return context.panel.Tab() == PanelTab::Settings && !p.couple.CoupleActionPending();
  };
  uiPass.rebuildHud = [this, &p](bool plainDirty) {
    if (layer.Rebuild(plainDirty)) p.arrangement.Watch();
    p.arrangement.ArrangeToolkitHud();
    p.editor.RebuildHudEditLayer();
  };
  // Inserted first, so that the dialogs for leaving the world lie above it.
  uiPass.modals.insert(uiPass.modals.begin(),
                       {"couple invitation", [&] { return p.couple.CoupleActionPending(); },
                        [&](const Ref<Element>& modal) { p.couple.BuildCoupleActionInvitation(modal); }});
}

void HudFeatures::Reset() {
  parts->targeting.Reset();
  parts->actions.StopTasks();
  parts->actionPanel.StopTasks();
  parts->couple.Reset();
  parts->pet.shots.StopTasks();
  parts->party.Reset();
}

}  // namespace orvessa
