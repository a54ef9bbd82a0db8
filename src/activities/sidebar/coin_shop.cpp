/*
 * Sells the goods of one shop: one pane lists the products by category, the other holds the basket
 * with typed amounts, costs and the buy button. The server's list in sidebar.store gives prices
 * and stock, while the local definitions give level limits, pieces and categories; a line can be
 * bought only when both agree. An edit goes through UpdateDeal, which lets ShopBasketValid check
 * the whole basket again. StartShopPurchase opens a run and sends its first line; once the answer
 * has settled, Advance sends the next one on a later tick.
 */
#include "activities/sidebar/coin_shop.h"

#include <algorithm>

#include "runtime/format.h"
#include "runtime/numbers.h"
#include "ui/presses/presses.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/amounts.h"
#include "windows/shared/stepper.h"

namespace orvessa {
namespace {

constexpr std::int32_t TessarItemId = 91663;
constexpr int ShopOtherCategory = 2, ShopLastCategory = 3, HighestLevel = 999;
// Chances come in units of 1/100'000 of a percent: 250'000 / 100'000 is shown as 2.5%. The
// constant is a double, so the division keeps the fraction.
constexpr double TickSeconds = 0.25, ShopRefreshRetrySeconds = 3, ProbabilityOfPercent = 100'000;

const SidebarProductDefinition* DefinitionOf(std::int32_t productId) {
  return SidebarDefinitions::Current().Product(SidebarShop::Tessar, productId);
}

// Returns whether the table still describes the server's product.
bool ShopDefinitionMatches(const SidebarShopProduct& product, const SidebarProductDefinition* definition) {
  // The first reward stands for the product. If its id differs from the server's item id, the
  // local limits and pieces describe something else, and ShopBasketValid refuses the line.
  return definition && !definition->rewards.empty() && definition->rewards.front().id == product.itemId;
}

// Pieces in one purchase, at least 1, so the result can be multiplied by an amount even without a
// definition.
std::int64_t PiecesOf(const SidebarProductDefinition* definition) {
  return definition && !definition->rewards.empty() ? std::max<std::int64_t>(1, definition->rewards.front().count) : 1;
}

std::string ShopDetail(const SidebarShopProduct& product, const SidebarProductDefinition& definition) {
  std::string detail;
  // A range of 1 to 999 counts as no limit and is left out. A minimum of 40 with a maximum of 999
  // gives "from 40"; a minimum of 1 with a maximum of 60 gives "1–60".
  if (definition.minLevel > 1 || definition.maxLevel < HighestLevel)
    detail = definition.maxLevel >= HighestLevel ? L::F("Уровень от {0}", definition.minLevel)
                                                 : L::F("Уровень {0}–{1}", definition.minLevel, definition.maxLevel);
  if (definition.Limited()) detail += Concat(detail.empty() ? "" : " · ", L::F("осталось: {0}", product.remaining));
  return detail;
}

// Negative ids pass, because they stand for currencies that are not items.
bool IsCost(const SidebarReward& cost) { return cost.itemId != 0 && cost.count > 0; }

// Without a limit there is no stock to exceed, so `remaining` is not looked at. A missing
// definition also gives false here; ShopBasketValid rejects that case separately.
bool IsOverdrawn(const SidebarShopProduct& product, const SidebarProductDefinition* definition, std::int64_t amount) {
  return definition && definition->Limited() && product.remaining < amount;
}

}  // namespace

// ---- Request and view

SidebarExchange CoinShopWindow::Question() const {
  return {.packets = {SidebarRequests::ShopList(SidebarShop::Tessar)}, .answers = {SidebarOpcode::ShopPage}};
}

WindowFrame CoinShopWindow::Frame() const {
  WindowFrame frame = FrameOf("Tessar");
  // The deal pane brings a footer of its own, with the total and the buttons.
  frame.footer = false;
  return frame;
}

void CoinShopWindow::Key(ViewKey& key) const {
  SidebarWindow::Key(key);
  // The typed amounts are not part of the key: UpdateDeal shows an edit, and a rebuild would
  // replace the field in use. Adding or removing a line changes the size.
  key.Add(basket.lines.size(), basket.running, sent, failure);
}

void CoinShopWindow::Reset() {
  SidebarWindow::Reset();
  basket.lines.Clear();
  basket.running = false;
  sent = total = 0;
  failure.clear();
}

void CoinShopWindow::Build(const ToolkitWindow& window) {
  window.body->AddClass("commerce-body");
  // Drops lines whose product has left the list. This waits while the store holds another shop's
  // list, where the products could not be found, and while a run is on, as its lines are still
  // being settled.
  if (Listed() && !basket.running)
    basket.lines.RemoveIf([this](std::int32_t id, const std::string&) { return !FindProduct(id); });
  const Ref<Element> columns = ToolkitUI::Box(window.body, "commerce-trade-columns commerce-shop-columns");
  BuildGoods(ToolkitUI::Box(columns, "commerce-available commerce-goods"));
  BuildDeal(ToolkitUI::Box(columns, "commerce-offers commerce-deal"));
  // This tick drives the run: without it, a purchase of several lines would stop after the first.
  columns->Every(TickSeconds, [this] { Advance(); });
}

void CoinShopWindow::BuildGoods(Parent pane) {
  const Ref<Element> heading = ToolkitUI::Box(pane, "row commerce-pane-heading");
  const Ref<TabBar> tabs = SidebarTabs(heading, "sidebar-shop-tab",
                                       {L::T("Снаряжение"), L::T("Расходники"), L::T("Другое"), L::T("Древние Остры")},
                                       view.tab, [this](int category) { view.tab = category; });
  tabs->SetEnabled(!sidebar.Pending() && !basket.running);
  const Ref<Element> list = ToolkitUI::Scroll(pane, "commerce-scroll commerce-shop-scroll");
  if (Listed()) {
    for (const SidebarShopProduct& product : sidebar.store.products) {
      if (ShopCategory(product.id) == view.tab) AddShopGoodsRow(list, product);
    }
  }
  if (list->Count() == 0) SidebarEmpty(list, Listed() && sidebar.store.shopReceived, L::T("Товары не найдены"));
}

void CoinShopWindow::AddShopGoodsRow(Parent list, const SidebarShopProduct& product) {
  const SidebarProductDefinition* definition = DefinitionOf(product.id);
  // From two pieces up, the title names them. The price on the row is for one purchase, not for
  // one piece.
  const std::int64_t pieces = PiecesOf(definition);
  const bool chosen = basket.lines.Contains(product.id);
  // The press handler keeps the id and not the product, which belongs to a list that a later
  // answer may replace.
  const Ref<Element> row =
      slot.items.Row(list, {.name = Concat("sidebar-product-", product.id),
                            .itemId = product.itemId,
                            .title = pieces < 2 ? "" : Concat(ItemName(product.itemId), " × ", ServiceAmount(pieces)),
                            .detail = definition ? ShopDetail(product, *definition) : "",
                            .figure = ShopCostText(product, 1),
                            .chosen = chosen,
                            .explains = true,
                            .tap = [this, id = product.id] { Toggle(id); }});
  IgnoreDoubleTaps(row);
  row->AddClass("commerce-goods-row");
  row->SetEnabled(!basket.running);
  row->tooltip = chosen ? L::T("Убрать из покупки") : L::T("Добавить в покупку");
  ToolkitUI::Ignored(ToolkitUI::Box(row, "commerce-add"))->Add<ToolkitGlyph>(chosen ? "close" : "plus");
}

void CoinShopWindow::BuildDeal(Parent pane) {
  ToolkitUI::Text(ToolkitUI::Box(pane, "row commerce-pane-heading"), L::T("Покупка"), "commerce-heading");
  const Ref<Element> list = ToolkitUI::Scroll(pane, "commerce-scroll commerce-deal-scroll");
  // A line whose product cannot be found is not drawn but stays in the basket, and ShopBasketValid
  // keeps the purchase locked. `empty` below goes by the drawn rows.
  for (const auto& [id, typed] : basket.lines) {
    if (const SidebarShopProduct* product = Listed() ? FindProduct(id) : nullptr)
      BuildShopBasketLine(list, *product, typed);
  }
  const bool empty = list->Count() == 0;
  if (empty)
    ToolkitUI::EmptyState(list, L::T("Выберите товар слева"), "trade",
                          L::T("Нажмите на товар, чтобы добавить его в покупку."));

  const Ref<Element> footer = ToolkitUI::Box(pane, "commerce-deal-footer");
  if (!failure.empty()) ToolkitUI::Text(footer, failure, "commerce-short sidebar-shop-failure");
  const Ref<Element> sum = ToolkitUI::Box(footer, "row commerce-summary-row");
  ToolkitUI::Text(sum, L::T("Итого"), "grow commerce-summary-label");
  totalLabel = ToolkitUI::Text(sum, "", "commerce-total");
  const Ref<Element> actions = ToolkitUI::Box(footer, "row commerce-actions");
  // This also ends a run, since Advance sends the next line only while basket.running is set. A
  // purchase that was already sent is not called back.
  const auto clear = [this] {
    basket.lines.Clear();
    basket.running = false;
    failure.clear();
  };
  // During a run the caption counts lines, not pieces: the second of three lines reads 2/3.
  buyButton = slot.toolkit.Request(
      actions, basket.running ? L::F("Покупка {0}/{1}…", std::min(sent, total), total) : L::T("Купить"),
      [this] { return StartShopPurchase(); }, {.name = "sidebar-shop-buy", .kind = ButtonKind::Primary});
  slot.toolkit.Button(actions, L::T("Отмена"), clear, {.name = "sidebar-shop-clear", .enabled = !empty});
  // Comes last, as it fills the label and sets the button created above.
  UpdateDeal();
}

void CoinShopWindow::BuildShopBasketLine(Parent list, const SidebarShopProduct& product, const std::string& typed) {
  const SidebarProductDefinition* definition = DefinitionOf(product.id);
  const Ref<Element> box = ToolkitUI::Box(list, "commerce-deal-row"),
                     top = ToolkitUI::Box(box, "row commerce-deal-top");
  box->SetName(Concat("sidebar-deal-", product.id));
  slot.items.Icon(top, product.itemId);
  const Ref<Element> text = ToolkitUI::Box(top, "commerce-item-text");
  ToolkitUI::RichText(text, slot.items.labels.ItemTitle(product.itemId), "commerce-item-name");
  const Ref<Label> cost = ToolkitUI::Text(text, "", "commerce-item-count");

  const bool known = ShopDefinitionMatches(product, definition);
  if (known) {
    const std::string name = Concat("sidebar-amount-", product.id);
    // Copies the product, since this closure stays with the field while the store may receive a
    // new list. Text that Parse does not accept marks the field and replaces the cost by the
    // allowed range. With 5 pieces per purchase and an amount of 3, the label starts with "× 15".
    const auto show = [this, top, cost, name, definition, product](const std::string& now) {
      const auto amount = basket.amounts.Parse(now);
      top->Find("#" + name)->ToggleClass("commerce-invalid", !amount || IsOverdrawn(product, definition, *amount));
      cost->SetText(
          amount ? Concat("× ", ServiceAmount(PiecesOf(definition) * *amount), " · ", ShopCostText(product, *amount))
                 : L::F("Введите количество от 1 до {0}", ServiceAmount(basket.amounts.high)));
    };
    const auto changed = [this, show, id = product.id](const std::string& now) {
      // The basket must hold the new text before UpdateDeal reads it back for the total and the
      // button.
      basket.lines.Set(id, now);
      show(now);
      UpdateDeal();
    };
    const Ref<Element> stepper = Stepper(top, name, typed, basket.amounts, changed);
    stepper->SetEnabled(!basket.running);
    stepper->Find<TextField>()->tooltip = L::T("Количество покупок");
    // Runs once the stepper exists, because `show` looks the field up by its name.
    show(typed);
  }
  slot.toolkit.Button(top, "", [this, id = product.id] { Toggle(id); },
                      {.name = Concat("sidebar-remove-", product.id),
                       .kind = ButtonKind::Weighty,
                       .classes = "commerce-remove",
                       .enabled = !basket.running,
                       .glyph = "close",
                       .hint = L::T("Убрать из покупки")});
  // Without a matching definition there is no amount field, and this one line keeps the whole
  // basket from being bought until it is removed.
  if (!known) {
    slot.toolkit.Notice(
        box, L::T("Описание товара изменилось"),
        L::T(
            "Обновите определения магазина в клиенте. Покупка недоступна, пока состав товара не совпадает с сервером."),
        ToolkitNoticeKind::Info);
    return;
  }
  if (definition->rewards.size() < 2) return;
  ToolkitUI::Text(box, L::T("За каждую покупку сервер выберет один вариант:"), "commerce-item-count");
  for (std::size_t i = 0; i < definition->rewards.size(); ++i) {
    const SidebarItemDefinition& reward = definition->rewards[i];
    std::string variant = Concat(ItemName(reward.id), " × ", ServiceAmount(reward.count));
    // Chances belong to rewards by position. A missing or zero chance leaves the variant without a
    // percentage.
    if (i < product.probabilities.size() && product.probabilities[i] > 0)
      variant += L::F(" · шанс {0}%",
                      Format(Culture::Invariant(), "{0:0.###}", product.probabilities[i] / ProbabilityOfPercent));
    ToolkitUI::Text(box, variant, "commerce-item-count");
  }
}

void CoinShopWindow::UpdateDeal() {
  // The whole basket is checked after an edit of one line, since lines may share a currency: two
  // that can be paid alone may be too dear together.
  const Order order = ShopBasketValid();
  const bool empty = basket.lines.empty();
  if (buyButton) buyButton->SetEnabled(order.valid && !basket.running && sidebar.CanAct());
  if (!totalLabel) return;
  // An empty basket shows the held number of the shop's coin instead of a sum.
  totalLabel->SetText(empty ? Concat("— (", ServiceAmount(ServiceItemCount(Bag(), TessarItemId)), ")")
                            : ShopTotalText(order.costs));
  totalLabel->ToggleClass("commerce-short", !empty && !ShopAffordable(order.costs));
}

// ---- Prices

const SidebarShopProduct* CoinShopWindow::FindProduct(std::int32_t id) const {
  // The pointer leads into the store's list and must not be kept past a change of that list.
  // Closures therefore hold ids and search again.
  const auto found = std::ranges::find(sidebar.store.products, id, &SidebarShopProduct::id);
  return found == sidebar.store.products.end() ? nullptr : &*found;
}

int CoinShopWindow::ShopCategory(std::int32_t productId) {
  const SidebarProductDefinition* definition = DefinitionOf(productId);
  // Products with no definition, or with a category outside 0 to 3, go to the "other" tab, so they
  // can still be found.
  return definition && definition->category >= 0 && definition->category <= ShopLastCategory ? definition->category
                                                                                             : ShopOtherCategory;
}

CoinShopWindow::Order CoinShopWindow::ShopBasketValid() const {
  // The sums are gathered even for an order that turns out invalid, because UpdateDeal shows them
  // either way.
  Order order{.valid = basket.CanStart() && Listed()};
  const std::int32_t level = PlayerLevel();
  try {
    for (const auto& [id, typed] : basket.lines) {
      const SidebarShopProduct* product = FindProduct(id);
      const auto amount = basket.amounts.Parse(typed);
      const SidebarProductDefinition* definition = DefinitionOf(id);
      // The null checks stand first, so the later terms may follow the pointers.
      // ShopDefinitionMatches is what rules out a missing definition.
      order.valid &= product && amount && ShopDefinitionMatches(*product, definition) &&
                     !IsOverdrawn(*product, definition, *amount) && level >= definition->minLevel &&
                     level <= definition->maxLevel;
      // A line without a usable amount adds nothing to the sums, but one that fails for its level
      // or stock still does.
      if (!product || !amount) continue;
      for (const SidebarReward& cost : product->costs) {
        if (!IsCost(cost)) continue;
        // Costs are merged by currency and enchantment: 2 × 30 from one line and 1 × 50 from
        // another make 110 of the same coin.
        std::int64_t& sum = order.costs[{cost.itemId, cost.enchant}];
        sum = AddChecked(sum, MultiplyChecked(cost.count, *amount));
      }
    }
  } catch (const OverflowError&) {
    // The sums gathered before the overflow stay in the order, but it can no longer be bought.
    order.valid = false;
  }
  order.valid &= ShopAffordable(order.costs);
  return order;
}

bool CoinShopWindow::ShopAffordable(const Costs& costs) const {
  // With no costs this is true, so a basket without a price counts as affordable.
  return std::ranges::all_of(costs, [this](const auto& cost) { return ShopBalance(cost.first) >= cost.second; });
}

std::int64_t CoinShopWindow::ShopBalance(Currency currency) const {
  const auto [id, enchant] = currency;
  // A balance that the store does not have counts as 0, so a price in that currency cannot be met.
  if (id == SidebarCurrency::HonorCoins) return sidebar.store.honorCoins.value_or(0);
  if (id == SidebarCurrency::PcCafePoints) return sidebar.store.pcCafePoints.value_or(0);
  if (id == OstraItemId) return Bag().Ostra();
  std::int64_t balance = 0;
  for (const auto& [objectId, item] : *Bag().Items()) {
    // Worn items do not count. A cost without enchantment accepts the item at any level, while a
    // cost at +5 counts items at exactly +5.
    if (item->itemId == id && !item->equipped && (enchant == 0 || item->enchant == enchant))
      balance = AddSaturating(balance, item->count);
  }
  return balance;
}

std::string CoinShopWindow::ShopCurrency(Currency currency) const {
  const auto [id, enchant] = currency;
  // The two known ids are tested before the sign, since that branch takes the remaining negative
  // ids and shows them by number.
  const std::string name = id == SidebarCurrency::HonorCoins     ? L::T("Монеты чести")
                           : id == SidebarCurrency::PcCafePoints ? L::T("Очки PC Café")
                           : id < 0                              ? L::F("Валюта №{0}", id)
                                                                 : ItemName(id);
  return Concat(name, enchant > 0 ? Concat(" +", enchant) : "");
}

// Costs of 2 and 5 with an amount of 3 read "6 × … + 15 × …". The handler covers the whole
// function, so an overflow in one cost replaces the entire text.
std::string CoinShopWindow::ShopCostText(const SidebarShopProduct& product, std::int64_t amount) const try {
  std::string text;
  for (const SidebarReward& cost : product.costs) {
    if (IsCost(cost))
      text += Concat(text.empty() ? "" : " + ", ServiceAmount(MultiplyChecked(cost.count, amount)), " × ",
                     ShopCurrency({cost.itemId, cost.enchant}));
  }
  return text;
} catch (const OverflowError&) {
  return L::T("Слишком большое количество");
}

std::string CoinShopWindow::ShopTotalText(const Costs& costs) const {
  if (costs.empty()) return "—";
  // A single currency is shown as the sum with the balance in brackets. Several are shown with
  // their names and without balances.
  if (costs.size() == 1)
    return Concat(ServiceAmount(costs.begin()->second), " (", ServiceAmount(ShopBalance(costs.begin()->first)), ")");
  std::string text;
  for (const auto& [currency, sum] : costs)
    text += Concat(text.empty() ? "" : " + ", ServiceAmount(sum), " × ", ShopCurrency(currency));
  return text;
}

// ---- Buying

void CoinShopWindow::Toggle(std::int32_t productId) {
  basket.Toggle(productId);
  // Changing the basket outside a run takes away the message of the last failed purchase.
  if (!basket.running) failure.clear();
}

Task<> CoinShopWindow::StartShopPurchase() {
  // basket.Start comes last, as it begins the run: it must not be reached while the server cannot
  // be asked or the basket fails the check.
  if (!sidebar.CanAct() || !ShopBasketValid().valid || !basket.Start()) return Task<>::Done();
  failure.clear();
  sent = 0;
  // The lines are counted now, because bought ones leave the basket while the run goes on.
  total = int(basket.lines.size());
  return SendShopPurchase();
}

Task<> CoinShopWindow::SendShopPurchase() {
  // Needs a line at the head of the basket. Both callers see to it that a run is on.
  const auto [id, amount] = basket.Head().value();
  ++sent;
  // Settle decides whether the run goes on. A failure keeps its notice for the deal pane, and the
  // counters return to zero once the run has ended.
  const auto settled = [this](bool bought) {
    basket.Settle(bought);
    if (!bought) failure = sidebar.Notice();
    if (!basket.running) sent = total = 0;
  };
  // `own` compares the product id in the store with the one sent, so an answer about another
  // product is not taken for this line.
  return sidebar.Request({.packets = {SidebarRequests::ShopBuy(SidebarShop::Tessar, id, std::int32_t(amount))},
                          .answers = {SidebarOpcode::PurchaseResult},
                          .write = true,
                          .own = [this, id] { return sidebar.store.lastId == id; },
                          .settled = settled});
}

void CoinShopWindow::Advance() {
  sidebar.Observe();
  if (sidebar.Pending() || !Online()) return;
  // Reached only when no request is pending, so the purchases of a run go out one after another.
  if (basket.running && sidebar.CanAct()) return SendShopPurchase().Detach();
  if (sidebar.Fresh() || Now() < refreshAt) return;
  // Set before the request, so that a failed reload is also followed by the pause of 3 seconds.
  refreshAt = Now() + ShopRefreshRetrySeconds;
  RefreshSidebar().Detach();
}

}  // namespace orvessa
