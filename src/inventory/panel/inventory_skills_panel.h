#pragma once

#include <map>
#include <memory>

#include "inventory/actions/panel_actions.h"
#include "inventory/macros/macro_runner.h"
#include "inventory/panel/panel_page.h"
#include "inventory/ring/combat_ring_buttons.h"
#include "inventory/shortcuts/shortcuts.h"
#include "inventory/supplies/auto_supplies.h"

namespace orvessa {

class UiPass;

// The only panel for the character's own things. It does not depend on its pages; client/panel_table.cpp adds them.
// Main thread.
class InventorySkillsPanel final : public MainTasks {
 public:
  InventorySkillsPanel(WindowSlot& windows, UiState& ui) : slot(*this, windows, ui), ui(ui) {}
  ~InventorySkillsPanel() { StopAll(); }

  template <class P, class... A>
  P& Add(PanelTab place, A&&... helpers) {
    auto page = std::make_unique<P>(slot, std::forward<A>(helpers)...);
    return static_cast<P&>(*(pages[place] = std::move(page)));
  }
  template <class P>
  P& Get(PanelTab place) const {
    return dynamic_cast<P&>(*pages.at(place));
  }
  void Join(PacketChain& packets, UiPass& uiPass);

  PanelTab Tab() const { return tab; }
  bool IsOpen() const { return tab != PanelTab::Closed; }
  // Without this page no button for it is needed, and opening it does nothing.
  bool Has(PanelTab place) const { return pages.contains(place); }
  // Opening the page that is already open closes the panel.
  void Open(PanelTab place) { Show(place == tab ? PanelTab::Closed : place); }
  void Show(PanelTab place);
  void Close() { Show(PanelTab::Closed); }
  Task<> Run(PanelSlot::Command command, std::function<void()> whenSent);
  // Opens the page with this name, for a button of the HUD.
  void OpenHudTab(std::string_view name);
  void BuildToolbar(ToolkitUI::Parent toolbar);
  // Once a frame in the world.
  void Observe();
  // Call when the app goes to the background, and when it comes back.
  void Pause() { macros.CancelMacro(); }
  // After a disconnect.
  void Reset();

  PanelSlot slot;
  // These work while the panel is closed.
  PanelActions actions{slot};
  MacroRunner macros{slot, actions};
  AutoSupplies supplies{slot};
  Shortcuts shortcuts{slot, actions, macros, supplies};
  CombatRingButtons ring{slot, shortcuts};

 private:
  void StopAll();
  std::int64_t ToolkitKey();
  void BuildToolkit(ToolkitUI::Parent layer);

  UiState& ui;
  std::map<PanelTab, std::unique_ptr<PanelPage>> pages;
  PanelTab tab = PanelTab::Closed;
  ViewKey key;
};

}  // namespace orvessa
