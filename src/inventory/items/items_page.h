#pragma once

#include "inventory/items/bag_rules.h"
#include "inventory/panel/panel_page.h"
#include "windows/shared/cell_grid.h"

namespace orvessa {

class HennaStore;

// Shows the worn items beside the bag. As the tab Character it also shows the character.
class ItemsPage final : public PanelPage {
 public:
  ItemsPage(PanelSlot& slot, const HennaStore& hennas) : PanelPage(slot), hennas(hennas) {}

 private:
  void Open() override { Choose(BagAll); }
  void Reset() override { equipmentPage = 0; }
  WindowFrame Frame() const override;
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  void Choose(BagTab tab);
  void BuildCounter(const ToolkitWindow& window);
  void BuildEquipment(ToolkitUI::Parent parent);
  void BuildEmptySlot(ToolkitUI::Parent parent, std::string_view glyph, std::string title);
  void BuildHennaSlots(ToolkitUI::Parent grid);
  void BuildWearer(ToolkitUI::Parent column);
  void BuildBag(ToolkitUI::Parent column);
  void BuildCell(ToolkitUI::Parent parent, const InventoryItem& item);
  void Select(const Ref<Element>& cell, std::int32_t objectId);
  void BuildWealthFooter(ToolkitUI::Parent column);

  const HennaStore& hennas;
  CellGrid grid;
  BagTab itemCategory = BagAll;
  int equipmentPage = 0;
  std::int32_t selectedItem = 0, tappedItem = 0;
  Ref<Element> selectedCell;
  // Ids of the worn items for the key, and the items from which they were collected.
  mutable std::vector<std::int32_t> worn;
  mutable Snapshot<ItemMap> wornSource;
};

}  // namespace orvessa
