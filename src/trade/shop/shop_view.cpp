/*
 * Draws the shop and warehouse view: the goods on the left, the deal on the right. Build creates
 * both panes from the panel's cart and store, leaves the changing labels empty and then lets
 * RefreshSummary fill them. The view holds no amounts of its own; taps and typed counts go to the
 * panel, and the labels are read back from the cart. Typing an amount and a changed balance
 * refresh the existing elements in place, so the element members must belong to the latest build.
 */
#include "trade/shop/shop_view.h"

#include "engine/engine.h"
#include "protocol/localization.h"
#include "settings/sound/game_audio_settings.h"
#include "trade/shop/commerce_panel.h"
#include "ui/presses/presses.h"
#include "ui/toolkit/toolkit_spinner.h"
#include "windows/shared/amounts.h"
#include "windows/shared/count_badge.h"
#include "windows/shared/item_views.h"
#include "windows/shared/stepper.h"

namespace orvessa {
namespace {

using Kind = CommerceKind;

// How often the summary looks for a changed balance.
constexpr double BalanceSeconds = 0.2;

std::string Ostra(std::int64_t amount) { return ServiceAmount(amount) + L::T(" остр"); }

}  // namespace

CommerceCart& ShopView::Cart() const { return panel.cart; }
const CommerceStore& ShopView::Store() const { return panel.store; }

std::string ShopView::Title(const InventoryItem& item) const {
  return slot.items.labels.ItemTitle(item.itemId, item.enchant);
}

// Pausing the timer keeps a card from opening for an item tapped before the reset.
void ShopView::Reset() {
  tapped.reset();
  card.Pause();
  dealCells.ResetScroll();
}

void ShopView::Build(Parent body) {
  const Ref<Element> columns = ToolkitUI::Box(body, "commerce-trade-columns commerce-shop-columns");
  BuildGoods(ToolkitUI::Box(columns, "commerce-available commerce-goods"));
  BuildDeal(ToolkitUI::Box(columns, "commerce-offers commerce-deal"));
  // Must come last: it writes to elements of both panes, such as goods, request and status.
  RefreshSummary();
}

// ---- The goods

void ShopView::BuildGoods(Parent pane) {
  const Ref<Element> heading = ToolkitUI::Box(pane, "row commerce-pane-heading");
  Store().Kind() == Kind::Shop ? BuildTabs(heading) : BuildWarehouseSlots(heading);
  BuildViewSwitch(heading, "goods", GoodsAsIcons);
  // The grid's callback reads this member by index instead of a copy, so AddDealRow can replace
  // the list and refresh the grid without building the pane again.
  shown = Cart().VisibleRows();
  // An empty list and a list whose rows are all in the deal look alike in the grid, so the text
  // tells them apart.
  noGoods =
      ToolkitUI::EmptyState(pane, Cart().Rows()->empty() ? L::T("Список пуст") : L::T("Все предметы в сделке"), "bag");
  GoodsGrid().Build(pane, "commerce-goods", int(shown.size()), [this, icons = GoodsAsIcons()](Parent line, int index) {
    icons ? AddGoodsCell(line, shown[index]) : AddGoodsRow(line, shown[index]);
  });
  goods = pane->Find("#commerce-goods");
}

void ShopView::BuildTabs(Parent heading) {
  // A merchant that only buys from the player has no first tab. The tab bar counts from 0, so
  // every index is shifted by first: the bar's tab 0 then stands for ShopTab::Sell. The titles and
  // Names must keep the order of ShopTab.
  const int first = Cart().SellsOnly() ? int(ShopTab::Sell) : int(ShopTab::Buy);
  std::vector<std::string> titles{L::T("Купить"), L::T("Продать"), L::T("Вернуть##shop")};
  titles.erase(titles.begin(), titles.begin() + first);
  const Ref<TabBar> tabs = slot.toolkit.Tabs(
      heading, std::move(titles), int(Cart().Tab()) - first,
      [this, first](int index) { panel.SetShopTab(ShopTab(index + first)); }, "commerce-shop-tabs");
  static constexpr std::string_view Names[] = {"commerce-tab-buy", "commerce-tab-sell", "commerce-tab-refund"};
  for (int tab = first; tab < int(std::size(Names)); ++tab) tabs->Header(tab - first)->SetName(Names[tab]);
  tabs->SetEnabled(!panel.Awaiting());
}

void ShopView::BuildWarehouseSlots(Parent heading) {
  warehouseSlots = ToolkitUI::Text(heading, "", "grow commerce-warehouse-slots");
  // The limit is 0 while it is unknown. The label then stays empty, and RefreshSummary skips it by
  // the same test.
  if (panel.WarehouseLimit() < 1) return;
  warehouseSlots->SetName("commerce-warehouse-slots");
  // A function instead of a finished text, so that each call reads the cart as it is then.
  const auto text = [this] {
    const std::optional<int> used = panel.WarehouseUsedAfterDeal();
    return TooltipText{.text = used ? L::F("Ячеек склада занято {0} из {1}", *used, panel.WarehouseLimit())
                                    : L::T("Заполненность склада станет известна после открытия «Забрать»")};
  };
  slot.toolkit.Tip(warehouseSlots, text, {.showOnTap = true});
}

// The buttons keep a reference to the flag, so it must outlive them.
void ShopView::BuildViewSwitch(Parent heading, std::string_view name, const StoredFlag& icons) {
  const Ref<Element> box = ToolkitUI::Box(heading, "row commerce-view-switch");
  const auto add = [&](bool asIcons, std::string_view ending, std::string glyph, std::string hint) {
    const auto choose = [this, &icons, asIcons] {
      // Choosing the current mode again leaves the scroll position alone.
      if (icons() == asIcons) return;
      icons.Set(asIcons);
      // The address tells which pane was switched; changing the deal's mode must not move the
      // goods.
      if (&icons == &GoodsAsIcons) GoodsGrid().ResetScroll();
    };
    slot.toolkit
        .Button(box, "", choose,
                {.name = Concat("commerce-", name, ending),
                 .classes = "commerce-view-mode",
                 .glyph = std::move(glyph),
                 .hint = std::move(hint)})
        ->ToggleClass("selected", icons() == asIcons);
  };
  add(false, "-list", "list", L::T("Списком"));
  add(true, "-icons", "grid", L::T("Иконками"));
}

// A deposit costs a storage fee. A refund is priced for the whole set, not for one piece.
std::string ShopView::PriceText(const PricedItem& row) const {
  if (Store().Kind() == Kind::Deposit) return L::T("Хранение ") + ServiceAmount(row.price);
  return Ostra(row.price) + (Cart().ShopRefund() ? L::T(" / набор") : "");
}

// For 20 pieces in a warehouse this gives "× 20"; with 5 of them in the deal and 15 left, it names
// both numbers. Shop goods start with the weapon's attack, if any, and stop there when their stock
// is not shown. The result may be empty, and AddGoodsRow then adds no label.
std::string ShopView::GoodsDetail(const PricedItem& row) const {
  const bool sold = Store().Kind() == Kind::Shop;
  const std::int64_t inDeal = Cart().Chosen(Cart().KeyOf(row));
  std::string detail = sold ? slot.items.tooltips.WeaponAttack(row.item.itemId) : "";
  if (sold && !CommerceCart::ShowsStock(row)) return detail;
  if (!detail.empty()) detail += " · ";
  if (inDeal < 1) return detail + "× " + ServiceAmount(row.item.count);
  return Concat(detail, L::T("В сделке: "), ServiceAmount(inDeal), " · ", L::T("Осталось: "),
                ServiceAmount(Cart().StockLeft(row)));
}

void ShopView::AddGoodsRow(Parent line, const PricedItem& row) {
  const std::int32_t key = Cart().KeyOf(row);
  const bool chosen = Cart().Chosen(key) > 0;
  const Ref<Element> box = ToolkitUI::Box(line, "row commerce-item-row commerce-goods-row");
  box->SetName(Concat("commerce-item-", key));
  box->ToggleClass("commerce-chosen", chosen);
  slot.items.Icon(box, row.item);
  const Ref<Element> text = ToolkitUI::Box(box, "commerce-item-text");
  ToolkitUI::RichText(text, Title(row.item), "commerce-item-name");
  if (const std::string detail = GoodsDetail(row); !detail.empty())
    ToolkitUI::Text(text, detail, "commerce-item-count");
  if (Store().Kind() != Kind::Withdraw) ToolkitUI::Text(box, PriceText(row), "commerce-price");
  // Goods bought by units keep the plus once chosen, since each press adds another. Other chosen
  // items show the cross.
  const bool units = Cart().BuysUnits(row.item), leaves = chosen && !units;
  const Ref<ui::Button> add =
      slot.toolkit.Button(box, "", [this, row] { panel.ToggleGoods(row); },
                          {.name = Concat("commerce-add-", key),
                           .classes = "commerce-add",
                           .enabled = panel.CanEdit(),
                           .glyph = leaves ? "close" : "plus",
                           .hint = leaves ? L::T("Убрать из сделки") : L::T("Добавить в сделку")});
  // Without this, the second press of a double tap would take out what the first had just added.
  // For units both presses are meant to count.
  if (!units) IgnoreDoubleTaps(add);
  box->On<Click>([this, box, row](Click& click) {
    // Clicks on the button or the icon also reach the row. Passing them on would count a press on
    // the plus as a tap on the goods too.
    const bool own = click.target->Closest<ui::Button>() || click.target->Closest(".commerce-icon");
    if (!own && panel.CanEdit()) GoodsTapped(box, row);
  });
}

void ShopView::AddGoodsCell(Parent line, const PricedItem& row) {
  const std::int32_t key = Cart().KeyOf(row);
  const std::int64_t inDeal = Cart().Chosen(key);
  const Ref<Element> box = ToolkitUI::Box(line, "commerce-trade-cell");
  // The corner shows what is left after the deal, while the second badge below shows what has been
  // picked.
  const std::string stock = CommerceCart::ShowsStock(row) ? TradeCountBadge(Cart().StockLeft(row)) : "";
  const Ref<ui::Button> cell = slot.items.Cell(box, row.item, stock);
  cell->SetName(Concat("commerce-item-", key));
  cell->AddClass("commerce-goods-cell");
  cell->ToggleClass("selected", inDeal > 0);
  if (inDeal > 0)
    ToolkitUI::Ignored(ToolkitUI::Text(cell, "×" + TradeCountBadge(inDeal), "badge commerce-goods-picked"));
  if (Store().Kind() != Kind::Withdraw) ToolkitUI::Text(box, TradeCountBadge(row.price), "commerce-goods-price");
  cell->On<Click>([this, cell, row] { GoodsTapped(cell, row); });
}

// ---- The deal

std::string ShopView::DealTitle() const {
  if (Store().Kind() == Kind::Deposit) return L::T("На склад");
  if (Store().Kind() == Kind::Withdraw) return L::T("Со склада");
  return Cart().ShopBuying() ? L::T("Покупка") : Cart().ShopRefund() ? L::T("Возврат") : L::T("Продажа");
}

std::string ShopView::DealVerb() const {
  if (Store().Kind() == Kind::Deposit) return L::T("Положить");
  if (Store().Kind() == Kind::Withdraw) return L::T("Забрать");
  return Cart().ShopBuying() ? L::T("Купить") : Cart().ShopRefund() ? L::T("Вернуть##shop") : L::T("Продать");
}

// Shows the chosen rows as icons, as one line per unit or as one line per item. The selection,
// balance and status labels start empty and are filled by RefreshSummary.
void ShopView::BuildDeal(Parent pane) {
  const std::vector<const PricedItem*> rows = Cart().ChosenRows();
  const Ref<Element> heading = ToolkitUI::Box(pane, "row commerce-pane-heading");
  ToolkitUI::Text(heading, DealTitle(), "commerce-heading");
  selection = ToolkitUI::Text(heading, "", "commerce-selection-count");
  selection->SetName("commerce-selection-count");
  if (panel.Awaiting()) heading->Add<ToolkitSpinner>()->AddClass("header-spinner");
  // Cleared first because a withdrawal has no such label, and RefreshSummary would otherwise write
  // to the one of an earlier build.
  headingBalance = nullptr;
  if (Store().Kind() != Kind::Withdraw) {
    headingBalance = ToolkitUI::Text(heading, "", "commerce-heading-balance");
    headingBalance->tooltip = L::T("Остра у персонажа");
  }
  BuildViewSwitch(heading, "deal", DealAsIcons);

  if (rows.empty()) {
    ToolkitUI::EmptyState(
        pane, L::T("Выберите предметы слева"), "trade",
        Store().Kind() == Kind::Shop
            ? L::T("Нажмите на товар, чтобы посмотреть описание. Двойное нажатие добавит его в сделку.")
            : "");
  } else if (DealAsIcons()) {
    // The chosen rows are pointers into the cart's row list. Holding that list in kept keeps them
    // valid for cells built later.
    dealCells.Build(pane, "commerce-deal", int(rows.size()),
                    [this, rows, kept = Cart().Rows()](Parent line, int index) { AddDealCell(line, *rows[index]); });
  } else {
    const Ref<Element> list = ToolkitUI::Scroll(pane, "commerce-scroll commerce-deal-scroll");
    for (const PricedItem* row : rows) Cart().BuysUnits(row->item) ? AddDealUnits(list, *row) : AddDealRow(list, *row);
  }
  status = ToolkitUI::Text(pane, "", "commerce-confirm-hint");
  BuildSummary(ToolkitUI::Box(pane, "commerce-deal-footer"));
}

// Each call of addRow returns the empty value label, which RefreshSummary fills.
void ShopView::BuildSummary(Parent footer) {
  const auto addRow = [summary = ToolkitUI::Box(footer, "commerce-summary")](std::string_view text,
                                                                             std::string_view classes) {
    const Ref<Element> row = ToolkitUI::Box(summary, "row commerce-summary-row");
    ToolkitUI::Text(row, text, "grow commerce-summary-label");
    return ToolkitUI::Text(row, "", Concat("commerce-summary-value ", classes));
  };
  const Kind kind = Store().Kind();
  total = addRow(kind == Kind::Deposit    ? L::T("Хранение")
                 : kind == Kind::Withdraw ? L::T("Предметов")
                                          : L::T("Итого"),
                 "commerce-total");
  // Taking things out of the warehouse has no price here, so there is no balance row; the null
  // pointer tells RefreshSummary to skip it.
  balance = kind == Kind::Withdraw ? nullptr : addRow(L::T("У вас"), "commerce-balance");
  if (balance) balance->Parent()->AddClass("commerce-balance-row");
  shortage = ToolkitUI::Text(footer, "", "commerce-short commerce-shortage");

  const Ref<Element> actions = ToolkitUI::Box(footer, "row commerce-actions commerce-deal-actions");
  slot.toolkit.Button(actions, L::T("Отмена"), [this] { panel.ClearCart(); },
                      {.name = "commerce-clear", .enabled = panel.CanEdit() && !Cart().IsEmpty()});
  request = slot.toolkit.Request(actions, DealVerb(), [this] { return panel.Submit(); },
                                 {.name = "commerce-go", .kind = ButtonKind::Primary});
  const InventorySkillsStore& bag = slot.client.stores.inventorySkills;
  // Here shown is the last balance seen, not the list of goods. When 500 becomes 450, exchange
  // returns 500 and stores 450, so the summary is refreshed once and the next look finds no
  // difference.
  total->Every(BalanceSeconds, [this, &bag, shown = bag.Ostra()]() mutable {
    if (std::exchange(shown, bag.Ostra()) != bag.Ostra()) RefreshSummary();
  });
}

// Brings all changing labels and the request button in line with the cart, the bag and the notice.
// It creates nothing, so it may run as often as needed after Build.
void ShopView::RefreshSummary() {
  goods->Show(!shown.empty());
  noGoods->Show(shown.empty());
  const Kind kind = Store().Kind();
  const InventorySkillsStore& bag = slot.client.stores.inventorySkills;
  const std::int64_t sum = Cart().Total(), money = bag.Ostra();
  // Beyond is a marker for a sum that is too large, not an amount, which is why no shortage is
  // worked out from it below. Money can only be lacking when the deal costs some: with 300 in the
  // bag and a sum of 500, the shortage is 200.
  const bool beyond = sum == CommerceCart::Beyond, lacking = Cart().DealCostsMoney() && money < sum;
  // A typed amount that does not parse leaves the cart at the previous count. Sending must wait,
  // or it would use a number other than the one on screen.
  const bool mistyped = request->Closest(".commerce-deal")->Find(".commerce-invalid") != nullptr;
  total->SetText(kind == Kind::Withdraw ? Concat(Cart().Size()) : Ostra(sum));
  total->ToggleClass("commerce-short", lacking);
  for (const Ref<Label>& label : {balance, headingBalance}) {
    if (!label) continue;
    label->SetText(Ostra(money));
    label->ToggleClass("commerce-short", lacking);
  }
  shortage->SetText(lacking && !beyond ? Concat(L::T("Не хватает "), Ostra(sum - money)) : "");
  shortage->Show(!shortage->Text().empty());
  request->SetEnabled(!panel.Awaiting() && !lacking && !beyond && !mistyped && !Cart().IsEmpty());
  // The excessive sum takes precedence over the panel's notice.
  status->SetText(beyond ? L::T("Сумма превышает допустимый размер") : panel.notice);
  status->Show(!status->Text().empty());

  if (const int limit = panel.WarehouseLimit(); Store().IsWarehouse() && limit > 0) {
    const std::optional<int> stored = panel.WarehouseUsedAfterDeal();
    warehouseSlots->SetText(Concat(stored ? Concat(*stored) : "?", " / ", limit));
    // An empty optional compares less than any number, so an unknown fill is never marked. A
    // warehouse that would be exactly full is.
    warehouseSlots->ToggleClass("commerce-short", stored >= limit);
  }

  // When no occupied slots are reported, the number of items stands in for them.
  const int used = bag.OccupiedSlots() > 0 ? bag.OccupiedSlots() : int(bag.Items()->size());
  // With a limit of 80 and 75 slots used, 5 are free; a deal needing 7 shows "7 / 5" and is
  // marked. An overfull bag counts as 0 free, not as a negative number.
  const int room = std::max(0, bag.InventoryLimit() - used);
  const std::int64_t wanted = Cart().Slots();
  // Free room matters only when the deal brings items into the bag and the limit is known.
  // Otherwise the bare count is shown.
  const bool filling = (Cart().ShopBuying() || kind == Kind::Withdraw) && bag.InventoryLimit() > 0;
  selection->SetText(wanted == 0 ? "" : filling ? Concat(wanted, " / ", room) : Concat(wanted));
  selection->ToggleClass("commerce-short", filling && room < wanted);
  selection->tooltip = filling ? L::F("Выбрано {0}, в инвентаре свободно {1}", wanted, room) : L::T("Позиций в сделке");
}

std::string ShopView::LineText(const PricedItem& row) const {
  const std::int64_t count = Cart().Chosen(Cart().KeyOf(row));
  const std::string amount = "× " + ServiceAmount(count);
  return Store().Kind() == Kind::Withdraw ? amount : Concat(amount, " · ", Ostra(Cart().LineTotal(row, count)));
}

// Returns the top line so that the caller can append its own controls. AddDealRow finds the detail
// label again by its class, so the two must agree on it.
Ref<Element> ShopView::AddDealTop(Parent list, const PricedItem& row, std::string name, std::string_view detail) {
  const Ref<Element> box = ToolkitUI::Box(list, "commerce-deal-row");
  box->SetName(name);
  const Ref<Element> top = ToolkitUI::Box(box, "row commerce-deal-top");
  slot.items.Icon(top, row.item);
  const Ref<Element> text = ToolkitUI::Box(top, "commerce-item-text");
  ToolkitUI::RichText(text, Title(row.item), "commerce-item-name");
  ToolkitUI::Text(text, detail, "commerce-item-count");
  return top;
}

void ShopView::AddRemoval(Parent row, std::string name, std::int32_t key) {
  slot.toolkit.Button(row, "", [this, key] { panel.TakeOut(key); },
                      {.name = std::move(name),
                       .kind = ButtonKind::Weighty,
                       .classes = "commerce-remove",
                       .enabled = panel.CanEdit(),
                       .glyph = "close",
                       .hint = L::T("Убрать из сделки")});
}

// With 3 chosen, three lines appear whose names end in -0, -1 and -2. The number only keeps the
// names apart: every removal button passes the same key.
void ShopView::AddDealUnits(Parent list, const PricedItem& row) {
  const std::int32_t key = Cart().KeyOf(row);
  for (std::int64_t unit = 0; unit < Cart().Chosen(key); ++unit) {
    const Ref<Element> top = AddDealTop(list, row, Concat("commerce-deal-", key, '-', unit), Ostra(row.price));
    AddRemoval(top, Concat("commerce-remove-", key, '-', unit), key);
  }
}

void ShopView::AddDealRow(Parent list, const PricedItem& row) {
  const std::int32_t key = Cart().KeyOf(row);
  const std::int64_t most = CommerceCart::Maximum(row);
  const Ref<Element> top = AddDealTop(list, row, Concat("commerce-deal-", key), LineText(row));
  // A stepper needs a choice of amounts; refunds and single pieces get only the removal button.
  if (!Cart().ShopRefund() && most > 1) {
    const auto change = [this, row, key, most,
                         line = top->Find<Label>(".commerce-item-count")](const std::string& typed) {
      // Text that the range 1 to most does not accept leaves the cart unchanged, but the labels
      // below are refreshed all the same.
      if (const auto amount = AmountRange{1, most}.Parse(typed)) panel.SelectQuantity(key, *amount);
      line->SetText(LineText(row));
      // Must precede both calls below: the grid reads this list by index, and RefreshSummary shows
      // or hides the grid by it.
      shown = Cart().VisibleRows();
      GoodsGrid().Refresh(int(shown.size()));
      RefreshSummary();
    };
    Stepper(top, Concat("commerce-amount-", key), Concat(Cart().Chosen(key)), {1, most}, change, /*anew=*/std::nullopt)
        ->SetEnabled(panel.CanEdit());
  }
  AddRemoval(top, Concat("commerce-remove-", key), key);
}

void ShopView::AddDealCell(Parent line, const PricedItem& row) {
  const std::int32_t key = Cart().KeyOf(row);
  const std::int64_t chosen = Cart().Chosen(key);
  const Ref<Element> box = ToolkitUI::Box(line, "commerce-trade-cell");
  const Ref<ui::Button> cell = slot.items.Cell(box, row.item, "×" + TradeCountBadge(chosen));
  cell->SetName(Concat("commerce-deal-", key));
  // The price is for the whole chosen amount, unlike the goods cells, which show the price of the
  // row.
  if (Store().Kind() != Kind::Withdraw)
    ToolkitUI::Text(box, TradeCountBadge(Cart().LineTotal(row, chosen)), "commerce-goods-price");
  // A single tap opens the card at once, since double taps have no meaning in the deal.
  cell->On<Click>([this, cell, row] {
    GameAudioSettings::Click();
    ShowGoodsCard(cell, row, /*fromDeal=*/true);
  });
}

}  // namespace orvessa
