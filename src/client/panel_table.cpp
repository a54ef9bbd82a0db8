#include "client/panel_table.h"

#include "client/client_features.h"
#include "inventory/character/character_page.h"
#include "inventory/skills/skills_page.h"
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
}

}  // namespace orvessa
