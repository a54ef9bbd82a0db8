/*
 * Draws the private store window in its three forms: the start screen, the editor of the player's
 * own store, and another player's store. Build picks the form and fills a pane of goods and a pane
 * with the deal, which share the drafts: the chosen rows with their quantity and price as typed
 * text. Choosing or removing a row leads to a rebuild, while typing only refreshes the labels of
 * that row and the footer. Labels and fields are found again by names made from the row's slot.
 * RefreshDeal comes last in a build, because it writes to elements that the deal pane has created.
 */
#include <algorithm>

#include "data/labels/item_title_text.h"
#include "runtime/text.h"
#include "trade/private_stores/private_stores_window.h"
#include "ui/presses/presses.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/amounts.h"
#include "windows/shared/count_badge.h"
#include "windows/shared/item_views.h"
#include "windows/shared/stepper.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

// The price length is enough for the largest 64-bit amount, which has 19 digits.
constexpr int FilterLength = 40, PriceDigits = 19, SmallestBadge = 2;
// Seconds between two checks for newly arrived item names.
constexpr double NamesSeconds = 0.1;

std::string Ostra(std::int64_t amount) { return ServiceAmount(amount) + L::T(" остр"); }

// The one place where row names are made, so building and later lookups agree. The part "amount"
// and slot 7 give "private-store-amount-7".
std::string RowName(std::string_view part, const PrivateStoreRow& row) {
  return Concat("private-store-", part, '-', row.slot);
}

// Writes plain digits instead of the display form of ServiceAmount, because the field's text is
// what gets parsed. The field must exist inside the box; the lookup is not checked.
void Put(Parent box, const std::string& field, std::int64_t amount) {
  box->Find<TextField>('#' + field)->SetValue(Concat(amount));
}

}  // namespace

WindowFrame PrivateStoresWindow::Frame() const {
  std::string title = L::T("Личная лавка");
  if (ShowsOwn()) {
    title = L::T("Моя лавка");
  } else if (store.OwnerId() >= 1) {
    // An owner's id of 1 or more means that a store is being visited. Without one the general
    // title stays.
    title = L::F("Личная лавка - {0}", PrivateStoreOwnerName());
  }
  return {.title = std::move(title),
          .sheet = "MobileInterface/PrivateStores",
          .name = "native-private-stores",
          .maxWidth = 1100};
}

void PrivateStoresWindow::Key(ViewKey& key) const {
  // The drafts themselves are not in the key; the edits counter stands for changes to them. Typing
  // does not raise it, so the field keeps its place while the player writes.
  key.Add(store.Revision(), edits, packageSale, notice, atHome, PrivateStoreSign(), Bag().ContentRevision());
}

void PrivateStoresWindow::Build(const ToolkitWindow& window) {
  // Drops the elements of the last build. Later code tests parts.goods to learn whether this build
  // has a goods list.
  parts = {};
  // Goods rows and their callbacks hold references into this list, so it has to stay the one the
  // view was built from.
  built = store.Own() ? store.Available() : store.Rows();
  // The editor needs a list that has arrived and a store that is being set up. Until both hold,
  // the player's own store shows the start screen, which has its own loading state.
  const bool editing = store.Own() && store.HasList() && store.SettingUp();
  if (ShowsOwn() && !editing) return BuildPrivateStoreStart(window.body);
  if (!store.HasList()) return void(ToolkitUI::Loading(window.body));
  if (store.Own()) BuildTabs(window);
  const Ref<Element> columns = ToolkitUI::Box(window.body, "commerce-trade-columns");
  columns->AddClass(store.Own() ? "private-store-editor" : "private-store-shop");
  BuildGoods(ToolkitUI::Box(columns, "commerce-available"));
  BuildDeal(ToolkitUI::Box(columns, "commerce-offers"));
  RefreshDeal();
}

// ---- Which store to open

