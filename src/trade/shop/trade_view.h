#pragma once

#include "state/shop/commerce_store.h"
#include "windows/frame/game_window.h"
#include "windows/shared/cell_grid.h"
#include "windows/shared/pager.h"

namespace orvessa {

class CommercePanel;

// Trading with another player: the players to invite, then the own bag and both offers. For a stack, a picker beside
// its cell asks for the amount.
class TradeView {
 public:
  static constexpr int TradePageSize = 18;

  TradeView(CommercePanel& panel, WindowSlot& slot) : panel(panel), slot(slot) {}

  void BuildPlayers(ToolkitUI::Parent body);
  void BuildTrade(ToolkitUI::Parent body);
  // Called when the store has new lists.
  void FollowStore();
  void Leave() { picked = 0; }
  void Reset();

 private:
  using Parent = ToolkitUI::Parent;

  void BuildOffer(Parent parent, bool own);
  void AddGrid(Parent parent, std::string_view role, CellGrid& grid, std::vector<InventoryItem> items);
  void AddCell(Parent line, std::string_view role, const InventoryItem& item);
  void Picked(const InventoryItem& item);
  void BuildPicker(Parent body, const InventoryItem& item);
  void PlacePicker(const Ref<Element>& body, const Ref<Element>& picker, std::int32_t objectId) const;
  void DismissPicker();

  CommercePanel& panel;
  WindowSlot& slot;
  Paging paging{.size = TradePageSize};
  CellGrid bag, ownOffer, otherOffer;
  std::int32_t picked = 0;                      // the item whose amount is asked for
  std::map<std::int32_t, std::string> amounts;  // typed amounts by item
};

}  // namespace orvessa
