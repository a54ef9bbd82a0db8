/*
 * Draws the commerce window afresh each frame and reads the player's input while drawing. Draw
 * first compares the content revision and the tab with those of the last frame, because the open
 * editor or summary may refer to an older list, and then picks a screen from the store's kind.
 * Chosen rows and amounts live in the panel's cart and are changed through the panel, which checks
 * them and leaves its messages in the notice; what is kept here is which view is open, the
 * selected key and the typed text. Requests are started as detached tasks, so their results show
 * up in later frames.
 */
#include "trade/shop/commerce_fallback.h"

#include <algorithm>

#include "engine/engine.h"
#include "engine/gui/gui.h"
#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "trade/shop/commerce_panel.h"
#include "ui/toolkit/mobile_ui_theme.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

using Theme = MobileUITheme;
using Kind = CommerceKind;

// The rooms are heights cut from the body and include the gap below the control: tabs 36 high take
// 44, a header 24 high takes 30. Bottom serves twice, as the height kept free under a list and as
// the width that a bottom button gives up to the icon beside it.
constexpr float Control = GameWindowControls::ControlHeight, Bottom = 48, SearchRoom = 48, HeaderRoom = 30,
                TabsRoom = 44;
// Keeps a list's height positive in a very low window. With a body 60 high, 30 above and 48 below,
// the sum gives -18 and the view becomes 24 high, so it then overlaps the bottom row.
constexpr float LeastHeight = 24;

auto Number = GameWindowControls::Number;

// The caller passes Bottom as less when BottomIcon is drawn too, otherwise the two would overlap.
Rect BottomRow(const Rect& body, float less = 0) { return {body.x, body.MaxY() - Control, body.width - less, Control}; }
Rect BottomIcon(const Rect& body) { return {body.MaxX() - Control, body.MaxY() - Control, Control, Control}; }
Rect Below(const Rect& body, float top, float bottom) {
  return {body.x, body.y + top, body.width, std::max(LeastHeight, body.height - top - bottom)};
}

}  // namespace

// The views share one controls object, and with it the scroll position. Code that sets a flag
// directly, as FollowLists does, leaves that position as it is.
void CommerceFallback::Show(bool& view, bool on) {
  view = on;
  controls.ToTheTop();
}

// Compares with the values of the last call and does nothing when both are equal, so an editor
// stays open from frame to frame.
void CommerceFallback::FollowLists() {
  if (contentSeen == panel.store.ContentRevision() && tabSeen == panel.cart.Tab()) return;
  contentSeen = panel.store.ContentRevision();
  tabSeen = panel.cart.Tab();
  // A summary that was open when the content changed has to be opened again, so the player doesn't
  // confirm a list that was replaced under his finger.
  confirming = false;
  // In a shop a key can be an index of the refund list and may name another row in the new one, so
  // the editor closes. A trade keeps it open, since DrawTrade looks the object id up again and
  // closes the editor itself when the item is gone.
  if (panel.store.Kind() != Kind::Trade) editing = review = false;
}

void CommerceFallback::Draw(Rect body) {
  controls.Begin();
  FollowLists();
  const Kind kind = panel.store.Kind();
  if (kind != Kind::TradeInvite && kind != Kind::Closed) {  // otherwise the window has no footer
    constexpr float StatusRoom = 26;
    // A body 400 high shrinks to 374 for the view; the status text then starts at 380 and is 20
    // high, which ends at the old edge.
    body.height -= StatusRoom;
    Theme::Text({body.x, body.MaxY() + 6, body.width, StatusRoom - 6}, panel.Status(), true);
  }
  // An invitation needs no item list, so it is tested before Pending and can be answered at once.
  if (kind == Kind::TradeInvite) return DrawInvitation(body);
  if (panel.store.Pending())
    return controls.Empty(body, L::T("Получаем предметы от сервера…"), L::T("Дождись полного списка."), "shop");
  if (kind == Kind::Trade) return DrawTrade(body);
  kind == Kind::Closed ? DrawPlayers(body) : DrawShop(body);
}