void PrivateStoresWindow::BuildPrivateStoreStart(Parent body) {
  // While an action is pending there are no cards, so a second one cannot be chosen.
  if (store.Pending()) return void(ToolkitUI::Loading(body));
  const Ref<Element> list = ToolkitUI::Scroll(body, "grow private-store-start");
  const bool running = PrivateStoreActive(store.OwnOperationType());
  if (running) BuildStatus(list);
  ToolkitUI::Text(list, running ? L::T("Открыть другую лавку") : L::T("Что откроем?"), "commerce-heading");
  // Each choice closes the store that is open, so none may lie where "Open the store" was pressed.
  const Ref<Element> choices = ToolkitUI::Box(list, "row private-store-choices");
  choices->ToggleClass("private-store-others", running);
  // This lambda is used only within the method and may capture by reference. The callback inside
  // it lives on with the card and therefore copies the action.
  const auto choice = [&](StoreAction action, std::string_view glyph, const std::string& title,
                          const std::string& hint) {
    const Ref<ui::Button> card =
        slot.toolkit.Request(choices, "", [this, action] { return OpenPrivateStoreAction(action); },
                             {.name = Concat("private-store-choice-", int(action)),
                              .kind = running ? ButtonKind::Final : ButtonKind::Plain,
                              .classes = "private-store-choice"});
    ToolkitUI::Ignored(card->Add<ToolkitGlyph>(glyph));
    ToolkitUI::Ignored(ToolkitUI::Text(card, title, "private-store-choice-title"));
    ToolkitUI::Ignored(ToolkitUI::Text(card, hint, "dim private-store-choice-hint"));
  };
  choice(SellAction, "bag", L::T("Продажа"), L::T("Выставить предметы из сумки по своей цене"));
  choice(PackageAction, "diamond", L::T("Пакетом"), L::T("Покупатель забирает всё сразу одной сделкой"));
  choice(BuyAction, "trade", L::T("Скупка"), L::T("Покупать у игроков нужные предметы по своей цене"));
  const Ref<Element> visit = ToolkitUI::Box(list, "row private-store-visit");
  ToolkitUI::Text(visit,
                  L::T("Чтобы купить или продать другому игроку, дважды нажмите на него или его вывеску в мире."),
                  "grow dim private-store-visit-text");
  slot.toolkit.Request(visit, L::T("Лавка цели"), [this] { return ViewSelectedPrivateStore(); },
                       {.name = "private-store-target", .hint = L::T("Открыть лавку выбранного игрока")});
}

// A type that is neither buying nor a package is shown as a plain sale.
void PrivateStoresWindow::BuildStatus(Parent list) {
  const std::int32_t type = store.OwnOperationType();
  const WorldEntity* player = Stores().world.Player();
  const bool buys = type == StoreOperation::Buy, package = type == StoreOperation::PackageSell;
  std::string kind = buys ? L::T("Скупка") : package ? L::T("Продажа пакетом") : L::T("Продажа");
  // The sign comes from the player's entity in the world, which may be missing; the kind is then
  // shown alone. A package uses the title of a sale.
  if (const std::string above = !player ? ""
                                : buys  ? player->privateStoreBuyTitle
                                        : player->privateStoreSellTitle;
      !above.empty())
    kind += Concat(" · ", L::F("«{0}»", above));

  const Ref<Element> box = ToolkitUI::Box(list, "modal-notice private-store-status");
  const Ref<Element> top = ToolkitUI::Box(box, "row");
  top->Add<ToolkitGlyph>("trade")->SetName("private-store-status-glyph");
  const Ref<Element> text = ToolkitUI::Box(top, "grow");
  ToolkitUI::Text(text, L::T("Ваша лавка открыта"), "modal-notice-title");
  ToolkitUI::Text(text, kind, "dim private-store-status-kind");
  const Ref<Element> actions = ToolkitUI::Box(box, "row modal-notice-actions");
  // Opens the same kind of store again, so the change button does not turn a package into a plain
  // sale.
  const int action = buys ? BuyAction : package ? PackageAction : SellAction;
  slot.toolkit.Request(actions, L::T("Изменить товары"), [this, action] { return OpenPrivateStoreAction(action); },
                       {.name = "private-store-change", .kind = ButtonKind::Primary});
  slot.toolkit.Request(actions, L::T("Закрыть лавку"), [this] { return QuitPrivateStore(); },
                       {.name = "private-store-quit"});
  ToolkitUI::Text(box, L::T("Изменение временно закрывает лавку: покупатели снова увидят её после «Открыть лавку»."),
                  "dim private-store-status-hint");
}

// ---- What there is

void PrivateStoresWindow::BuildTabs(const ToolkitWindow& window) {
  // These are positions in the list of titles below and must keep its order.
  constexpr int Selling = 0, Package = 1, Buying = 2;
  const auto change = [this](int index) { SelectPrivateStoreTab(index).Detach(); };
  const Ref<TabBar> tabs = slot.toolkit.Tabs(window.header, {L::T("Продажа"), L::T("Пакетом"), L::T("Скупка")},
                                             store.Buys()  ? Buying
                                             : packageSale ? Package
                                                           : Selling,
                                             change, "private-store-tabs");
  tabs->SetEnabled(!store.Pending());
  for (const int tab : {Selling, Package, Buying}) tabs->Header(tab)->SetName(Concat("private-store-tab-", tab));
  window.PutBeforeCross(tabs);
  window.PutBeforeCross(slot.toolkit.Request(
      window.header, L::T("Лавка цели"), [this] { return ViewSelectedPrivateStore(); },
      {.name = "private-store-target", .enabled = !store.Pending(), .hint = L::T("Открыть лавку выбранного игрока")}));
}

