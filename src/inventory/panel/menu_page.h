#pragma once

#include "inventory/panel/panel_page.h"

namespace orvessa {

class CombatRingButtons;

// Menu with every page of the panel and every window of the game. Missing ones are disabled.
class MenuPage final : public PanelPage {
 public:
  MenuPage(PanelSlot& slot, CombatRingButtons& ring) : PanelPage(slot), ring(ring) {}

 private:
  WindowFrame Frame() const override;
  void Key(ViewKey&) const override {}
  void Build(const ToolkitWindow& window) override;

  void AddPage(ToolkitUI::Parent grid, std::string_view label, PanelTab tab);
  void AddWindow(ToolkitUI::Parent grid, std::string_view label, GameWindowKind kind);
  void AddTrade(ToolkitUI::Parent grid);

  CombatRingButtons& ring;
};

}  // namespace orvessa
