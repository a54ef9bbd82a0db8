#pragma once

#include "state/outstanding.h"
#include "state/prime_shop/prime_shop_requests.h"
#include "ui/presses/second_press.h"
#include "windows/frame/game_window.h"
#include "windows/shared/basket.h"

namespace orvessa {

// The item shop. A basket is bought line by line, even while the window is closed. A single line can be sent to another
// player, which takes a second press.
class PrimeShopWindow final : public GameWindow {
 public:
  static constexpr double ResultSeconds = 10, ListSeconds = 8;
  static constexpr int GiftMessageLimit = 300;

  using GameWindow::GameWindow;

  PrimeShopStore store;

 private:
  using Parent = ToolkitUI::Parent;
  enum class Request { None, Purchase, Gift };
  // The categories of the catalog are 1 to 5.
  enum Tab : int { RecommendedTab = 0, FirstCategory = 1, LastCategory = 5, FavoritesTab = 100, RecentTab = 101 };

  bool Apply(const WorldPacket& packet) override;
  void Observe() override;
  void Open() override;
  void Close() override { giving = {}; }
  void Reset() override;
  void BuildHud(Parent hud, Parent toolbar) override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice; }
  bool Busy() const override { return Buying(); }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  Task<> RequestLists();
  Task<> Purchase();
  Task<> SendPurchase();
  Task<> SendGift();
  Task<> ToggleFavorite(std::int32_t productId);
  void Finish(Request request);
  void EndRun(std::string why);
  std::string BoughtSuffix() const;
  std::string BoughtText(const PrimeShopProduct& product, std::int64_t amount) const;

  bool Buying() const { return request.Pending() || basket.running; }
  // The cost of the lines whose amount can be read.
  struct Sum {
    bool valid = true;
    std::int64_t cost = 0;
  };
  Sum BasketSum() const;
  bool CanBuy() const;
  void ToggleBasket(std::int32_t productId);

  std::vector<int> Tabs() const;
  std::vector<const PrimeShopProduct*> TabProducts() const;
  void BuildGoods(Parent pane);
  void BuildNoGoods(Parent list);
  void BuildProduct(Parent list, const PrimeShopProduct& product);
  void BuildDeal(Parent pane);
  void BuildLine(Parent list, const PrimeShopProduct& product, const std::string& typed);
  void BuildGiftForm(Parent list);
  void RefreshDeal();

  Basket basket{.amounts = {1, PrimeShopRequests::MaximumAmount}};
  Outstanding<Request> request{ResultSeconds};
  std::int64_t resultSeen = 0;
  std::vector<std::string> bought;  // items bought in the current run
  int lines = 0, sent = 0;          // of the current run

  bool listsPending = false;
  double listsAt = 0;
  int catalogSeen = 0;

  bool giftMode = false;
  bool revealsGift = false;  // the player has just opened the gift form
  SecondPress giving;
  std::string receiver, message, notice;
  int tab = RecommendedTab;

  // ---- Elements of the current footer
  Ref<Label> total, hint;
  Ref<ui::Button> gift, buy;
};

}  // namespace orvessa