void PrivateStoresWindow::BuildGoodsHeading(Parent pane) {
  const Ref<Element> heading = ToolkitUI::Box(pane, "row commerce-pane-heading");
  if (store.Own()) {
    ToolkitUI::Text(heading, store.Buys() ? L::T("Что скупать") : L::T("Предметы в сумке"), "grow commerce-heading");
    // The text is kept even when there is no list to filter: an empty one leaves parts.goods
    // unset.
    const auto typed = [this](const std::string& text) {
      filter = text;
      if (parts.goods) FilterGoods();
    };
    ToolkitUI::Field(heading, "", filter, typed,
                     {.name = "private-store-search",
                      .classes = "private-store-search",
                      .maxLength = FilterLength,
                      .placeholder = L::T("Поиск")})
        ->tooltip = L::T("Поиск по названию предмета");
    return;
  }
  // A store without a sign is headed by what it does.
  const std::string& above = PrivateStoreSign();
  ToolkitUI::Text(heading,
                  !above.empty() ? above
                  : store.Buys() ? L::T("Скупает")
                                 : L::T("Товары"),
                  "grow commerce-heading private-store-sign");
  ToolkitUI::Text(heading,
                  store.Packaged() ? L::T("Пакетом")
                  : store.Buys()   ? L::T("Покупает")
                                   : L::T("Продаёт"),
                  "dim private-store-kind-badge");
}

void PrivateStoresWindow::BuildGoods(Parent pane) {
  BuildGoodsHeading(pane);
  // Each of these cases returns before the list is made, which leaves parts.goods and
  // parts.nothing unset.
  if (built->empty()) {
    if (!store.Own()) return void(ToolkitUI::EmptyState(pane, L::T("В лавке нет товаров"), "trade"));
    if (store.Buys()) return void(ToolkitUI::EmptyState(pane, L::T("Нет предметов для скупки"), "bag"));
    ToolkitUI::EmptyState(pane, L::T("В сумке нет предметов для продажи"), "bag",
                          L::T("Надетые и непередаваемые предметы выставить нельзя."));
    return;
  }
  parts.nothing = ToolkitUI::Text(pane, L::T("Ничего не найдено"), "dim private-store-nothing");
  // The grid starts with no rows and gets its number from FilterGoods. Its index counts the
  // matches, not the goods: with matches 0 and 3, index 1 draws row 3 of the built list.
  goodsGrid.Build(pane, "private-store-goods", 0, [this](Parent line, int index) {
    BuildGoodsRow(ToolkitUI::Box(line, "grow"), (*built)[matches[index]]);
  });
  parts.goods = pane->Find("#private-store-goods");
  // Item names can arrive after the list is drawn, and a search that found nothing may then find
  // something.
  parts.goods->Every(NamesSeconds, [this] {
    if (names.Key() != namesFiltered) FilterGoods();
  });
  // FilterGoods stops when the matches have not changed. With the old ones left in place, an equal
  // result would leave the new grid at its zero rows.
  matches.clear();
  FilterGoods();
}

void PrivateStoresWindow::FilterGoods() {
  // Only the player's own store has a search field, so text left from it must not hide goods in
  // someone else's.
  const std::string_view wanted = store.Own() ? Trim(filter) : "";
  bool loading = false;
  // Compares without regard to case and on the plain title, with its formatting removed. It also
  // notes whether a name is not final yet.
  const auto fits = [&](const InventoryItem& item) {
    loading |= !slot.items.labels.TryItem(item.itemId).isFinal;
    const std::string title = slot.items.labels.ItemTitle(item.itemId, item.enchant);
    return FindNoCase(ItemTitleText::Plain(title), wanted) != wanted.npos;
  };
  // Taken before the titles are read, so a later change of the key makes the timer filter again.
  namesFiltered = names.Key();
  names.Begin();
  std::vector<int> found;
  for (int index = 0; const PrivateStoreRow& row : *built) {
    // An empty search takes each row without asking for its name.
    if (wanted.empty() || fits(row.item)) found.push_back(index);
    ++index;
  }
  names.End();
  // While a name is still loading, "nothing found" would be premature.
  parts.nothing->Show(found.empty() && !loading);
  // The same rows in the same order need no refresh.
  if (found == matches) return;
  matches = std::move(found);
  goodsGrid.Refresh(int(matches.size()));
}

