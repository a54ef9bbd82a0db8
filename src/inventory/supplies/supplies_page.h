#pragma once

#include "inventory/supplies/auto_supplies.h"
#include "windows/shared/pager.h"

namespace orvessa {

// Page on which the player chooses the item and the threshold of each kind of supply, and switches it on.
class SuppliesPage final : public PanelPage {
 public:
  SuppliesPage(PanelSlot& slot, AutoSupplies& supplies) : PanelPage(slot), supplies(supplies) {}

 private:
  static constexpr int ChoicesOnPage = 24;

  void Open() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return supplies.notice; }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  void BuildCurrent(ToolkitUI::Parent card, SupplyMode mode);
  void BuildThreshold(ToolkitUI::Parent card, SupplyMode mode);
  void BuildWeapon(ToolkitUI::Parent card);
  void BuildChoices(ToolkitUI::Parent list, SupplyMode mode);
  void BuildChoice(ToolkitUI::Parent list, SupplyMode mode, const InventoryItem& item);

  AutoSupplies& supplies;
  Paging paging{.size = ChoicesOnPage};
  std::optional<int> threshold;  // position of the slider, if the player has moved it
};

}  // namespace orvessa
