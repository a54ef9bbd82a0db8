// Keeps the densest pages of the inventory panel and the windows of auto-hunt in build/pictures, for people to look at.
#include "inventory/auto_hunt/auto_hunt_features.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "sample_game/skills.h"
#include "sandbox/packets/inventory_packets.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

// Page names each picture after its tab, so a tab pictured twice in one test would use the same
// name again.
struct InventoryPictures : testing::Test {
  void Page(PanelTab tab) {
    panel.Show(tab);
    rig.Picture(Concat("panel-", NameOf(tab)));
  }

  WindowRig rig{{.graphics = Graphics::Offscreen}};
  // Refers into the rig, so it must be declared after it.
  InventorySkillsPanel& panel = *rig.features.panel;
};

TEST_F(InventoryPictures, Pages) {
  for (const char* command : {"everything", "wear 9102", "give 1467 4200"}) rig.Command(command);
  rig.Receive(
      packets::MacroSaved({.id = 5,
                           .name = "Волк",
                           .acronym = "ВЛК",
                           .commands = {{.entry = 1, .text = "/target Волк"}, {.entry = 2, .text = "/attack"}}}));

  panel.ring.Ring()->Set(1, {CombatRingKind::Skill, sample::skill::Strike});
  panel.ring.Ring()->Set(2, {CombatRingKind::Item, 1539});
  panel.ring.OpenCombatRing(1);
  using enum PanelTab;
  for (const PanelTab tab : {CombatRing, Supplies, Inventory}) Page(tab);
  // Shown once ahead of Page, because the macro received above has to be tapped before the picture
  // is taken.
  panel.Show(Macros);
  rig.Settle();
  rig.Tap("#macro-5");
  Page(Macros);
}

TEST_F(InventoryPictures, AutoHunt) {
  AutoHuntFeatures& features = *rig.features.autoHunt;
  features.window.OpenAutomation();
  rig.Picture("auto-hunt");
  // This only queues the change. The loop below lets time pass until no rule is pending, so that
  // the picture shows the settled state.
  features.rules.QueueAutoSwitch(sample::skill::Heal, true);
  features.rulesWindow.OpenAutoRules(sample::skill::Heal, AutoHuntRulesWindow::Conditions);
  // The scale shrinks with the size: 1280 by 720 times 0.125 is 160 by 90, so the layout has the
  // same room as at full size.
  rig.Resize(160, 90, 0.125f);  // small, because many frames follow
  while (features.rules.AutoRulePending() > 0) rig.Advance(0.25);
  // Back to full size before the tap and the pictures, with time to settle into it.
  rig.Resize(1280, 720, 1);
  rig.Settle();
  rig.Tap("#auto-rules-mp-3");
  rig.Picture("auto-hunt-rule");
  rig.Tap("Профили");
  rig.Type("#auto-profile-name", "Волки");
  rig.Tap("#auto-profile-save");
  rig.Picture("auto-hunt-profiles");
}

}  // namespace
}  // namespace orvessa