void PrivateStoresWindow::BuildGoodsRow(Parent row, const PrivateStoreRow& goods) {
  const bool drafted = drafts.contains(goods.slot);
  // Someone else's package is taken whole, so its rows cannot be picked and are drawn without a
  // button.
  const bool fixed = !store.Own() && store.Packaged();
  // In the player's own store a full list stops new rows, but a chosen one can still be removed.
  // In another store the row needs a count and an object of at least 1; where that store buys, an
  // object id below 1 means the player has no such item.
  const bool offered = store.Own() ? drafted || !Full() : goods.item.count >= 1 && goods.item.objectId >= 1;
  row->SetName(RowName("row", goods));
  row->AddClass("row commerce-item-row");
  row->ToggleClass("commerce-chosen", drafted);

  const Ref<Element> icon = slot.items.Icon(row, goods.item);
  // The label is made here without text, and RefreshGoodsRow fills it in.
  if (PrivateStoreIconStock(goods) >= 0)
    ToolkitUI::Ignored(ToolkitUI::Text(icon, "", "badge count"))->SetName(RowName("stock", goods));

  // The rest of the row is a single button.
  const auto toggle = [this, &goods] { TogglePrivateStoreRow(goods); };
  const Ref<Element> rest =
      fixed ? ToolkitUI::Box(row)
            : Ref<Element>(slot.toolkit.Button(row, "", toggle,
                                               {.name = RowName("pick", goods),
                                                .enabled = offered && Editable() && !store.OwnerClosed(),
                                                .hint = GoodsHint(goods)}));
  // The button toggles, so the second tap of a double tap would undo the first.
  if (!fixed) IgnoreDoubleTaps(rest);
  rest->RemoveClass("dialog-action");
  rest->AddClass("row grow commerce-row-rest");
  const Ref<Element> text = ToolkitUI::Box(rest, "commerce-item-text");
  ToolkitUI::RichText(text, slot.items.labels.ItemTitle(goods.item.itemId, goods.item.enchant), "commerce-item-name");
  ToolkitUI::Text(text, "", "commerce-item-count")->SetName(RowName("detail", goods));
  if (!store.Own()) ToolkitUI::Text(rest, Ostra(goods.unitPrice), "commerce-price");
  if (!fixed) rest->Add<ToolkitGlyph>(drafted ? "close" : "plus")->AddClass("commerce-row-glyph");
  // The row itself is searched, not the whole list, as the note at RefreshGoodsRow explains.
  RefreshGoodsRow(row, goods);
}

// The words take the visitor's side: where the store buys, the visitor sells.
std::string PrivateStoresWindow::GoodsHint(const PrivateStoreRow& row) const {
  const bool drafted = drafts.contains(row.slot);
  if (!store.Own()) {
    if (store.Buys()) return drafted ? L::T("Убрать из продажи") : L::T("Добавить в продажу");
    return drafted ? L::T("Убрать из покупки") : L::T("Добавить в покупку");
  }
  if (drafted) return L::T("Убрать из лавки");
  return Full() ? L::F("В лавке не больше {0} строк", store.Limit()) : L::T("Добавить в лавку");
}

// Builds the small text under the name from what is drafted, owned and on offer. With 10 on offer
// and 3 drafted it reads "В сделке: 3 · Осталось: 7".
std::string PrivateStoresWindow::PrivateStoreGoodsDetail(const PrivateStoreRow& row) const {
  const std::int64_t taken = PrivateStoreTaken(row.slot), owned = PrivateStoreOwned(row), count = row.item.count;
  // Stops at 0, since a draft can hold more than there is.
  const auto left = [taken](std::int64_t of) { return ServiceAmount(std::max<std::int64_t>(0, of - taken)); };
  const auto shared = [&](std::int64_t of) {
    return Concat(L::T("В сделке: "), ServiceAmount(taken), " · ", L::T("Осталось: "), left(of));
  };
  std::string text;
  if (store.Own()) {
    if (store.Buys()) {
      // In a buying store this is only information: what the player already has does not limit the
      // order.
      if (owned >= 1 && row.item.objectId >= 1) text = L::T("У вас: ") + ServiceAmount(owned);
    } else {
      text = taken < 1 ? "× " + ServiceAmount(owned) : shared(owned);
    }
    if (row.referencePrice >= 1)
      text += Concat(text.empty() ? "" : " · ", L::T("в магазине "), ServiceAmount(row.referencePrice));
    return text;
  }
  if (!store.Buys()) {
    // A single item needs no count. RefreshGoodsRow hides the label when the text is empty.
    if (count < 2) return "";
    return taken < 1 ? L::T("Доступно: ") + ServiceAmount(count) : shared(count);
  }
  // Both numbers shrink as the player drafts more. An order for 20 with 8 owned and 5 drafted
  // reads "Нужно: 15 · у вас 3".
  const bool none = row.item.objectId < 1 || owned < 1;
  return Concat(L::T("Нужно: "), left(row.orderQuantity), " · ",
                none ? L::T("у вас нет") : Concat(L::T("у вас "), left(owned)));
}

