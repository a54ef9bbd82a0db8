#pragma once

#include "state/inventory/purse.h"
#include "state/outstanding.h"
#include "trade/fallback_window.h"
#include "trade/shop/commerce_fallback.h"
#include "trade/shop/shop_view.h"
#include "trade/shop/trade_view.h"
#include "trade/shop/warehouse_fill.h"

namespace orvessa {

// The window of a merchant, a warehouse and a trade with another player. One request is out at a time, and only its own
// answer ends the wait; after silence the window stays locked until it is opened anew.
class CommercePanel final : public FallbackWindow {
 public:
  static constexpr double AnswerSeconds = 15;
  static constexpr int ClanWarehouseType = 2, ClanWarehouseLimit = 200;

  explicit CommercePanel(WindowSlot& slot) : FallbackWindow(slot) {}

  MainCommerceState store;
  CommerceCart cart{store};
  // Another player's invitation has come, and has waited so long.
  std::function<void(double age)> invited;

  // ---- For the player
  // The list of players, or the trade that is going on. InvalidOperationError, fit for the player, when it cannot be
  // now.
  Task<> OpenTrade();
  // These do nothing while an answer is awaited.
  Task<> Invite(std::int32_t playerId);
  Task<> Answer(bool accepted);
  // The whole cart.
  Task<> Submit();
  Task<> Offer(std::int32_t objectId, std::int64_t count);
  Task<> Confirm();

  // Ends the business with the server too.
  void Dismiss() override;

  // ---- For the views
  bool Awaiting() const { return wait.Pending(); }
  // Silence has its text, and no spinner.
  bool Busy() const override { return Awaiting() && !wait.Overdue(Now()); }
  bool TradeReady() const { return !store.Pending() && !store.OfferPending() && !store.AvailabilityPending(); }
  bool CanEdit() const;
  // It has been sent to this trade already.
  bool TradeItemLocked(std::int32_t objectId) const;
  std::string PartnerName() const { return NameOf(store.PartnerId()); }
  std::string NameOf(std::int32_t playerId) const;
  // With whom he could trade, by name.
  std::vector<std::int32_t> PlayersNearby() const;
  // What is wrong becomes the notice.
  void SelectQuantity(std::int32_t key, std::int64_t count);
  void ToggleGoods(const PricedItem& row);
  void TakeOut(std::int32_t key);
  void ClearCart();
  void SetShopTab(ShopTab tab);
  std::int64_t Money() const { return PurseOf(Bag(), store.Money()); }
  // 0 while it is not known.
  int WarehouseLimit() const;
  // Slots in use once the cart has been moved; nothing while that is not known.
  std::optional<int> WarehouseUsedAfterDeal() const;
  // Its own message, else what the cart holds.
  std::string Status() const;

  std::string notice;

 private:
  // What a warehouse move takes along, and what the bag had of it.
  struct Move {
    WarehouseFill::Place place;
    bool deposit = false;
    std::vector<std::pair<InventoryItem, std::int64_t>> items;
    std::map<std::int32_t, std::int64_t> before;
  };

  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const MainSystemMessage& message) override;
  void Rejected() override;
  void Observe() override;
  void Close() override { trade.Leave(); }
  void Reset() override;
  void Open() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice; }
  void ForgetNotice() override {
    if (!Awaiting()) notice.clear();  // else it says why nothing can be pressed
  }
  void Key(ViewKey& key) const override;
  void BuildView(const ToolkitWindow& window) override;
  void DrawView(const Rect& body) override { fallback.Draw(body); }

  // True when the request has left and its answer is still awaited.
  Task<bool> Ask(AsyncAction request);
  void ResetPanel();
  void EndWait();
  void Refuse();
  void Settled();
  void TradeEnded();
  void FollowSilence();
  void FollowLists();
  void CheckWarehouseRoom(std::int32_t key);
  Move PlannedMove() const;
  bool Moved() const;
  void BuildInvitation(const ToolkitWindow& window);
  WarehouseFill::Place Place() const { return {Stores().world.PlayerId(), store.WarehouseType()}; }

  Outstanding<bool> wait{AnswerSeconds};
  bool inviting = false;  // it waits for another player, who may never answer: the wait ends by its time
  std::optional<Move> move;
  std::set<std::int32_t> offered;
  std::int32_t offering = 0;  // the last of them, until it is answered

  ShopView shop{*this, slot};
  TradeView trade{*this, slot};
  CommerceFallback fallback{*this, slot};
};

}  // namespace orvessa