void CommerceFallback::DrawInvitation(const Rect& body) {
  constexpr float Gap = 8;
  controls.Empty({body.x, body.y, body.width, std::max(64.f, body.height - 50)},
                 panel.PartnerName() + L::T(" предлагает обмен"), L::T("Предметы появятся после принятия приглашения."),
                 "shop");
  // Both buttons share the row equally around the gap: a body 308 wide gives two of 150. They are
  // disabled together while a request waits, so a second answer can't follow the first.
  const float width = (body.width - Gap) / 2;
  const Rect left{body.x, body.MaxY() - Control, width, Control};
  if (controls.Button(left, L::T("Принять"), !panel.Awaiting(), true)) panel.Answer(true).Detach();
  if (controls.Button({left.MaxX() + Gap, left.y, width, Control}, L::T("Отклонить"), !panel.Awaiting()))
    panel.Answer(false).Detach();
}

// ---- Shops and warehouses

std::string CommerceFallback::Verb() const {
  // The warehouses must come first. ShopBuying and ShopRefund are both false for them, so the last
  // line would return the selling verb.
  if (panel.store.Kind() == Kind::Deposit) return L::T("Положить на склад");
  if (panel.store.Kind() == Kind::Withdraw) return L::T("Забрать со склада");
  return panel.cart.ShopBuying() ? L::T("Купить") : panel.cart.ShopRefund() ? L::T("Вернуть##shop") : L::T("Продать");
}

// Returns false when another tab was chosen, whose list arrives with the next frame.
bool CommerceFallback::DrawTabs(Rect& body) {
  // Offset between the positions on screen and the values of ShopTab. For a merchant who only buys
  // from the player it is 1: the titles are then selling and refund, the selling tab (1) is drawn
  // at position 0, and a press on position 1 gives ShopTab 2, the refund.
  const int first = panel.cart.SellsOnly() ? int(ShopTab::Sell) : int(ShopTab::Buy);
  std::vector<std::string> titles{L::T("Купить"), L::T("Продать"), L::T("Вернуть##shop")};
  titles.erase(titles.begin(), titles.begin() + first);
  const auto chosen =
      controls.Tabs({body.x, body.y, body.width, 36}, titles, int(panel.cart.Tab()) - first, !panel.Awaiting());
  // Shrinks the caller's rectangle, so the views that follow start below the tabs.
  body = Below(body, TabsRoom, 0);
  if (!chosen) return true;
  panel.SetShopTab(ShopTab(*chosen + first));
  panel.notice.clear();
  // The text was typed for the list of the other tab and would hide rows of the new one.
  search.clear();
  return false;
}

// The editor takes precedence over the cart, and the cart over the list. Closing the editor
// therefore returns to whichever of the two it was opened from, because review stays as it was.
void CommerceFallback::DrawShop(Rect body) {
  CommerceCart& cart = panel.cart;
  if (panel.store.Kind() == Kind::Shop && !DrawTabs(body)) return;
  if (editing) {
    // The row is looked up by its key in each frame instead of being kept as a pointer, since the
    // list may have been replaced. A key without a row closes the editor.
    if (const PricedItem* chosen = cart.Find(selected)) return DrawQuantity(body, *chosen);
    editing = false;
  }
  std::vector<const PricedItem*> rows;
  if (review) {
    Theme::SectionHeader({body.x, body.y, body.width, 24}, L::T("Корзина"),
                         Concat(cart.Size(), L::T(" позиций · "), Number(cart.Total()), L::T(" остр")));
    rows = cart.ChosenRows();
  } else {
    controls.Search({body.x, body.y, body.width, Control}, search, L::T("Поиск предметов…"));
    // Takes the complete list, not VisibleRows: a row that is wholly in the cart stays here with
    // its amount, and can be pressed to change it.
    for (const PricedItem& row : *cart.Rows()) {
      if (search.empty() || FindNoCase(slot.items.labels.Item(row.item.itemId), search) != std::string::npos)
        rows.push_back(&row);
    }
  }
  DrawRows(Below(body, review ? HeaderRoom : SearchRoom, Bottom), rows);
  if (!review) {
    if (controls.Button(BottomRow(body), Concat(L::T("Корзина · "), cart.Size(), "  ›"), !cart.IsEmpty()))
      Show(review, true);
    return;
  }
  // Beyond stands for a sum outside the range of numbers, so such a cart can be looked at but not
  // submitted.
  const bool payable = cart.Total() != CommerceCart::Beyond;
  if (controls.Button(BottomRow(body, Bottom), panel.Awaiting() ? L::T("Ожидаем сервер…") : Verb(),
                      !panel.Awaiting() && !cart.IsEmpty() && payable, true))
    panel.Submit().Detach();
  if (controls.IconButton(BottomIcon(body), "back")) Show(review, false);
}

