#pragma once

#include "trade/shop/commerce_cart.h"
#include "windows/shared/window_controls.h"

namespace orvessa {

class CommercePanel;
class WindowSlot;

// The shop, warehouse and trade windows in immediate mode: a list, an editor for the amount, and the cart. A trade
// shows the offers on tabs, and a summary before it is confirmed.
class CommerceFallback {
 public:
  CommerceFallback(CommercePanel& panel, WindowSlot& slot) : panel(panel), slot(slot) {}

  void Draw(Rect body);

 private:
  enum class TradeTab { Own, Other, Add };
  using Row = GameWindowControls::Row;

  void FollowLists();
  void DrawInvitation(const Rect& body);
  void DrawShop(Rect body);
  bool DrawTabs(Rect& body);
  void DrawRows(const Rect& view, const std::vector<const PricedItem*>& rows);
  void DrawQuantity(const Rect& body, const PricedItem& chosen);
  void DrawTrade(const Rect& body);
  void DrawOfferQuantity(const Rect& body, const InventoryItem& item);
  void DrawPlayers(const Rect& body);
  // Shows or hides a view, scrolled to its top.
  void Show(bool& view, bool on);
  std::string Verb() const;

  CommercePanel& panel;
  WindowSlot& slot;
  GameWindowControls controls;
  std::int64_t contentSeen = -1;
  ShopTab tabSeen = ShopTab::Buy;
  std::int32_t selected = 0;
  std::string quantity = "1", search;
  bool editing = false, review = false, confirming = false;
  TradeTab tab = TradeTab::Add;
};

}  // namespace orvessa
