/*
 * Connects the server's commerce packets, the cart and the views that show them. Apply passes
 * packets to the store and reacts to the news; FollowLists then brings the cart up to date with
 * the store's lists. The player's requests go through Ask, which starts a wait that blocks further
 * requests and edits until the deal is settled, refused, failed or reset. A warehouse deal is also
 * taken as finished when the bag's revision changes, which Observe watches for. The notice carries
 * the outcome of all this to the status line.
 */
#include "trade/shop/commerce_panel.h"

#include <algorithm>

#include "engine/ui/subject.h"
#include "protocol/localization.h"
#include "runtime/culture.h"
#include "state/messages/message_ids.h"
#include "trade/shop/commerce_senders.h"
#include "ui/presses/presses.h"
#include "windows/shared/amounts.h"
#include "windows/shared/invitation_view.h"
#include "windows/shared/message_texts.h"
#include "windows/shared/nearby_player.h"

namespace orvessa {
namespace {

using Kind = CommerceKind;

// Messages that mean the request was turned down. They end the wait; other messages that arrive
// meanwhile are shown, but the wait goes on.
constexpr int RefusingMessages[] = {
    MessageId::NoRoom, MessageId::NotEnoughMoney, MessageId::TooHeavy, MessageId::NotAllowed, 142, 143, 1036, 1801};

}  // namespace

// ---- What the server says

bool CommercePanel::Apply(const WorldPacket& packet) {
  // Must be read before the store takes the packet, since the test for a closed shop further down
  // needs the old kind.
  const Kind before = store.Kind();
  const std::optional<CommerceNews> news = store.Apply(packet.bytes);
  if (!news) return false;
  const bool begins = news == CommerceNews::Begun, invites = news == CommerceNews::Invitation;
  // ResetPanel and not Reset, because the store already holds the new deal and Reset would throw
  // it away.
  if (begins || invites) ResetPanel();
  if (invites && invited) invited(packet.age);
  if (news == CommerceNews::Settled) Settled();
  if (news == CommerceNews::TradeEnded) {
    EndWait();
    notice = store.LastTradeResult() == CommerceStore::TradeCompleted ? L::T("Обмен завершён") : L::T("Обмен отменён");
  }
  // The player was doing something else when he agreed to a trade, but a merchant's goods follow his own talk.
  if (begins)
    store.Kind() == Kind::Trade ? slot.ShowQuestion(GameWindowKind::Commerce) : slot.Show(GameWindowKind::Commerce);
  // A trade that ends leaves its window open, so that the player can read the result there.
  if (store.Kind() == Kind::Closed && before == Kind::Shop) slot.Close(GameWindowKind::Commerce);
  return true;
}

// Clear leaves the tab as it is, so the tab still tells which sort of deal was settled.
void CommercePanel::Settled() {
  EndWait();
  cart.Clear();
  notice = store.Kind() != Kind::Shop    ? ""
           : cart.Tab() == ShopTab::Buy  ? L::T("Покупка совершена")
           : cart.Tab() == ShopTab::Sell ? L::T("Продажа совершена")
                                         : L::T("Предметы возвращены");
}

void CommercePanel::ServerMessage(const SystemMessage& message) {
  // Without a request under way, a system message has nothing to do with this window and mustn't
  // replace the notice.
  if (!Awaiting()) return;
  notice = slot.messages.PlainMessageText(message);
  if (std::ranges::count(RefusingMessages, message.id) > 0) EndWait();
}

// The wait and the planned move end together. A move left behind would let the next unrelated
// change of the bag count as its completion, and would book it in the warehouse's record.
void CommercePanel::EndWait() {
  wait.End();
  move.reset();
}

// Leaves the store untouched, so it can be called both after the store has begun a new deal and
// while a trade still waits for the server to end it.
void CommercePanel::ResetPanel() {
  EndWait();
  wait.Forget();
  cart.Open(ShopTab::Buy);
  notice.clear();
  shop.Reset();
  trade.Reset();
}

void CommercePanel::Reset() {
  store.Reset();
  ResetPanel();
}

// ---- The frame

void CommercePanel::Observe() {
  // The move is tested before the time-out, so a bag that changes late still completes the deal
  // instead of bringing the message about a missing answer.
  if (move && Bag().Revision() != move->bagRevision) {
    FinishMove();
  } else if (wait.Overdue(Now())) {
    // The move is kept here, so a change of the bag after this message still finishes it.
    notice = store.Kind() == Kind::Trade ? L::T("Ответ пока не получен. Закройте и заново откройте обмен.")
                                         : L::T("Ответ пока не получен. Закрой и заново открой окно у NPC.");
  }
  FollowLists();
}

void CommercePanel::FollowLists() {
  if (!cart.Follow()) return;
  // The withdrawal list shows what the warehouse contains, so it is the source of the saved fill
  // that a later deposit relies on. A list that is still arriving would save too few items.
  if (store.Kind() == Kind::Withdraw && !store.Pending()) WarehouseFill::Of(*store.Available()).Save(Place());
  trade.FollowStore();
}

// Notes the rows, the place and the bag's revision at the time of sending, because the cart may be
// emptied before the bag shows the result.
CommercePanel::Move CommercePanel::PlannedMove() const {
  Move planned{.place = Place(), .deposit = store.Kind() == Kind::Deposit, .bagRevision = Bag().Revision()};
  for (const PricedItem* row : cart.ChosenRows()) planned.items.emplace_back(row->item, cart.Chosen(cart.KeyOf(*row)));
  return planned;
}

void CommercePanel::FinishMove() {
  // Without a saved fill for this place there is nothing to bring up to date, and the record stays
  // absent.
  if (auto fill = WarehouseFill::Load(move->place)) {
    for (const auto& [item, count] : move->items) move->deposit ? fill->Deposited(item) : fill->Withdrawn(item, count);
    fill->Save(move->place);
  }
  // Resets move, so it must come after the loop and the Save, which still read it.
  EndWait();
  ClearCart();
  slot.Close(GameWindowKind::Commerce);
}

// ---- Requests

Task<bool> CommercePanel::Ask(AsyncAction request) {
  wait.Begin(true, Now());
  // Copied before the suspension: while the request is being sent, the wait may end and another
  // one may begin with its own serial.
  const int number = wait.serial;
  const auto failure = co_await FailureOf(std::move(request));
  // A failure that arrives late belongs to an older request and mustn't end the wait of a newer
  // one or overwrite its notice.
  if (failure && number == wait.serial) {
    EndWait();
    notice = *failure;
  }
  // True means that the request went out and its wait is still on. A failure, or a refusal that
  // came in the meantime, gives false.
  co_return wait.Waits(number);
}

Task<> CommercePanel::Submit() {
  if (Awaiting() || store.Pending() || !Online()) co_return;
  FollowLists();  // the indices may refer to a newer list
  senders::Transaction rows;
  try {
    // Request throws when a chosen row has changed, and its message becomes the notice. Nothing
    // has been sent or started by then, so the cart can simply be corrected.
    rows = cart.Request();
  } catch (const ArgumentError& error) {
    notice = error.Message();
    co_return;
  }
  notice.clear();
  const std::int32_t list = store.ListId();
  if (store.IsWarehouse()) {
    // Must be set before Ask, so that the noted revision is older than the server's answer. If
    // sending fails, Ask drops the move again through EndWait.
    move = PlannedMove();
    co_await Ask([=, this, deposit = move->deposit] { return senders::WarehouseItems(Session(), deposit, rows); });
  } else if (store.Kind() != Kind::Shop) {
    co_return;
  } else if (cart.Tab() == ShopTab::Buy) {
    co_await Ask([=, this] { return senders::BuyItems(Session(), list, rows); });
  } else if (cart.Tab() == ShopTab::Sell) {
    co_await Ask([=, this] { return senders::SellItems(Session(), list, rows); });
  } else {
    // Refund rows are returned as whole sets, so the counts are left out: a row with id 2 and
    // count 10 is sent as 2.
    std::vector<std::int32_t> indices;
    for (const TransactionQuantity& row : rows) indices.push_back(row.id);
    co_await Ask([=, this] { return senders::RefundItems(Session(), list, indices); });
  }
}

Task<> CommercePanel::Offer(std::int32_t objectId, std::int64_t count) {
  // Returns silently for states in which the views offer no such action; the tests below explain
  // themselves to the player.
  if (Awaiting() || !TradeReady() || !Online() || store.Kind() != Kind::Trade) co_return;
  // One confirmation, from either side, freezes both offers, so nobody's agreement can cover items
  // added after it.
  if (store.OwnConfirmed() || store.OtherConfirmed() || TradeItemLocked(objectId)) {
    notice = TradeItemLocked(objectId) ? L::T("Предмет уже добавлен в обмен")
                                       : L::T("Состав подтверждённого обмена изменить нельзя");
    co_return;
  }
  // The amount is checked against the list as it is now, since the item may have gone or shrunk
  // while the editor was open.
  const InventoryItem* item = store.FindAvailable(objectId);
  if (!item || count < 1 || count > CommerceCart::Maximum(*item)) {
    notice = L::T("Укажите доступное количество предметов.");
    co_return;
  }
  notice.clear();
  // Partner and row are captured by value, so the request keeps the values of the moment when the
  // player pressed.
  co_await Ask([this, partner = store.PartnerId(), row = TransactionQuantity{objectId, count}] {
    return senders::AddTradeItem(Session(), partner, row);
  });
}

Task<> CommercePanel::Confirm() {
  if (Awaiting() || store.Kind() != Kind::Trade || !TradeReady() || store.OwnConfirmed()) co_return;
  co_await Ask([this] { return senders::ConfirmTrade(Session(), true); });
}

Task<> CommercePanel::Answer(bool accepted) {
  if (Awaiting() || !Online()) co_return;
  const bool left = co_await Ask([this, accepted] { return senders::AnswerTrade(Session(), accepted); });
  // A declined invitation is forgotten as soon as the answer is sent. If sending failed, left is
  // false and the invitation stays, so it can be answered again; after an acceptance the server
  // continues with the trade.
  if (!accepted && left) Reset();
}

Task<> CommercePanel::Invite(std::int32_t playerId) {
  if (Awaiting()) co_return;
  // A refusal during the sending ends the wait and makes Ask return false, so its text isn't
  // replaced by the message of success.
  if (co_await Ask([this, playerId] { return senders::InviteTrade(Session(), playerId); }))
    notice = L::T("Запрос обмена отправлен");
}

Task<> CommercePanel::OpenTrade() {
  if (!Online()) co_return;
  // A shop or warehouse on screen must be closed by the player first; one whose window is no
  // longer shown is just dropped. A trade or an invitation in progress passes both tests, and its
  // window is shown again.
  if (store.IsWarehouse() || store.Kind() == Kind::Shop) {
    if (slot.Window() == GameWindowKind::Commerce)
      throw InvalidOperationError(L::T("Сначала закройте магазин или склад, затем откройте обмен с игроком."));
    Reset();
  }
  if (store.Kind() == Kind::Closed) {
    // After a time-out the window is opened again.
    if (Busy()) throw InvalidOperationError(L::T("Дождитесь ответа сервера на приглашение к обмену."));
    Reset();
  }
  slot.Show(GameWindowKind::Commerce);
}

void CommercePanel::Open() { Reset(); }

void CommercePanel::Dismiss() {
  const auto tell = [this](auto sender, auto... answer) { Send(sender, answer...).Detach(); };
  // The messages depend on the store's kind, so they must be sent before the store is reset. A
  // warehouse has nothing to tell the server here.
  if (Online()) {
    if (store.Kind() == Kind::Shop) tell(senders::CloseShop);
    if (store.Kind() == Kind::TradeInvite) tell(senders::AnswerTrade, false);
    if (store.Kind() == Kind::Trade) tell(senders::ConfirmTrade, false);
  }
  // A trade isn't reset here; its end arrives from the server as news, through Apply.
  if (store.IsWarehouse() || store.Kind() == Kind::Shop) store.Reset();
  ResetPanel();
  slot.Close();
}

// ---- Functions for the views

bool CommercePanel::CanEdit() const {
  if (Awaiting() || store.Pending()) return false;
  // In a trade, a confirmation from either side forbids changes, and so do changes that the server
  // hasn't delivered yet.
  return store.Kind() != Kind::Trade || (!store.OwnConfirmed() && !store.OtherConfirmed() && TradeReady());
}

std::string CommercePanel::NameOf(std::int32_t playerId) const {
  const WorldEntity* player = Stores().world.Find(playerId);
  return player && !IsBlank(player->name) ? player->name : Concat(L::T("Игрок № "), playerId);
}

std::vector<std::int32_t> CommercePanel::PlayersNearby() const {
  // The views point into the names of the world's entities, which is fine as long as they don't
  // leave this function; the result holds ids alone.
  std::vector<std::pair<std::string_view, std::int32_t>> players;
  for (const auto& [id, actor] : Stores().world.Entities()) {
    if (IsNearbyPlayer(Stores().world, *actor) && !actor->dead) players.emplace_back(actor->name, id);
  }
  // Names are compared by the rules of the current culture, and players with equal names keep the
  // order in which the world lists them.
  std::ranges::stable_sort(players, [&culture = Culture::Current()](const auto& a, const auto& b) {
    return culture.Compare(a.first, b.first) < 0;
  });
  std::vector<std::int32_t> ids;
  for (const auto& [name, id] : players) ids.push_back(id);
  return ids;
}

void CommercePanel::SelectQuantity(std::int32_t key, std::int64_t count) {
  Choose(key, [&] { cart.Select(key, count); });
}

void CommercePanel::ToggleGoods(const PricedItem& row) {
  Choose(cart.KeyOf(row), [&] { cart.ToggleGoods(row); });
}

// Common frame for changes that add to the cart: an ArgumentError from the room check or from the
// cart ends up in the notice, and when the room check throws, the change doesn't run.
void CommercePanel::Choose(std::int32_t key, const std::function<void()>& change) {
  if (!CanEdit()) return;
  notice.clear();
  try {
    // A row that is already in the cart has its slot counted, so raising its amount needs no
    // further room.
    if (cart.Chosen(key) == 0) CheckWarehouseRoom();
    change();
  } catch (const ArgumentError& error) {
    notice = error.Message();
  }
}

void CommercePanel::TakeOut(std::int32_t key) {
  if (!CanEdit()) return;
  cart.TakeOut(key);
  notice.clear();
}

void CommercePanel::ClearCart() {
  cart.Clear();
  notice.clear();
}

void CommercePanel::SetShopTab(ShopTab tab) {
  // Opening a tab empties the cart, so choosing the current tab again must not get that far.
  if (tab == cart.Tab()) return;
  notice.clear();
  cart.Open(tab);
  // Loads the rows of the new tab at once; otherwise the cart would hold those of the old tab
  // until the next FollowLists.
  cart.Follow();
  shop.Reset();
}

int CommercePanel::WarehouseLimit() const {
  return store.WarehouseType() == ClanWarehouseType ? ClanWarehouseLimit : Bag().WarehouseLimit();
}

std::optional<int> CommercePanel::WarehouseUsedAfterDeal() const {
  if (store.Kind() == Kind::Withdraw) {
    int used = int(store.Available()->size());
    // A row frees its slot when all of it is taken, and the comparison then subtracts 1. Of 10
    // rows, taking 5 of 5 from one and 3 of 20 from another leaves 9.
    for (const PricedItem* row : cart.ChosenRows()) used -= cart.Chosen(cart.KeyOf(*row)) >= row->item.count;
    return std::max(0, used);
  }
  const auto fill = WarehouseFill::Load(Place());
  // No value means that the fill of this warehouse hasn't been recorded, which differs from an
  // empty warehouse.
  if (!fill) return std::nullopt;
  return fill->used + cart.Size();
}

// Throws ArgumentError when the warehouse has no room for another row.
void CommercePanel::CheckWarehouseRoom() const {
  // A limit below 1 switches the check off instead of refusing each deposit.
  if (store.Kind() != Kind::Deposit || WarehouseLimit() < 1) return;
  // With a limit of 100, 97 slots used and 3 rows in the cart, the sum is 100 and a fourth row is
  // refused. When the fill is unknown, the cart's rows alone are counted.
  if (WarehouseUsedAfterDeal().value_or(cart.Size()) >= WarehouseLimit())
    throw ArgumentError(L::T("На складе нет свободных ячеек"));
}

std::string CommercePanel::Status() const {
  // A notice hides the usual line until it is cleared. With the store closed there is no cart to
  // describe, so even an empty notice is returned.
  if (!notice.empty() || store.Kind() == Kind::Closed) return notice;
  if (store.Kind() == Kind::Trade) return TradeReady() ? "" : L::T("Получаем изменения обмена от сервера…");
  return Concat(L::T("Остра "), ServiceAmount(Bag().Ostra()), " · ", L::T("Корзина: "), cart.Size(), L::T(" · сумма "),
                ServiceAmount(cart.Total()));
}

// ---- The window

WindowFrame CommercePanel::Frame() const {
  const Kind kind = store.Kind();
  return {.title = kind == Kind::Shop       ? L::T("Магазин")
                   : kind == Kind::Deposit  ? L::T("Склад · положить")
                   : kind == Kind::Withdraw ? L::T("Склад · забрать")
                                            : L::T("Обмен с игроком"),
          .sheet = "MobileInterface/Commerce",
          .name = "commerce",
          .maxWidth = 1100,
          .footer = kind == Kind::Closed || kind == Kind::TradeInvite};
}

// Gathers the values that the view is built from, so something newly shown there has to be added
// here too.
void CommercePanel::Key(ViewKey& key) const {
  key.Add(store.Revision(), Awaiting(), notice, cart.Tab(), cart.Size(), WarehouseLimit());
  if (store.Kind() == Kind::Trade || store.Kind() == Kind::TradeInvite) {
    const WorldEntity* partner = Stores().world.Find(store.PartnerId());
    // The name comes from the world and not from the store, so the store's revision says nothing
    // about a partner who appears or vanishes.
    key.Add(partner ? std::string_view(partner->name) : std::string_view());
  }
}

void CommercePanel::BuildView(const ToolkitWindow& window) {
  // Comes before the views, which would otherwise be built from the rows of an earlier list.
  FollowLists();
  window.body->AddClass("commerce-body");
  switch (store.Kind()) {
    case Kind::Closed: return trade.BuildPlayers(window.body);
    case Kind::TradeInvite: return BuildInvitation(window);
    default: break;
  }
  if (store.Kind() == Kind::Trade) {
    SetSubject(window.cross, Concat(store.PartnerId()));
    SetWeight(window.cross, Weight::Weighty);  // closing ends the trade, which appears as soon as the partner agrees
  }
  if (store.Pending()) {
    ToolkitUI::Loading(window.body);
  } else if (store.Kind() == Kind::Trade) {
    trade.BuildTrade(window.body);
  } else {
    shop.Build(window.body);
  }
}

// Shown when the invitation has been answered or has expired, and the server has not continued.
void CommercePanel::BuildInvitation(const ToolkitWindow& window) {
  ToolkitUI::Text(window.body, PartnerName() + L::T(" предлагает обмен"), "commerce-invite-title");
  const Ref<Element> row = ToolkitUI::Box(window.body, "row commerce-actions");
  SetSubject(row, Concat(store.PartnerId()));
  // Keeps the partner for whom the buttons were built. If another player's invitation has replaced
  // this one by the time of the press, the answer is dropped and doesn't go to the wrong player.
  const auto answer = [this, partner = store.PartnerId()](bool accepted) {
    return store.PartnerId() == partner ? Answer(accepted) : Task<>::Done();
  };
  slot.toolkit.Request(row, L::T("Принять"), [answer] { return answer(true); },
                       {.name = "commerce-accept", .kind = ButtonKind::Primary, .enabled = !Awaiting()});
  slot.toolkit.Request(row, L::T("Отклонить"), [answer] { return answer(false); },
                       {.name = "commerce-reject", .kind = ButtonKind::Decline, .enabled = !Awaiting()});
}

}  // namespace orvessa
