/*
 * Fills the inventory panel with its pages and ties panel, windows, controls and lobby together
 * through callbacks. The panel, the windows and the controls must exist beforehand, since they are
 * dereferenced without a check. The callbacks bound to pages, windows, the aim or the panel hold
 * plain pointers or references, so those objects must live for as long as the callbacks can be
 * called.
 */
#include "client/panel_table.h"

#include "client/client_features.h"
#include "controls/control_features.h"
#include "inventory/actions/actions_page.h"
#include "inventory/character/character_page.h"
#include "inventory/items/items_page.h"
#include "inventory/macros/macros_page.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "inventory/panel/menu_page.h"
#include "inventory/ring/ring_page.h"
#include "inventory/shortcuts/assignment_page.h"
#include "inventory/skills/skills_page.h"
#include "inventory/supplies/supplies_page.h"
#include "services/auto_peel/auto_peel_window.h"
#include "services/henna/henna_window.h"
#include "services/skill_enchant/skill_enchant_window.h"
#include "windows/game_windows.h"

namespace orvessa {

void AddPanelPages(ClientFeatures& features) {
  InventorySkillsPanel& panel = *features.panel;
  panel.Join(features.packets, features.uiPass);

  const HennaStore& hennas = features.windows->Get<HennaWindow>().store;
  // Both item tabs use the same page type and read the same henna store.
  panel.Add<ItemsPage>(PanelTab::Inventory, hennas);
  panel.Add<ItemsPage>(PanelTab::Character, hennas);
  auto& skills = panel.Add<SkillsPage>(PanelTab::Skills);
  panel.Add<CharacterPage>(PanelTab::CharacterStats);
  panel.Add<ActionsPage>(PanelTab::Actions, panel.actions);
  panel.Add<MacrosPage>(PanelTab::Macros, panel.macros);
  panel.Add<SuppliesPage>(PanelTab::Supplies, panel.supplies);
  panel.Add<RingPage>(PanelTab::CombatRing, panel.ring, panel.actions);
  panel.Add<MenuPage>(PanelTab::Menu, panel.ring);

  // The window is looked up now and its address bound, so a later call needs no search.
  panel.slot.openItemAutoPeel =
      std::bind_front(&AutoPeelWindow::OpenItemAutoPeel, &features.windows->Get<AutoPeelWindow>());
  skills.openSkillEnchantment = [&panel,
                                 &window = features.windows->Get<SkillEnchantWindow>()](const KnownSkill& skill) {
    // The panel closes first; the result of opening the window then goes back to the page.
    panel.Close();
    return window.OpenSkillEnchantment(skill);
  };

  Shortcuts& shortcuts = panel.shortcuts;
  // Kept as a reference because two hooks lead to this one page: the slot places through it, and
  // the shortcuts choose through it.
  auto& assignment = panel.Add<AssignmentPage>(PanelTab::Shortcuts, shortcuts, panel.actions, panel.ring);
  panel.slot.placeOnBar = std::bind_front(&AssignmentPage::Place, &assignment);
  shortcuts.chooseFor = std::bind_front(&AssignmentPage::ChooseFor, &assignment);

  ControlFeatures& controls = *features.controls;
  shortcuts.groundSkillAim = std::bind_front(&GroundAim::BeginGroundAim, &controls.aim);
  // Movement and aim receive callbacks into the panel: one cancels a macro, the other closes the
  // panel.
  controls.movement.hooks.cancelMacro = [&panel] { panel.macros.CancelMacro(); };
  // A plain function without a bound object, so this hook puts no demand on any lifetime.
  features.lobby.characterCreated = CombatRingLayout::MarkCreated;
  controls.aim.closeSkillsPanel = [&panel] { panel.Close(); };
}

}  // namespace orvessa
