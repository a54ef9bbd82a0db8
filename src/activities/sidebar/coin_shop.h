#pragma once

#include <map>

#include "activities/sidebar/sidebar_window.h"
#include "data/tables/sidebar_definitions.h"
#include "windows/shared/basket.h"

namespace orvessa {

// A shop for rare currencies. The basket is bought line by line. A refusal or a time-out ends the run, and its line
// stays in the basket. A run goes on only while the window is open.
class CoinShopWindow final : public SidebarWindow {
 public:
  using SidebarWindow::SidebarWindow;

 private:
  using Currency = std::pair<std::int32_t, std::int32_t>;  // item id and enchantment, or a negative id
  using Costs = std::map<Currency, std::int64_t>;
  struct Order {
    bool valid = false;  // all lines can be bought as they are
    Costs costs;
  };

  SidebarExchange Question() const override;
  std::int64_t DataRevision() const override { return sidebar.store.shopRevision; }
  WindowFrame Frame() const override;
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;
  void Reset() override;

  void BuildGoods(Parent pane);
  void AddShopGoodsRow(Parent list, const SidebarShopProduct& product);
  void BuildDeal(Parent pane);
  void BuildShopBasketLine(Parent list, const SidebarShopProduct& product, const std::string& typed);
  // Updates the deal after an edit, without a rebuild.
  void UpdateDeal();

  bool Listed() const { return sidebar.store.shopType == SidebarShop::Tessar; }
  const SidebarShopProduct* FindProduct(std::int32_t id) const;
  static int ShopCategory(std::int32_t productId);
  Order ShopBasketValid() const;
  bool ShopAffordable(const Costs& costs) const;
  std::int64_t ShopBalance(Currency currency) const;
  std::string ShopCurrency(Currency currency) const;
  std::string ShopCostText(const SidebarShopProduct& product, std::int64_t amount) const;
  std::string ShopTotalText(const Costs& costs) const;

  void Toggle(std::int32_t productId);
  Task<> StartShopPurchase();
  Task<> SendShopPurchase();
  // Called four times a second while the window is open: continues the run, and reloads a lost list.
  void Advance();

  Basket basket{.amounts = {1, 10'000}};
  int sent = 0, total = 0;  // of the run
  std::string failure;      // failure of the last purchase
  double refreshAt = 0;
  Ref<Label> totalLabel;
  Ref<ui::Button> buyButton;
};

}  // namespace orvessa