// Returns -1 for a single item, which needs no number.
std::int64_t PrivateStoresWindow::PrivateStoreIconStock(const PrivateStoreRow& row) const {
  // The player's own buying store counts as 0 here and so gets no badge.
  const std::int64_t stock = store.Own()    ? (store.Buys() ? 0 : PrivateStoreOwned(row))
                             : store.Buys() ? row.orderQuantity
                                            : row.item.count;
  // The whole stock decides whether there is a badge, and only then is the drafted part taken off.
  // A stock of 5 with 5 drafted shows 0 and does not lose its badge.
  return stock < SmallestBadge ? -1 : std::max<std::int64_t>(0, stock - PrivateStoreTaken(row.slot));
}

// ---- The deal

void PrivateStoresWindow::BuildDeal(Parent pane) {
  // The rows are held by pointer, and the line builder below keeps a copy of this vector, as it
  // can be called after the method has returned.
  const std::vector<const PrivateStoreRow*> picked = Picked();
  const int count = int(picked.size());
  BuildDealHeading(pane, count);
  if (picked.empty()) {
    const std::string title = store.Own() ? L::T("Добавьте предметы слева") : L::T("Выберите товар слева");
    std::string hint;
    if (store.Own()) {
      hint = store.Buys() ? L::T("Затем укажите, сколько купить и цену за штуку.")
                          : L::T("Затем укажите количество и цену за штуку.");
    } else {
      hint = store.Buys() ? L::T("Нажмите на предмет, чтобы продать его игроку.")
                          : L::T("Нажмите на товар, чтобы добавить его в покупку.");
    }
    ToolkitUI::EmptyState(pane, title, "trade", hint);
  } else if (store.Own() || store.Packaged()) {
    (store.Own() ? ownLines : packageLines)
        .Build(pane, "private-store-lines", count, [this, picked](Parent line, int index) {
          // After a purchase the draft is gone before the view is rebuilt.
          if (drafts.contains(picked[index]->slot)) BuildLine(ToolkitUI::Box(line, "grow"), *picked[index]);
        });
  } else {
    // A visitor's basket is built at once as a plain scroll list, without the line builder used
    // for the other two.
    const Ref<Element> list = ToolkitUI::Scroll(pane, "commerce-scroll private-store-basket");
    for (const PrivateStoreRow* row : picked) BuildLine(ToolkitUI::Box(list), *row);
  }
  BuildDealFooter(pane, count);
}

void PrivateStoresWindow::BuildDealHeading(Parent pane, int picked) {
  const Ref<Element> heading = ToolkitUI::Box(pane, "row commerce-pane-heading");
  if (!store.Own()) {
    ToolkitUI::Text(heading, store.Buys() ? L::T("Продажа") : L::T("Покупка"), "commerce-heading");
    ToolkitUI::Text(heading, picked > 0 ? Concat(picked) : "", "commerce-selection-count")->tooltip =
        L::T("Позиций в сделке");
  } else {
    // The sign is only stored. It has no bearing on the total or the button, so nothing is
    // refreshed.
    ToolkitUI::Field(heading, "", sign, [this](const std::string& typed) { sign = typed; },
                     {.name = "private-store-sign",
                      .classes = "grow private-store-sign-field",
                      .enabled = !store.Pending(),
                      .maxLength = PrivateStoresRequests::MaximumTitle,
                      .placeholder = store.Buys() ? L::T("Вывеска, например: Куплю кристаллы")
                                                  : L::T("Вывеска, например: Дёшево оружие")})
        ->tooltip = L::T("Вывеска: текст над персонажем, до 29 символов");
    // Until the server has sent the limit, the count stands alone: "3" and not "3 / 5".
    const bool known = store.LimitsKnown();
    const Ref<Label> lines = ToolkitUI::Text(heading, known ? Concat(picked, " / ", store.Limit()) : Concat(picked),
                                             "dim private-store-count");
    lines->tooltip = known ? L::F("Строк в лавке: {0}, максимум {1}", picked, store.Limit())
                           : L::T("Ожидаем серверный лимит лавки.");
    // More lines than the limit are marked here, and RefreshDeal keeps the store from opening for
    // the same reason.
    lines->ToggleClass("commerce-short", known && picked > store.Limit());
  }
  parts.headingBalance = ToolkitUI::Text(heading, "", "commerce-heading-balance");
  parts.headingBalance->tooltip = L::T("Остра у персонажа");
}

