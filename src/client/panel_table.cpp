#include "client/panel_table.h"

#include "client/client_features.h"
#include "inventory/character/character_page.h"
#include "inventory/skills/skills_page.h"
#include "controls/control_features.h"
#include "inventory/shortcuts/assignment_page.h"
#include "inventory/items/items_page.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "services/henna/henna_window.h"
#include "windows/game_windows.h"

namespace orvessa {

void AddPanelPages(ClientFeatures& features) {
  InventorySkillsPanel& panel = *features.panel;
  panel.Join(features.packets, features.uiPass);

  const MainHennaState& hennas = features.windows->Get<HennaWindow>().store;
  panel.Add<ItemsPage>(PanelTab::Inventory, hennas);
  panel.Add<ItemsPage>(PanelTab::Character, hennas);
  panel.Add<SkillsPage>(PanelTab::Skills);
  panel.Add<CharacterPage>(PanelTab::CharacterStats);

  Shortcuts& shortcuts = panel.shortcuts;
  auto& assignment = panel.Add<AssignmentPage>(PanelTab::Shortcuts, shortcuts);
  panel.slot.placeOnBar = std::bind_front(&AssignmentPage::Place, &assignment);
  shortcuts.chooseFor = std::bind_front(&AssignmentPage::ChooseFor, &assignment);

  ControlFeatures& controls = *features.controls;
  shortcuts.GroundSkillAim = std::bind_front(&GroundAim::BeginGroundAim, &controls.aim);
  shortcuts.ForceAttack = [&controls] { return controls.combat.forceAttack; };
  controls.aim.closeSkillsPanel = [&panel] { panel.Close(); };
}

}  // namespace orvessa