void CommerceFallback::DrawRows(const Rect& view, const std::vector<const PricedItem*>& rows) {
  if (rows.empty()) {
    // The search text survives while the cart is open, so the cart must be tested first, or an
    // empty one would be reported as a search without results.
    if (review) return controls.Empty(view, L::T("Корзина пуста"), L::T("Выбери предметы в списке."), "bag");
    if (!search.empty())
      return controls.Empty(view, L::T("Предметы не найдены"), L::T("Попробуй другое название."), "bag");
    return controls.Empty(view, L::T("Список пуст"), L::T("Сервер не передал предметы для этой вкладки."), "bag");
  }
  const CommerceCart& cart = panel.cart;
  const auto pressed = controls.Rows(view, int(rows.size()), [&](int index) {
    const PricedItem& row = *rows[index];
    const std::int64_t inCart = cart.Chosen(cart.KeyOf(row));
    // The amount in the cart replaces the stock in the text. A negative count is shown as
    // unlimited, just like the row's own flag.
    std::string detail = inCart > 0                                 ? L::T("В корзине × ") + Number(inCart)
                         : row.unlimitedStock || row.item.count < 0 ? L::T("Без лимита")
                                                                    : L::T("Доступно × ") + Number(row.item.count);
    // The fee is written out in this text and again in DrawQuantity, so a change of
    // CommerceCart::DepositFee has to be made in both as well.
    if (panel.store.Kind() == Kind::Deposit) detail += L::T(" · хранение 30 остр");
    if (panel.store.Kind() == Kind::Shop) detail += Concat(" · ", Number(row.price), L::T(" остр"));
    return Row{row.item.itemId, slot.items.labels.Item(row.item.itemId), std::move(detail), inCart > 0};
  });
  if (!pressed) return;
  selected = cart.KeyOf(*rows[*pressed]);
  // The editor starts with the amount already chosen, or with 1 for a row that isn't in the cart:
  // 5 chosen gives "5", 0 gives "1".
  quantity = Concat(std::max<std::int64_t>(1, cart.Chosen(selected)));
  Show(editing, true);
}