// Needs a draft for the row, because the texts and fields are read with drafts.at, which throws
// when there is none.
void PrivateStoresWindow::BuildLine(Parent line, const PrivateStoreRow& row) {
  const bool own = store.Own(), fixed = !own && store.Packaged();
  line->SetName(RowName(own ? "line" : "basket", row));
  line->AddClass("commerce-deal-row");
  const Ref<Element> top = ToolkitUI::Box(line, "row commerce-deal-top");
  slot.items.Icon(top, row.item);
  const Ref<Element> text = ToolkitUI::Box(top, "commerce-item-text");
  ToolkitUI::RichText(text, slot.items.labels.ItemTitle(row.item.itemId, row.item.enchant), "commerce-item-name");
  ToolkitUI::Text(text, "", "commerce-item-count private-store-line-text");
  // A visitor gets a quantity field only where there is a choice: not in a package, whose
  // quantities are fixed, and not when at most one can be taken.
  if (const std::int64_t most = Most(row); !own && !fixed && most > 1) {
    const std::string field = RowName("amount", row);
    Stepper(top, field, drafts.at(row.slot).quantity, {1, most}, Typed(line, row, &PrivateStoreDraft::quantity));
    ToolkitUI::HudButton(top, L::T("Все"), [top, field, most] { Put(top, field, most); },
                         {.name = RowName("all", row),
                          .classes = "private-store-quick",
                          .hint = L::F("Взять все: {0}", ServiceAmount(most))});
  }
  if (!fixed) {
    const std::string hint = own            ? L::T("Убрать из лавки")
                             : store.Buys() ? L::T("Убрать из продажи")
                                            : L::T("Убрать из покупки");
    slot.toolkit.Button(top, "", [this, &row] { TogglePrivateStoreRow(row); },
                        {.name = RowName("remove", row),
                         .kind = ButtonKind::Weighty,
                         .classes = "commerce-remove",
                         .enabled = !own || Editable(),
                         .glyph = "close",
                         .hint = hint});
  }
  if (own) BuildOwnTerms(line, row);
  // Comes after the terms are built, because it also checks the price field among them.
  RefreshLine(line, row);
}

void PrivateStoresWindow::BuildOwnTerms(Parent line, const PrivateStoreRow& row) {
  const std::int64_t most = Most(row);
  const Ref<Element> terms = ToolkitUI::Box(line, "row private-store-terms");
  // Locks the quantity, the price and the quick buttons together.
  terms->SetEnabled(Editable());
  const std::string amountName = RowName("amount", row), priceName = RowName("price", row);
  // With at most one item there is nothing to enter, so a fixed 1 takes the field's place.
  if (most > 1) {
    Stepper(terms, amountName, drafts.at(row.slot).quantity, {1, most}, Typed(line, row, &PrivateStoreDraft::quantity));
    // The button puts up all there is for sale, which has no meaning for an order.
    if (!store.Buys())
      ToolkitUI::HudButton(terms, L::T("Все"), [terms, amountName, most] { Put(terms, amountName, most); },
                           {.name = RowName("all", row),
                            .classes = "private-store-quick",
                            .hint = L::F("Выставить все: {0}", ServiceAmount(most))});
  } else {
    ToolkitUI::Text(terms, "1", "private-store-single");
  }
  ToolkitUI::Text(terms, L::T("Цена"), "dim private-store-price-label");
  ToolkitUI::NumericField(
      terms, "", drafts.at(row.slot).price, Typed(line, row, &PrivateStoreDraft::price),
      {.name = priceName, .classes = "commerce-amount private-store-price", .maxLength = PriceDigits})
      ->tooltip = L::T("Цена за штуку, остра");
  // The shop's price is offered only when it is known; 0 means there is none.
  if (row.referencePrice > 0)
    ToolkitUI::HudButton(terms, L::T("Магазин"),
                         [terms, priceName, price = row.referencePrice] { Put(terms, priceName, price); },
                         {.name = RowName("reference", row),
                          .classes = "private-store-quick",
                          .hint = L::F("Цена в магазине: {0} остр", ServiceAmount(row.referencePrice))});
}

