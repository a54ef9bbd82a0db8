#pragma once

#include "settings/stored.h"
#include "trade/shop/commerce_cart.h"
#include "windows/frame/game_window.h"
#include "windows/shared/cell_grid.h"

namespace orvessa {

class CommercePanel;

// A merchant's goods or a warehouse's at the left, the deal at the right, each as a list or as icons.
class ShopView {
 public:
  static constexpr StoredFlag GoodsAsIcons{"mobile.ui.commerce-goods-icons", false};
  static constexpr StoredFlag DealAsIcons{"mobile.ui.commerce-deal-icons", false};
  // A second tap within the first time adds the goods. Their card appears after the second.
  static constexpr double GoodsDoubleTapSeconds = 0.33, GoodsCardSeconds = 0.28;

  ShopView(CommercePanel& panel, WindowSlot& slot) : panel(panel), slot(slot) {}

  void Build(ToolkitUI::Parent body);
  void Reset();

 private:
  using Parent = ToolkitUI::Parent;

  void BuildGoods(Parent pane);
  void BuildTabs(Parent heading);
  void BuildWarehouseSlots(Parent heading);
  void BuildViewSwitch(Parent heading, std::string_view name, const StoredFlag& icons);
  void AddGoodsRow(Parent line, const PricedItem& row);
  void AddGoodsCell(Parent line, const PricedItem& row);
  std::string PriceText(const PricedItem& row) const;
  std::string GoodsDetail(const PricedItem& row) const;

  void BuildDeal(Parent pane);
  void BuildSummary(Parent footer);
  void AddDealRow(Parent list, const PricedItem& row);
  void AddDealUnits(Parent list, const PricedItem& row);
  void AddDealCell(Parent line, const PricedItem& row);
  Ref<Element> AddDealTop(Parent list, const PricedItem& row, std::string name, std::string_view detail);
  void AddRemoval(Parent row, std::string name, std::int32_t key);
  std::string LineText(const PricedItem& row) const;
  std::string DealTitle() const;
  std::string DealVerb() const;

  void RefreshSummary();  // updates in place

  void GoodsTapped(const Ref<Element>& anchor, const PricedItem& row);
  void ShowGoodsCard(const Ref<Element>& anchor, const PricedItem& row, bool fromDeal);
  void BuildCardFooter(Parent footer, const PricedItem& row, bool fromDeal);
  void ArrangeCardHeading(Parent content, const PricedItem& row) const;

  CommerceCart& Cart() const;
  const CommerceStore& Store() const;
  std::string Title(const InventoryItem& item) const;

  CommercePanel& panel;
  WindowSlot& slot;

  CellGrid& GoodsGrid() { return GoodsAsIcons() ? goodsCells : goodsList; }

  // Their scroll position outlives the tab and the window.
  CellGrid goodsList{{.pitch = {0, 60}, .maximumColumns = 1}}, goodsCells{{.pitch = {57, 74}}};
  CellGrid dealCells{{.pitch = {57, 74}}};
  PricedItems shown;
  Ref<Element> goods, noGoods;  // one of them is shown

  Ref<Label> total, balance, headingBalance, shortage, status, selection, warehouseSlots;
  Ref<ui::Button> request;

  // The first tap of a possible double tap.
  std::optional<std::int32_t> tapped;
  double tappedAt = 0;
  Timer card;
};

}  // namespace orvessa