void CommerceFallback::DrawQuantity(const Rect& body, const PricedItem& chosen) {
  const CommerceCart& cart = panel.cart;
  // On the refund tab a row goes back as a whole, so its amount is fixed and the field is
  // disabled.
  const bool whole = cart.ShopRefund(), inCart = cart.Chosen(selected) > 0;
  if (controls.IconButton({body.MaxX() - Control, body.y, Control, Control}, "back")) return Show(editing, false);
  controls.Picture({body.x, body.y, 48, 48}, chosen.item.itemId);
  Theme::Text({body.x + 58, body.y, body.width - 106, 24}, slot.items.labels.Item(chosen.item.itemId));
  Theme::Text({body.x + 58, body.y + 26, body.width - 106, 20},
              L::T("Доступно: ") + (chosen.item.count < 0 ? L::T("без лимита") : Number(chosen.item.count)), true);

  float y = body.y + 70;
  Theme::SectionHeader({body.x, y, body.width, 24}, whole ? L::T("Возврат всего набора") : L::T("Количество"));
  // Written again in each frame, so text left from another row can't become the amount of the
  // refund.
  if (whole) quantity = Concat(chosen.item.count);
  // The position moves down as y is used: the header is at 70, this field at 100, the price at 146
  // and the sum at 168 below the top of the body.
  controls.Quantity({body.x, y += 30, body.width, Control}, quantity, CommerceCart::Maximum(chosen), true,
                    !panel.Awaiting() && !whole);
  const bool stored = panel.store.Kind() == Kind::Deposit;
  const std::string price = stored ? L::T("Хранение позиции: 30 остр")
                            : panel.store.Kind() == Kind::Withdraw
                                ? L::T("Выдача предмета со склада")
                                : Concat(L::T("Цена за "), whole ? L::T("набор") : L::T("единицу"), ": ",
                                         Number(chosen.price), L::T(" остр"));
  Theme::Text({body.x, y += 46, body.width, 20}, price, true);
  const auto amount = ParseDigits<std::int64_t>(quantity);
  // An empty optional isn't greater than 0, so text that isn't a number shows no sum. A sum
  // outside the range is hidden as well.
  if (const std::int64_t sum = cart.LineTotal(chosen, amount.value_or(0)); amount > 0 && sum != CommerceCart::Beyond)
    Theme::Text({body.x, y + 22, body.width, 20}, Concat(L::T("Сумма: "), Number(sum), L::T(" остр")));

  if (controls.Button(BottomRow(body, inCart ? Bottom : 0), L::T("Добавить в корзину"), !panel.Awaiting())) {
    if (!amount) {
      panel.notice = L::T("Введите количество");
    } else {
      panel.SelectQuantity(selected, *amount);
      // SelectQuantity returns nothing and reports a refusal through the notice. Comparing the
      // cart with the wanted amount tells whether it was accepted; if it wasn't, the editor stays
      // open for a correction.
      if (cart.Chosen(selected) == *amount) Show(editing, false);
    }
  }
  // TakeOut removes a single unit of goods bought by units, so three units need three calls. It
  // does nothing when editing is forbidden, and without the CanEdit test the loop would never end
  // in that case.
  if (inCart && controls.IconButton(BottomIcon(body), "close")) {
    while (cart.Chosen(selected) > 0 && panel.CanEdit()) panel.TakeOut(selected);
    Show(editing, false);
  }
}

// ---- Trades

void CommerceFallback::DrawPlayers(const Rect& body) {
  // After a trade the store's kind is Closed again, so the result is shown in the place of the
  // list of players.
  const auto result = panel.store.LastTradeResult();
  if (result == CommerceStore::TradeCompleted)
    return controls.Empty(body, L::T("Обмен завершён"), L::T("Сервер подтвердил результат."), "shop");
  if (result == CommerceStore::TradeCancelled)
    return controls.Empty(body, L::T("Обмен отменён"), L::T("Предметы остались у владельцев."), "shop");
  controls.Search({body.x, body.y, body.width, Control}, search, L::T("Найти игрока рядом…"));
  std::vector<std::int32_t> players = panel.PlayersNearby();
  std::erase_if(players, [this](std::int32_t id) { return FindNoCase(panel.NameOf(id), search) == std::string::npos; });
  const Rect view = Below(body, SearchRoom, 0);
  if (players.empty()) {
    return controls.Empty(view, L::T("Рядом нет подходящих игроков"), L::T("Подойди к игроку или измени поиск."),
                          "friends");
  }
  const auto pressed =
      controls.Rows(view, int(players.size()), [&](int index) { return Row{.title = panel.NameOf(players[index])}; });
  // The rows stay pressable during a request, so the waiting state is tested here, after the
  // press.
  if (pressed && !panel.Awaiting()) panel.Invite(players[*pressed]).Detach();
}

