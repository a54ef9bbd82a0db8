#pragma once

#include "state/outstanding.h"
#include "trade/fallback_window.h"
#include "trade/shop/commerce_fallback.h"
#include "trade/shop/shop_view.h"
#include "trade/shop/trade_view.h"
#include "trade/shop/warehouse_fill.h"

namespace orvessa {

// The window of a merchant, a warehouse and a trade with another player. Only one request is outstanding at a time.
// After a time-out the window stays locked until it is opened again.
class CommercePanel final : public FallbackWindow {
 public:
  static constexpr double AnswerSeconds = 15;
  static constexpr int ClanWarehouseType = 2, ClanWarehouseLimit = 200;

  using FallbackWindow::FallbackWindow;

  CommerceStore store;
  CommerceCart cart{store};
  // Called for another player's invitation, which is `age` seconds old.
  std::function<void(double age)> invited;

  // ---- For the player
  // Opens the list of players, or the trade in progress. Throws InvalidOperationError, with a message for the player,
  // when that is not possible now.
  Task<> OpenTrade();
  // These do nothing while an answer is outstanding.
  Task<> Invite(std::int32_t playerId);
  Task<> Answer(bool accepted);
  // Sends the whole cart.
  Task<> Submit();
  Task<> Offer(std::int32_t objectId, std::int64_t count);
  Task<> Confirm();

  // Also ends the business on the server.
  void Dismiss() override;

  // ---- For the views
  bool Awaiting() const { return wait.Pending(); }
  // False after a time-out, for which a text is shown instead of the spinner.
  bool Busy() const override { return Awaiting() && !wait.Overdue(Now()); }
  bool TradeReady() const { return !store.Pending() && !store.OfferPending() && !store.AvailabilityPending(); }
  bool CanEdit() const;
  // True when the item has already been added to this trade.
  bool TradeItemLocked(std::int32_t objectId) const { return store.OwnOffer()->Contains(objectId); }
  std::string PartnerName() const { return NameOf(store.PartnerId()); }
  std::string NameOf(std::int32_t playerId) const;
  // The players nearby with whom a trade is possible, sorted by name.
  std::vector<std::int32_t> PlayersNearby() const;
  void SelectQuantity(std::int32_t key, std::int64_t count);
  void ToggleGoods(const PricedItem& row);
  void TakeOut(std::int32_t key);
  void ClearCart();
  void SetShopTab(ShopTab tab);
  // Returns 0 while it is not known.
  int WarehouseLimit() const;
  // Returns the slots in use after moving the cart, or nothing while they are not known.
  std::optional<int> WarehouseUsedAfterDeal() const;
  // Returns the notice or, without one, a summary of the cart.
  std::string Status() const;

  std::string notice;

 private:
  // A warehouse move. It has taken place when the bag changes.
  struct Move {
    WarehouseFill::Place place;
    bool deposit = false;
    std::int64_t bagRevision = 0;
    std::vector<std::pair<InventoryItem, std::int64_t>> items;
  };

  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const SystemMessage& message) override;
  void Rejected() override { EndWait(); }
  void Observe() override;
  void Close() override { trade.Leave(); }
  void Reset() override;
  void Open() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice; }
  void Key(ViewKey& key) const override;
  void BuildView(const ToolkitWindow& window) override;
  void DrawView(const Rect& body) override { fallback.Draw(body); }

  // Sends a request. Returns true when it was sent and its answer is still outstanding.
  Task<bool> Ask(AsyncAction request);
  void ResetPanel();
  void EndWait();
  void Settled();
  void FollowLists();
  // Errors become the notice.
  void Choose(std::int32_t key, const std::function<void()>& change);
  void CheckWarehouseRoom() const;
  Move PlannedMove() const;
  void FinishMove();
  void BuildInvitation(const ToolkitWindow& window);
  WarehouseFill::Place Place() const { return {Stores().world.PlayerId(), store.WarehouseType()}; }

  Outstanding<bool> wait{AnswerSeconds};
  std::optional<Move> move;

  ShopView shop{*this, slot};
  TradeView trade{*this, slot};
  CommerceFallback fallback{*this, slot};
};

}  // namespace orvessa