// Makes the change handler for both fields of a draft; the member pointer says which text it
// writes. The handler owns its copy of the line but refers to the row, which must outlive it. The
// draft is looked up at each change and not held, as it can vanish in between.
ToolkitUI::TextChange PrivateStoresWindow::Typed(Parent line, const PrivateStoreRow& row,
                                                 std::string PrivateStoreDraft::* text) {
  return [this, line = line, &row, text](const std::string& typed) {
    const auto draft = drafts.find(row.slot);
    if (draft == drafts.end()) return;  // a new list has arrived, and the view is about to be rebuilt
    draft->second.*text = typed;
    // The line comes first and the footer second. Both read the text stored just above.
    RefreshLine(line, row);
    RefreshDeal();
  };
}

// Updates the line and its row among the goods.
void PrivateStoresWindow::RefreshLine(Parent line, const PrivateStoreRow& row) const {
  line->Find<Label>(".private-store-line-text")->SetText(LineText(row));
  // Only the owner's lines have a price field. A price of 0 is accepted; an empty or unreadable
  // one is marked.
  if (const Ref<TextField> price = line->Find<TextField>('#' + RowName("price", row)))
    price->ToggleClass("commerce-invalid", !AmountRange{0, INT64_MAX}.Parse(price->Value()));
  if (parts.goods) RefreshGoodsRow(parts.goods, row);
}

// `place` is the list, or the row itself while it is being built: other rows may still have old labels of these names.
void PrivateStoresWindow::RefreshGoodsRow(Parent place, const PrivateStoreRow& row) const {
  // Either label may be missing: the row can be filtered out of the list, and the stock label is
  // made only for rows with a badge.
  const Ref<Label> detail = place->Find<Label>('#' + RowName("detail", row)),
                   stock = place->Find<Label>('#' + RowName("stock", row));
  if (detail) {
    detail->SetText(PrivateStoreGoodsDetail(row));
    detail->Show(!detail->Text().empty());
  }
  if (stock) stock->SetText(TradeCountBadge(PrivateStoreIconStock(row)));
}

// Shows the first problem found, or the line's value: 3 at 250 each read "× 3 · 750 остр".
std::string PrivateStoresWindow::LineText(const PrivateStoreRow& row) const {
  const PrivateStoreDraft& draft = drafts.at(row.slot);
  const std::int64_t most = Most(row);
  const auto quantity = AmountRange{1, most}.Parse(draft.quantity);
  // A visitor pays the store's own price, so only the owner's typed price can be unreadable.
  const auto price = store.Own() ? AmountRange{0, INT64_MAX}.Parse(draft.price) : std::optional(row.unitPrice);
  if (!quantity)
    return store.Own() ? L::F("Количество от 1 до {0}", ServiceAmount(most))
                       : L::F("Введите количество от 1 до {0}", ServiceAmount(most));
  if (!price) return L::T("Укажите цену за штуку");
  std::int64_t value;
  // The builtin returns true when the product does not fit in 64 bits. For example, 2 times
  // 5,000,000,000,000,000,000 is above the limit of about 9.2 times ten to the 18th.
  if (__builtin_mul_overflow(*quantity, *price, &value)) return L::T("Слишком большая сумма");
  return Concat("× ", ServiceAmount(*quantity), " · ", Ostra(value));
}