// The area shrinks with each part drawn above the list, while body stays whole, because the bottom
// row is placed from its lower edge.
void CommerceFallback::DrawTrade(const Rect& body) {
  const CommerceStore& store = panel.store;
  Theme::SectionHeader({body.x, body.y, body.width, 24}, L::T("Обмен с ") + panel.PartnerName(),
                       store.OtherConfirmed() ? L::T("Игрок подтвердил") : L::T("Ожидает подтверждения"));
  Rect area = Below(body, HeaderRoom, 0);
  if (editing) {
    if (const InventoryItem* item = store.FindAvailable(selected)) return DrawOfferQuantity(area, *item);
    editing = false;
  }
  if (!confirming) {
    const std::vector<std::string> titles{Concat(L::T("Отдаю · "), store.OwnOffer()->size()),
                                          Concat(L::T("Получаю · "), store.OtherOffer()->size()), L::T("Добавить")};
    if (const auto chosen = controls.Tabs({area.x, area.y, area.width, 36}, titles, int(tab))) tab = TradeTab(*chosen);
    area = Below(area, TabsRoom, 0);
  }

  // The offers are maps of pointers and the available items a plain list; copying both into one
  // vector lets the same code draw them.
  std::vector<InventoryItem> items;
  const auto append = [&items](const ItemMap& offer) {
    for (const auto& [id, item] : offer) items.push_back(*item);
  };
  // The own offer must be appended first, because the summary tells the sides apart by index. With
  // 2 own and 3 other items, rows 0 and 1 are given and rows 2 to 4 received.
  if (confirming || tab == TradeTab::Own) append(*store.OwnOffer());
  if (confirming || tab == TradeTab::Other) append(*store.OtherOffer());
  const bool adding = !confirming && tab == TradeTab::Add;
  if (adding) items = *store.Available();
  const int own = int(store.OwnOffer()->size());
  const Rect view = Below(area, 0, Bottom);
  if (items.empty()) {
    adding ? controls.Empty(view, L::T("Нет доступных предметов"),
                            L::T("Сервер передаст доступные для обмена предметы."), "shop")
           : controls.Empty(view, L::T("Предметы ещё не добавлены"), L::T("Вкладка «Добавить» содержит твои предметы."),
                            "shop");
  } else {
    const auto pressed = controls.Rows(view, int(items.size()), [&](int index) {
      const std::string side = !confirming ? "" : index < own ? L::T(" · ты отдаёшь") : L::T(" · ты получаешь");
      return Row{items[index].itemId, slot.items.labels.Item(items[index].itemId),
                 "× " + Number(items[index].count) + side, items[index].objectId == selected};
    });
    // Presses count on the adding tab alone; rows of the two offers are there to be read. An item
    // that is already locked in the trade is ignored.
    if (pressed && adding && panel.CanEdit() && !panel.TradeItemLocked(items[*pressed].objectId)) {
      selected = items[*pressed].objectId;
      quantity = "1";
      // A single item leaves no amount to choose, so it is offered without the editor.
      if (items[*pressed].count == 1) {
        panel.Offer(selected, 1).Detach();
      } else {
        Show(editing, true);
      }
    }
  }

  const std::string caption = store.OwnConfirmed() ? L::T("Ты подтвердил обмен")
                              : panel.Awaiting()   ? L::T("Ожидаем сервер…")
                              : confirming         ? L::T("Подтвердить состав обмена")
                                                   : L::T("Проверить обмен");
  // One button serves two steps: the first press opens the summary of both offers, and the second,
  // within the summary, sends the confirmation.
  if (controls.Button(BottomRow(body, confirming ? Bottom : 0), caption,
                      !panel.Awaiting() && panel.TradeReady() && !store.OwnConfirmed(), confirming)) {
    if (confirming) {
      panel.Confirm().Detach();
      // The summary closes without waiting for the answer; a failure appears in the status line.
      confirming = false;
    } else {
      Show(confirming, true);
    }
  } else if (confirming && controls.IconButton(BottomIcon(body), "back")) {
    Show(confirming, false);
  }
}

void CommerceFallback::DrawOfferQuantity(const Rect& body, const InventoryItem& item) {
  if (controls.IconButton({body.MaxX() - Control, body.y, Control, Control}, "back")) return Show(editing, false);
  controls.Picture({body.x, body.y, 48, 48}, item.itemId);
  Theme::Text({body.x + 58, body.y, body.width - 106, 24}, slot.items.labels.Item(item.itemId));
  controls.Quantity({body.x, body.y + 58, body.width, Control}, quantity, CommerceCart::Maximum(item), true,
                    panel.CanEdit());
  if (!controls.Button(BottomRow(body), L::T("Добавить в обмен"), panel.CanEdit())) return;
  const auto amount = ParseDigits<std::int64_t>(quantity);
  if (!amount) {
    panel.notice = L::T("Введите количество");
    return;
  }
  // Offer checks the amount against the stock itself and puts a refusal in the notice. The editor
  // closes in either case.
  panel.Offer(selected, *amount).Detach();
  Show(editing, false);
}

}  // namespace orvessa
