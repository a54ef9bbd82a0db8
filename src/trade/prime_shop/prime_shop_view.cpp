/*
 * Draws the item shop: a pane of goods under tabs, and a pane with the basket, its total and the
 * buttons that buy or give. Build makes both panes from the store, the basket and the gift state,
 * and the callbacks hand presses on to the window's own tasks. Text typed into a field does not
 * rebuild the view: it is kept in the window, and where it affects the deal, RefreshDeal rewrites
 * the footer in place. RefreshDeal writes to the labels and buttons that BuildDeal has stored, so
 * it must not run before they exist.
 */
#include <algorithm>

#include "engine/engine.h"
#include "engine/ui/panels.h"
#include "engine/ui/subject.h"
#include "protocol/localization.h"
#include "settings/sound/game_audio_settings.h"
#include "trade/prime_shop/prime_shop_window.h"
#include "ui/presses/presses.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"
#include "windows/shared/stepper.h"

namespace orvessa {
namespace {

// Seconds between two looks at the balance by the timer in BuildDeal.
constexpr double LiveSeconds = 0.2;
// A required level below this adds nothing to the badge.
constexpr int LeastTellingLevel = 2;

// A category outside 1 to 5, such as 0 or 9, is taken as 5, so a product with an odd category
// still has a tab to appear under.
int CategoryOf(const PrimeShopProduct& product) { return Between(product.category, 1, 5) ? product.category : 5; }

// A product with a panel is recommended even when its own mark is not set.
bool IsRecommended(const PrimeShopProduct& product) { return product.recommended != 0 || product.panel != 0; }

// Category 5 has no case here and gets its name from the default.
std::string TabName(int tab) {
  switch (tab) {
    case 0: return L::T("Рекомендуем");
    case 1: return L::T("Улучшение");
    case 2: return L::T("Расходники");
    case 3: return L::T("Украшения");
    case 4: return L::T("Особое");
    case 100: return L::T("Избранное");
    case 101: return L::T("Недавние");
    default: return L::T("Разное");
  }
}

// Joins the parts that apply. Panel 2, a sale of 15 percent and level 20 give "Скидка · −15% ·
// Уровень от 20". Panels count from 1, hence the index less one, and a panel outside the table
// adds no word. With no parts the result is empty, and BuildProduct then leaves the label out.
std::string Badge(const PrimeShopProduct& product) {
  static constexpr const char* Panels[] = {L::N("Акция"), L::N("Скидка"), L::N("Новинка"), L::N("Хит")};
  std::vector<std::string> parts;
  if (Between(product.panel, 1, std::size(Panels))) parts.push_back(L::T(Panels[product.panel - 1]));
  if (product.salePercent > 0) parts.push_back(Concat("−", product.salePercent, '%'));
  if (product.minLevel >= LeastTellingLevel) parts.push_back(L::F("Уровень от {0}", product.minLevel));
  return Join(parts, " · ");
}

void AddPrice(ItemViews& items, ToolkitUI::Parent parent, std::int64_t price) {
  const Ref<Element> row = ToolkitUI::Box(parent, "row prime-price");
  ToolkitUI::Text(row, ServiceAmount(price), "prime-price-value");
  items.Picture(row, OstraItemId, "prime-ostra");
}

}  // namespace

void PrimeShopWindow::Build(const ToolkitWindow& window) {
  window.body->AddClass("commerce-body prime-shop");
  window.body->SetName("prime-shop-body");
  // Lines whose product has left the catalog are dropped. This waits for a catalog, since before
  // one arrives a missing product proves nothing, and for the end of a run, which is still working
  // through these lines.
  if (store.Received(PrimeShopList::Catalog) && !Buying())
    basket.lines.RemoveIf([this](int id, const std::string&) { return !store.Find(id); });
  const Ref<Element> columns = ToolkitUI::Box(window.body, "commerce-trade-columns commerce-shop-columns");
  BuildGoods(ToolkitUI::Box(columns, "commerce-available commerce-goods"));
  BuildDeal(ToolkitUI::Box(columns, "commerce-offers commerce-deal"));
}

// ---- The goods

// Until the catalog has arrived, its first tab shows the state of the request.
std::vector<int> PrimeShopWindow::Tabs() const {
  const auto& catalog = store.List(PrimeShopList::Catalog);
  std::vector<int> tabs;
  if (catalog.empty() || std::ranges::any_of(catalog, IsRecommended)) tabs.push_back(RecommendedTab);
  // Counting through CategoryOf puts products with an odd category under 5, and a category without
  // products gets no tab.
  for (int category = FirstCategory; category <= LastCategory; ++category) {
    if (std::ranges::count(catalog, category, CategoryOf) > 0) tabs.push_back(category);
  }
  // These two are added even when they have nothing to show, so the result is never empty and
  // BuildGoods can take its front.
  tabs.insert(tabs.end(), {FavoritesTab, RecentTab});
  return tabs;
}

// Favorites and recent purchases are taken whole; only the catalog is filtered by tab. The
// pointers lead into the store's list, so use them before the store changes.
std::vector<const PrimeShopProduct*> PrimeShopWindow::TabProducts() const {
  const PrimeShopList list = tab == RecentTab      ? PrimeShopList::Recent
                             : tab == FavoritesTab ? PrimeShopList::Favorites
                                                   : PrimeShopList::Catalog;
  std::vector<const PrimeShopProduct*> products;
  for (const PrimeShopProduct& product : store.List(list)) {
    const bool wanted =
        list != PrimeShopList::Catalog || (tab == RecommendedTab ? IsRecommended(product) : CategoryOf(product) == tab);
    if (wanted) products.push_back(&product);
  }
  return products;
}

void PrimeShopWindow::BuildGoods(Parent pane) {
  const std::vector<int> keys = Tabs();
  // The chosen tab may have vanished with a new catalog. The search for its index below relies on
  // it being among the keys.
  if (std::ranges::count(keys, tab) == 0) tab = keys.front();
  std::vector<std::string> titles;
  for (const int key : keys) titles.push_back(TabName(key));
  // The tab bar reports a position, not a key. With the keys 0, 2, 5, 100 and 101, position 1
  // means category 2. The keys are copied because the callback outlives this method.
  const auto open = [this, keys](int index) {
    tab = keys[index];
    ToolkitUI::ForgetScrollPositions();
  };
  const Ref<TabBar> tabs =
      slot.toolkit.Tabs(ToolkitUI::Box(pane, "row commerce-pane-heading"), std::move(titles),
                        int(std::ranges::find(keys, tab) - keys.begin()), open, "commerce-shop-tabs prime-shop-tabs");
  tabs->SetName("prime-shop-tabs");
  // Headers are named by key, so a name stays with its category when other tabs come or go.
  for (std::size_t i = 0; i < keys.size(); ++i) tabs->Header(int(i))->SetName(Concat("prime-tab-", keys[i]));

  const Ref<Element> list = ToolkitUI::Scroll(pane, "commerce-scroll commerce-shop-scroll");
  list->SetName("prime-shop-goods");
  const std::vector<const PrimeShopProduct*> products = TabProducts();
  if (products.empty()) BuildNoGoods(list);
  for (const PrimeShopProduct* product : products) BuildProduct(list, *product);
}

// The order of the cases matters. Recent and favorites show their own empty text even during a
// request. For the catalog, a running request comes first, then an empty catalog that has arrived,
// and last a request without an answer, which offers a retry.
void PrimeShopWindow::BuildNoGoods(Parent list) {
  if (tab == RecentTab) {
    ToolkitUI::EmptyState(list, L::T("Покупок пока не было"), "bag");
  } else if (tab == FavoritesTab) {
    ToolkitUI::EmptyState(list, L::T("В избранном пусто"), "star",
                          L::T("Отметьте товар звёздочкой, чтобы он появился здесь."));
  } else if (listsPending) {
    ToolkitUI::Loading(list);
  } else if (store.Received(PrimeShopList::Catalog)) {
    ToolkitUI::EmptyState(list, L::T("Магазин сейчас закрыт"), "trade",
                          L::T("Товары появятся, когда магазин откроется."));
  } else {
    slot.toolkit.Notice(list, L::T("Список товаров не получен"), L::T("Проверьте подключение и повторите."),
                        ToolkitNoticeKind::Info, [this] { return RequestLists(); });
  }
}

void PrimeShopWindow::BuildProduct(Parent list, const PrimeShopProduct& product) {
  // The callbacks below keep this copy and not the product, which belongs to the store's list.
  const std::int32_t id = product.id;
  const bool chosen = basket.lines.Contains(id), favorite = store.IsFavorite(id);
  const Ref<Element> row = ToolkitUI::Box(list, "row commerce-item-row prime-goods-row");
  row->SetName(Concat("prime-product-", id));
  row->ToggleClass("commerce-chosen", chosen);
  slot.items.Icon(row, product.itemId);
  const Ref<Element> text = ToolkitUI::Box(row, "commerce-item-text");
  std::string name = slot.items.labels.Item(product.itemId);
  if (product.count > 1) name += Concat(" × ", product.count);
  ToolkitUI::RichText(text, slot.items.labels.ItemTitle(product.itemId, name), "commerce-item-name");
  if (const std::string badge = Badge(product); !badge.empty())
    ToolkitUI::Text(text, badge, Concat("commerce-item-count prime-badge prime-badge-", product.panel));
  AddPrice(slot.items, row, product.price);
  // The star needs only a connection, so it can be pressed during a purchase, unlike the basket
  // button beside it.
  const Ref<ui::Button> star =
      slot.toolkit.Request(row, "", [this, id] { return ToggleFavorite(id); },
                           {.name = Concat("prime-star-", id),
                            .classes = favorite ? "prime-star prime-star-on" : "prime-star",
                            .enabled = Online(),
                            .glyph = favorite ? "star-filled" : "star",
                            .hint = favorite ? L::T("Убрать из избранного") : L::T("В избранное")});
  slot.toolkit.Button(row, "", [this, id] { ToggleBasket(id); },
                      {.name = Concat("prime-add-", id),
                       .classes = "commerce-add",
                       .enabled = !Buying(),
                       .glyph = chosen ? "close" : "plus",
                       .hint = chosen ? L::T("Убрать из покупки") : L::T("Добавить в покупку")});
  IgnoreDoubleTaps(star);
  IgnoreDoubleTaps(row, star);
  // A click on a button or the icon also reaches the row. Without the check for them, one press on
  // the plus would toggle the line twice and change nothing. The row is no toolkit button, so the
  // handler plays the sound and asks for a new view itself.
  row->On<Click>([this, id](Click& click) {
    if (Buying() || click.target->Closest<ui::Button>() || click.target->Closest(".commerce-icon")) return;
    GameAudioSettings::Click();
    ToggleBasket(id);
    slot.toolkit.invalidate();
  });
}

// ---- The deal

void PrimeShopWindow::BuildDeal(Parent pane) {
  ToolkitUI::Text(ToolkitUI::Box(pane, "row commerce-pane-heading"), giftMode ? L::T("Подарок") : L::T("Покупка"),
                  "commerce-heading");
  const Ref<Element> list = ToolkitUI::Scroll(pane, "commerce-scroll commerce-deal-scroll");
  list->SetName("prime-shop-basket");
  if (basket.lines.empty())
    ToolkitUI::EmptyState(list, L::T("Выберите товар слева"), "trade",
                          L::T("Нажмите на товар, чтобы добавить его в покупку."));
  // A line whose product cannot be found stays in the basket but is not drawn.
  for (const auto& [id, typed] : basket.lines) {
    if (const PrimeShopProduct* product = store.Find(id)) BuildLine(list, *product, typed);
  }
  if (giftMode) BuildGiftForm(list);

  const Ref<Element> footer = ToolkitUI::Box(pane, "commerce-deal-footer");
  const Ref<Element> summary = ToolkitUI::Box(footer, "row commerce-summary-row");
  ToolkitUI::Text(summary, L::T("Итого"), "grow commerce-summary-label");
  // The total, the hint and the buy button start without text; RefreshDeal fills them in at the
  // end of this method.
  total = ToolkitUI::Text(summary, "", "commerce-summary-value commerce-total");
  total->SetName("prime-shop-total");
  slot.items.Picture(summary, OstraItemId, "prime-ostra");
  hint = ToolkitUI::Text(footer, "", "commerce-short commerce-confirm-hint");

  const Ref<Element> actions = ToolkitUI::Box(footer, "row commerce-actions commerce-deal-actions");
  // The button's state dates from the last build, so the callback checks again whether a purchase
  // is running. The gift button does the same.
  const auto clear = [this] {
    if (Buying()) return;
    basket.lines.Clear();
    giftMode = false;
    giving = {};
  };
  slot.toolkit.Button(actions, L::T("Отмена"), clear,
                      {.name = "prime-shop-clear", .enabled = !basket.lines.empty() && !Buying()});
  const auto turn = [this] {
    if (Buying()) return;
    // Both flags take the new mode, so the form is scrolled into view when it opens and not when
    // it closes.
    giftMode = revealsGift = !giftMode;
    giving = {};
  };
  gift = slot.toolkit.Button(actions, L::T("Подарок"), turn,
                             {.name = "prime-shop-gift",
                              .classes = giftMode ? "selected" : "",
                              .hint = L::T("Отправить покупку другому персонажу по почте")});
  // The mode is read at the press, not when the button is made.
  buy = slot.toolkit.Request(actions, "", [this] { return giftMode ? SendGift() : Purchase(); },
                             {.name = "prime-shop-buy", .kind = ButtonKind::Primary});
  SetSubject(buy, giving.armed);
  RefreshDeal();
  // The balance is not part of Key, so a change of it would not rebuild the view. The callback
  // keeps the last balance it has seen: when 500 becomes 350, the exchange returns 500, the two
  // differ, and the footer is refreshed once.
  total->Every(LiveSeconds, [this, shown = Bag().Ostra()]() mutable {
    if (std::exchange(shown, Bag().Ostra()) != Bag().Ostra()) RefreshDeal();
  });
}

void PrimeShopWindow::RefreshDeal() {
  const Sum sum = BasketSum();
  const bool empty = basket.lines.empty(), lacking = !empty && Bag().Ostra() < sum.cost;
  const bool giftArmed = !giving.armed.empty();
  const bool several = giftMode && basket.lines.size() > 1;
  // A cost of 120 with a balance of 500 reads "120 (500)"; an empty basket shows a dash for the
  // cost.
  total->SetText(Concat(empty ? "—" : ServiceAmount(sum.cost), " (", ServiceAmount(Bag().Ostra()), ')'));
  total->ToggleClass("commerce-short", lacking);
  // Only one hint fits, so the first that applies wins: too many lines for a gift, then the
  // pending confirmation, then the lack of money.
  hint->SetText(several     ? L::T("Подарить можно один товар: оставьте в покупке одну строку.")
                : giftArmed ? L::T("Подарок нельзя отменить. Нажмите ещё раз, чтобы отправить.")
                : lacking   ? L::T("Не хватает остр.")
                            : "");
  hint->Show(!hint->Text().empty());
  // In gift mode the button stays enabled whatever the basket holds, as it is also the way back to
  // a purchase.
  gift->SetEnabled(!Buying() && (giftMode || basket.lines.size() == 1));
  buy->SetEnabled(CanBuy());
  // During a run of three lines with the second one sent, this reads "Покупка 2/3…".
  buy->SetText(Buying()    ? giftMode ? L::T("Отправка…") : L::F("Покупка {0}/{1}…", std::min(sent, lines), lines)
                  : !giftMode ? L::T("Купить")
               : giftArmed ? L::T("Подтвердить")
                           : L::T("Подарить"));
}

void PrimeShopWindow::BuildLine(Parent list, const PrimeShopProduct& product, const std::string& typed) {
  const std::int32_t id = product.id;
  const Ref<Element> row = ToolkitUI::Box(list, "commerce-deal-row");
  row->SetName(Concat("prime-deal-", id));
  const Ref<Element> top = ToolkitUI::Box(row, "row commerce-deal-top");
  slot.items.Icon(top, product.itemId);
  const Ref<Element> text = ToolkitUI::Box(top, "commerce-item-text");
  ToolkitUI::RichText(text, slot.items.labels.ItemTitle(product.itemId), "commerce-item-name");
  const Ref<Label> line = ToolkitUI::Text(text, "", "commerce-item-count");
  // The product is captured by value, so typing does not depend on the store's list. With 10 items
  // per purchase, a price of 25 and "3" typed, the line reads "× 30 · 75 остр". A count of 0 is
  // treated as 1.
  const auto show = [this, line, product](const std::string& now) {
    const auto amount = basket.amounts.Parse(now);
    line->SetText(amount ? Concat("× ", ServiceAmount(*amount * std::max(1, product.count)), " · ",
                                  L::F("{0} остр", ServiceAmount(*amount * product.price)))
                         : L::F("Введите количество от 1 до {0}", basket.amounts.high));
  };
  // The text is kept as typed, even when it is no valid amount; BasketSum then blocks the
  // purchase. A changed amount also withdraws the first press of a gift, which was made for the
  // old one.
  const auto change = [this, id, show](const std::string& now) {
    if (Buying()) return;
    if (std::string* kept = basket.lines.Find(id)) *kept = now;
    giving = {};
    show(now);
    RefreshDeal();
  };
  show(typed);
  const Ref<Element> stepper = Stepper(top, Concat("prime-amount-", id), typed, basket.amounts, change);
  stepper->SetEnabled(!Buying());
  stepper->Find<TextField>()->tooltip = L::F("Количество покупок (1–{0})", basket.amounts.high);
  slot.toolkit.Button(top, "", [this, id] { ToggleBasket(id); },
                      {.name = Concat("prime-remove-", id),
                       .kind = ButtonKind::Weighty,
                       .classes = "commerce-remove",
                       .enabled = !Buying(),
                       .glyph = "close",
                       .hint = L::T("Убрать из покупки")});
}

void PrimeShopWindow::BuildGiftForm(Parent list) {
  const Ref<Element> form = ToolkitUI::Box(list, "prime-gift-form");
  form->SetName("prime-gift-form");
  // A new name withdraws the first press, so a gift cannot be confirmed for someone else. The
  // footer is refreshed because CanBuy refuses a blank receiver.
  const auto name = [this](const std::string& typed) {
    receiver = typed;
    giving = {};
    RefreshDeal();
  };
  const Ref<TextField> field = ToolkitUI::Field(
      form, L::T("Кому"), receiver, name,
      {.name = "prime-gift-receiver", .enabled = !Buying(), .maxLength = PrimeShopRequests::ReceiverLimit});
  field->tooltip = L::T("Имя персонажа, который получит подарок на почту");
  // The flag is cleared as it is read, so later rebuilds leave the scroll position alone.
  if (std::exchange(revealsGift, false)) list->Closest<ScrollView>()->Reveal(field);
  // The message plays no part in CanBuy, so the footer needs no refresh.
  ToolkitUI::Field(form, L::T("Сообщение"), message, [this](const std::string& typed) { message = typed; },
                   {.name = "prime-gift-message", .enabled = !Buying(), .maxLength = GiftMessageLimit});
  ToolkitUI::Text(form, L::T("Подарок придёт получателю письмом; остра спишется с вас."), "dim prime-gift-note");
}

}  // namespace orvessa