void PrivateStoresWindow::BuildDealFooter(Parent pane, int picked) {
  parts.hint = ToolkitUI::Text(pane, "", "dim commerce-confirm-hint");
  const Ref<Element> footer = ToolkitUI::Box(pane, "commerce-deal-footer"),
                     summary = ToolkitUI::Box(footer, "commerce-summary");
  // A package needs no selection, so the button is placed away from the one in the world that has opened the store.
  footer->ToggleClass("private-store-package", !store.Own() && store.Packaged());
  // Adds a row with a caption and returns the label for its value, which stays empty until
  // RefreshDeal.
  const auto addSum = [&](const std::string& label, std::string_view classes) {
    const Ref<Element> row = ToolkitUI::Box(summary, "row commerce-summary-row");
    ToolkitUI::Text(row, label, "grow commerce-summary-label");
    return ToolkitUI::Text(row, "", classes);
  };
  parts.total = addSum(!store.Own()   ? (store.Buys() ? L::T("Вы получите") : L::T("К оплате"))
                       : store.Buys() ? L::T("Бюджет")
                       : packageSale  ? L::T("Цена пакета")
                                      : L::T("Выручка"),
                       "commerce-total");
  parts.balance = addSum(L::T("У вас"), "commerce-balance");
  parts.balance->Parent()->AddClass("commerce-balance-row");
  // A seller's balance does not matter to the sale, so its row is hidden. The label must still
  // exist, because RefreshDeal writes to it in each form of the store.
  if (store.Own() && !store.Buys()) parts.balance->Parent()->Show(false);
  parts.shortage = ToolkitUI::Text(summary, "", "commerce-short commerce-shortage");

  const Ref<Element> actions = ToolkitUI::Box(footer, "row commerce-actions");
  // Only a visitor's free selection can be cleared at once; a package has no selection, and the
  // owner removes lines one by one.
  if (!store.Own() && !store.Packaged()) {
    const auto clear = [this] {
      drafts.clear();
      // Clearing the drafts alone would not change the key, and the old lines would stay on
      // screen.
      ++edits;
    };
    slot.toolkit.Button(actions, L::T("Отмена"), clear, {.name = "private-store-clear", .enabled = picked > 0});
  }
  const std::string caption = store.Own()        ? L::T("Открыть лавку")
                              : store.Buys()     ? L::T("Продать")
                              : store.Packaged() ? L::T("Купить пакет")
                                                 : L::T("Купить");
  parts.go = slot.toolkit.Request(
      actions, caption, [this] { return ConfirmPrivateStore(); },
      {.name = store.Own() ? "private-store-open" : "private-store-trade", .kind = ButtonKind::Primary});
}

// Gives one reason at a time. For the owner, a lost line comes before an outdated list, and that
// before a missing limit; the note on packages appears only when none of these applies.
std::string PrivateStoresWindow::DealHint() const {
  if (!store.Own()) {
    if (store.OwnerClosed()) return L::T("Владелец закрыл лавку.");
    return store.Packaged() ? L::T("Лавка продаёт всё одним пакетом.") : "";
  }
  if (draftIncomplete)
    return L::T("Сервер вернул строку, которой больше нет. Обновите лавку: откройте вкладку заново.");
  if (!store.Fresh() && !store.Pending()) return L::T("Список устарел. Откройте вкладку заново.");
  if (!store.LimitsKnown()) return L::T("Ожидаем серверный лимит лавки.");
  return packageSale && !store.Buys() && !drafts.empty() ? L::T("Покупатель забирает всё сразу одной сделкой") : "";
}

void PrivateStoresWindow::RefreshDeal() const {
  // The player pays when owning a store that buys or visiting one that sells. In the other two
  // cases the player receives money, and the balance is not checked.
  const bool own = store.Own(), pays = own == store.Buys();
  const int picked = int(drafts.size());
  const std::optional<std::int64_t> total = PrivateStoreDraftTotal();
  const std::int64_t balance = Bag().Ostra();
  // An empty total compares as less than a number, so lacks is true only when there is a total.
  // The shortage text below relies on that when it reads the value.
  const bool lacks = pays && total > balance;
  // A dash stands for an empty deal. When lines are there but give no total, the owner is asked to
  // check the prices, while a visitor, who cannot change them, sees the dash.
  parts.total->SetText(picked == 0 ? "—" : total ? Ostra(*total) : own ? L::T("проверьте цены") : "—");
  parts.total->ToggleClass("commerce-short", lacks || (own && !total));
  for (const Ref<Label>& label : {parts.balance, parts.headingBalance}) {
    label->SetText(Ostra(balance));
    label->ToggleClass("commerce-short", lacks);
  }
  parts.shortage->SetText(lacks ? L::F("Не хватает {0} остр", ServiceAmount(*total - balance)) : "");
  parts.shortage->Show(lacks);
  parts.hint->SetText(DealHint());
  parts.hint->Show(!parts.hint->Text().empty());
  // The owner needs a complete draft and a known limit that is not exceeded; a visitor only needs
  // the store to be open still.
  const bool ready = own ? !draftIncomplete && store.LimitsKnown() && picked <= store.Limit() : !store.OwnerClosed();
  // An empty deal stays disabled even if it has a total.
  parts.go->SetEnabled(total && !lacks && picked > 0 && Editable() && ready);
}

}  // namespace orvessa
