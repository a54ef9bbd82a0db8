// The clan's shop: the basket is bought line by line, each after the result of the previous one.
#include "community/clan_development/clan_development_window.h"
#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "session/senders/prebuilt_senders.h"
#include "ui/presses/presses.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/item_views.h"
#include "windows/shared/stepper.h"

namespace orvessa {
namespace {

// How often the footer looks for changes: five times a second.
constexpr double RefreshSeconds = 0.2;

// The results that have a text of their own; PurchaseSettled gives any other code a general
// refusal.
enum BuyResult { Bought = 0, LevelTooLow = 2, CannotPay = 3 };

// Zero parts are left out: 20 fame and 3 ostra are joined with a plus, 3 ostra stand alone, and
// two zeros read as free.
std::string PriceText(std::int64_t ostra, std::int64_t fame) {
  std::string text;
  if (fame >= 1) text = L::F("{0} славы", ServiceAmount(fame));
  if (ostra > 0) text += Concat(text.empty() ? "" : " + ", L::F("{0} остр", ServiceAmount(ostra)));
  return text.empty() ? L::T("бесплатно") : text;
}

std::string TitleOf(ItemViews& items, const ClanShopProduct& product) {
  const std::string name = items.labels.Item(product.itemId);
  // The count is the size of one pack. The number of packs is chosen in the basket.
  return product.count > 1 ? Concat(name, " × ", ServiceAmount(product.count)) : name;
}

}  // namespace

std::int64_t ClanDevelopmentWindow::Fame() const {
  const WorldEntity* player = Stores().world.Player();
  // Fame that is not known yet counts as 0, so products priced in fame cannot be bought until it
  // arrives.
  return player ? player->characterStats.fame.value_or(0) : 0;
}

// Adds up the whole basket or gives nothing. Three packs at 10 fame and one at 5 ostra make 30
// fame and 5 ostra; one unreadable amount or closed product empties the result.
std::optional<ClanDevelopmentWindow::Price> ClanDevelopmentWindow::Cost() const {
  Price sum;
  for (const auto& [id, typed] : basket.lines) {
    const ClanShopProduct* product = store.FindProduct(id);
    const auto amount = basket.amounts.Parse(typed);
    if (!product || !product->Open() || !amount) return std::nullopt;
    // A wrapped sum could look affordable, so an overflow makes the basket invalid instead.
    try {
      sum.ostra = AddChecked(sum.ostra, MultiplyChecked(product->ostra, *amount));
      sum.fame = AddChecked(sum.fame, MultiplyChecked(std::int64_t(product->fame), *amount));
    } catch (const OverflowError&) {
      return std::nullopt;
    }
  }
  // An empty basket has no price. A sum of zero would pass as a free purchase and enable the
  // button.
  return basket.lines.empty() ? std::nullopt : std::optional(sum);
}

bool ClanDevelopmentWindow::CanAfford(const Price& price) const {
  return Bag().Ostra() >= price.ostra && Fame() >= price.fame;
}

// ---- Buying

Task<> ClanDevelopmentWindow::StartPurchase() {
  const auto cost = Cost();
  // Checked again here, because the button's state can be as old as the last footer refresh.
  if (Buying() || !Ready() || !cost || !CanAfford(*cost)) return Task<>::Done();
  basket.running = true;
  notice.clear();
  bought = 0;
  // Fixed at the start, since bought lines leave the basket while the label still counts up to
  // this number.
  toBuy = int(basket.lines.size());
  return BuyNext();
}

Task<> ClanDevelopmentWindow::BuyNext() {
  // Needs a basket that is not empty. StartPurchase ensures this through Cost, and PurchaseSettled
  // by stopping after the last line.
  const auto [item, amount] = basket.Head().value();
  // Set before sending, so that an answer arriving while the send is awaited finds its line.
  purchase = {.itemId = item, .sentAt = Now()};
  serverText.clear();
  // Counts lines started, not finished, so the first of three shows as 1/3.
  ++bought;
  const Bytes request = Requests::ItemBuy(item, std::int32_t(amount));
  const auto failure = co_await FailureOf([&] { return senders::SendClanDevelopment(Session(), request); });
  // A sent request ends this task, and the result comes through PurchaseSettled. Only a failed
  // send is cleaned up here, and its line stays in the basket.
  if (!failure) co_return;
  purchase.reset();
  basket.running = false;
  notice = *failure;
}

// Handles the result of a purchase. It belongs to the outstanding line, and is ignored without one.
void ClanDevelopmentWindow::PurchaseSettled() {
  if (!purchase) return;
  // Cleared before BuyNext can run, because that sets the next outstanding line.
  const std::int32_t item = std::exchange(purchase, std::nullopt)->itemId;
  const std::int32_t result = Records().lastBuyResult;
  if (result == Bought) basket.lines.Remove(item);
  // A refusal stops the remaining lines too, and the refused one stays. Had Close already cleared
  // the flag, no further line would be sent either.
  if (result != Bought || basket.lines.empty()) basket.running = false;
  if (basket.running) return BuyNext().Detach();
  notice = result == LevelTooLow ? L::T("Товар доступен с более высокого уровня клана.")
           : result == CannotPay ? L::T("Не хватает славы клана, остр, места или веса в инвентаре.")
           : result != Bought    ? L::T("Этот товар сейчас купить нельзя.")
                                 : L::T("Покупка завершена.");
}

void ClanDevelopmentWindow::ObservePurchase() {
  // After the timeout the line stays in the basket, and a result that comes later is ignored
  // because nothing is outstanding.
  if (!purchase || Now() - purchase->sentAt <= AnswerSeconds) return;
  purchase.reset();
  basket.running = false;
  notice = serverText.empty() ? L::T("Сервер не ответил. Повторите позже.") : serverText;
}

// ---- The page

void ClanDevelopmentWindow::BuildShop(Parent page) {
  const Ref<Element> columns = ToolkitUI::Box(page, "commerce-trade-columns board-columns");
  const Ref<Element> left = ToolkitUI::Box(columns, "commerce-available board-pane");
  ToolkitUI::Text(ToolkitUI::Box(left, "row commerce-pane-heading"), L::T("Магазин клана"), "commerce-heading");
  const Ref<Element> list = ToolkitUI::Scroll(left, "commerce-scroll");
  const auto& shop = Records().shop;
  if (!shop) {
    ToolkitUI::Loading(list);
  } else if (shop->empty()) {
    ToolkitUI::EmptyState(list, L::T("Товаров нет"), "trade");
  } else {
    for (const ClanShopProduct& product : *shop) BuildProduct(list, product);
  }
  BuildDeal(ToolkitUI::Box(columns, "commerce-offers board-pane"));
}

void ClanDevelopmentWindow::BuildProduct(Parent list, const ClanShopProduct& product) {
  // While a purchase runs, a tap must not change the basket that is being worked through.
  const bool chosen = basket.lines.Contains(product.itemId), open = product.Open() && !Buying();
  // The id is copied, because the product list may be replaced before the tap.
  const auto toggle = [this, id = product.itemId] { basket.Toggle(id); };
  const Ref<Element> row = slot.items.Row(
      list, {.name = Concat("clan-shop-", product.itemId),
             .itemId = product.itemId,
             .title = TitleOf(slot.items, product),
             .detail = !product.Open() || product.level > 1 ? L::F("Уровень клана от {0}", product.level) : "",
             .figure = PriceText(product.ostra, product.fame),
             .chosen = chosen,
             .explains = true,
             .tap = open ? toggle : ToolkitUI::Press()});
  // A tap toggles the product, so the second tap of a double would undo the first.
  IgnoreDoubleTaps(row);
  row->ToggleClass("board-locked", !product.Open());
  ToolkitUI::Ignored(row->Add<ToolkitGlyph>(chosen ? "close" : "plus"))->AddClass("board-add");
}

void ClanDevelopmentWindow::BuildDeal(Parent pane) {
  ToolkitUI::Text(ToolkitUI::Box(pane, "row commerce-pane-heading"), L::T("Покупка"), "commerce-heading");
  const Ref<Element> list = ToolkitUI::Scroll(pane, "commerce-scroll");
  // Drops lines whose product has left the shop, since one such line would leave the basket
  // without a price. Before the list has arrived they are kept, though not drawn.
  if (Records().shop) basket.lines.RemoveIf([this](int id, const std::string&) { return !store.FindProduct(id); });
  if (basket.lines.empty())
    ToolkitUI::EmptyState(list, L::T("Выберите товар слева"), "trade",
                          L::T("Нажмите на товар, чтобы добавить его в покупку."));
  for (const auto& [id, typed] : basket.lines) {
    if (const ClanShopProduct* product = store.FindProduct(id)) BuildDealLine(list, *product);
  }
  BuildDealFooter(pane);
}

void ClanDevelopmentWindow::BuildDealLine(Parent list, const ClanShopProduct& product) {
  const std::int32_t id = product.itemId;
  const Ref<Element> line = ToolkitUI::Box(list, "commerce-deal-row"),
                     top = ToolkitUI::Box(line, "row commerce-deal-top");
  line->SetName(Concat("clan-shop-deal-", id));
  slot.items.Icon(top, id);
  const Ref<Element> text = ToolkitUI::Box(top, "commerce-item-text");
  ToolkitUI::Text(text, TitleOf(slot.items, product), "commerce-item-name");
  const Ref<Label> total = ToolkitUI::Text(text, "", "commerce-item-count");
  // Holds a copy of the product, so typing does not depend on the stored list. Totals too large
  // for the type stop at its limit here, while Cost refuses them.
  const auto show = [this, total, product](const std::string& typed) {
    const auto amount = basket.amounts.Parse(typed);
    total->SetText(amount ? Concat("× ", ServiceAmount(MultiplySaturating(product.count, *amount)), " · ",
                                   PriceText(MultiplySaturating(product.ostra, *amount),
                                             MultiplySaturating(std::int64_t(product.fame), *amount)))
                          : L::F("Введите количество от 1 до {0}", basket.amounts.high));
  };
  show(basket.lines[id]);
  const auto typed = [this, show, id](const std::string& now) {
    // A late edit must neither change a running purchase nor write to a line already removed.
    if (basket.running || !basket.lines.Contains(id)) return;
    basket.lines[id] = now;
    show(now);
  };
  const Ref<Element> stepper = Stepper(top, Concat("clan-shop-amount-", id), basket.lines[id], basket.amounts, typed);
  // Covers the outstanding line as well as the running basket, so it stays locked after Close has
  // stopped the rest.
  stepper->SetEnabled(!Buying());
  stepper->Find<TextField>()->tooltip = L::T("Количество покупок");
  slot.toolkit.Button(top, "", [this, id] { basket.Toggle(id); },
                      {.name = Concat("clan-shop-remove-", id),
                       .kind = ButtonKind::Weighty,
                       .classes = "commerce-remove",
                       .enabled = !Buying(),
                       .glyph = "close",
                       .hint = L::T("Убрать из покупки")});
}

void ClanDevelopmentWindow::BuildDealFooter(Parent pane) {
  const Ref<Element> footer = ToolkitUI::Box(pane, "commerce-deal-footer");
  const auto sum = [&](std::string_view caption, std::string_view classes) {
    const Ref<Element> row = ToolkitUI::Box(footer, "row commerce-summary-row");
    ToolkitUI::Text(row, caption, "grow commerce-summary-label");
    return ToolkitUI::Text(row, "", classes);
  };
  const Ref<Label> total = sum(L::T("Итого"), "commerce-total"), wallet = sum(L::T("У вас"), "");
  const Ref<Element> actions = ToolkitUI::Box(footer, "row commerce-actions");
  slot.toolkit.Button(actions, L::T("Отмена"), [this] { basket.lines.Clear(); },
                      {.name = "clan-shop-cancel", .enabled = !basket.lines.empty() && !Buying()});
  const Ref<ui::Button> buy = slot.toolkit.Request(actions, "", [this] { return StartPurchase(); },
                                                   {.name = "clan-shop-buy", .kind = ButtonKind::Primary});
  // Typing updates these labels without a rebuild.
  ViewKey seen;
  const auto refresh = [this, total, wallet, buy, seen, shown = std::int64_t(-1)]() mutable {
    const auto cost = Cost();
    const bool affordable = cost && CanAfford(*cost);
    // The key gathers what the footer depends on, and an unchanged key ends the refresh early. A
    // new value shown below has to be added here, or its change alone would not be drawn.
    seen.Add(cost.has_value(), cost ? cost->ostra : 0, cost ? cost->fame : 0, affordable, Bag().Ostra(), Fame(),
             Buying(), bought, Ready());
    if (const std::int64_t now = seen.Finish(); std::exchange(shown, now) == now) return;
    total->SetText(cost ? PriceText(cost->ostra, cost->fame) : "—");
    // Marks only a valid price that is too high; an invalid basket shows a dash without the
    // warning colour.
    total->ToggleClass("commerce-short", cost && !affordable);
    wallet->SetText(L::F("{0} славы · {1} остр", ServiceAmount(Fame()), ServiceAmount(Bag().Ostra())));
    buy->SetText(basket.running ? L::F("Покупка {0}/{1}…", bought, toBuy) : L::T("Купить"));
    buy->SetEnabled(affordable && !Buying() && Ready());
  };
  // The lambda changes its own captures, so the const original cannot be called directly. The copy
  // fills the labels at once, and the timer's instance starts with its own remembered key.
  auto first = refresh;
  first();
  footer->Every(RefreshSeconds, refresh);
}

}  // namespace orvessa
