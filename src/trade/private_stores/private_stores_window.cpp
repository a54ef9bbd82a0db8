/*
 * Runs the window for the player's own private store and for those of other players. An action
 * first begins an operation in `store` and then sends its request; the answer comes in through
 * Apply, where a changed list revision rebuilds the drafts. Drafts keep quantity and price as
 * typed text by slot, and the text is parsed when a limit, total or quote needs it. Observe has to
 * be called repeatedly, because it carries out what OpenPrivateStoreAction and Close leave for
 * later.
 */
#include "trade/private_stores/private_stores_window.h"

#include <algorithm>

#include "runtime/numbers.h"
#include "session/senders/action_senders.h"
#include "state/inventory/inventory_skills_store.h"
#include "state/packet_checks.h"
#include "trade/private_stores/private_stores_senders.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

using Operation = PrivateStoreOperation;

// A price of 0 is valid but a quantity of 0 is not. Both reach the top of the 64-bit range, so a
// product or sum of them needs an overflow check.
constexpr AmountRange AnyQuantity{1, std::numeric_limits<std::int64_t>::max()},
    AnyPrice{0, std::numeric_limits<std::int64_t>::max()};

// PackageAction also maps to Sell; `packageSale` is what tells a package from a plain sale.
PrivateStoreKind KindOf(int actionId) {
  return actionId == PrivateStoresWindow::BuyAction ? PrivateStoreKind::Buy : PrivateStoreKind::Sell;
}

}  // namespace

// ---- Requests

// Sends the request of an operation that has just begun. A failure ends that operation.
Task<> PrivateStoresWindow::Follow(AsyncAction send) {
  notice.clear();
  // Taken before the wait, so a late failure is reported against the operation that sent the
  // request and not against one begun meanwhile.
  const std::int64_t generation = store.OperationGeneration();
  if (const auto failure = co_await FailureOf(std::move(send))) store.FailOperation(generation, *failure);
}

Task<> PrivateStoresWindow::OpenPrivateStoreAction(int actionId) {
  RequireArgument(actionId == SellAction || actionId == BuyAction || actionId == PackageAction, "actionId");
  if (!Online() || !Stores().world.Player() || store.Pending()) return Task<>::Done();
  slot.Open(GameWindowKind::PrivateStores);
  // The window is in use again, so Observe must not quit the setup that this action is about to
  // start.
  leftSetUp = false;
  if (store.KeepsStore()) {
    // A store that is already kept has to be quit first. The action waits here until Observe finds
    // no pending operation and an own type of None.
    nextAction = actionId;
    return QuitPrivateStore();
  }
  if (!store.BeginManage(KindOf(actionId), Stores().world.PlayerId(), Now())) return Task<>::Done();
  return Follow(
      [this, actionId] { return senders::UseAction(Session(), actionId, /*control=*/false, /*shift=*/false); });
}

Task<> PrivateStoresWindow::QuitPrivateStore() {
  const std::int32_t type = store.OwnOperationType();
  // The list shown last may be another player's, and of another kind.
  const bool buys = store.KeepsStore() ? type == StoreOperation::Buy || type == StoreOperation::BuySetup : store.Buys();
  const PrivateStoreKind kind = buys ? PrivateStoreKind::Buy : PrivateStoreKind::Sell;
  if (!Online() || !store.BeginQuit(Now())) return Task<>::Done();
  return Follow([this, kind] { return senders::QuitPrivateStore(Session(), kind); });
}

// Asks for another player's list by selecting its owner as the target; the rows arrive later
// through Apply.
Task<> PrivateStoresWindow::ViewPrivateStore(std::int32_t ownerId) {
  const WorldState& world = Stores().world;
  const WorldEntity *player = world.Player(), *owner = world.Find(ownerId);
  if (!Online() || !player || player->dead || !owner || owner == player || !owner->HasPrivateStore() || store.Pending())
    return Task<>::Done();
  store.Show(world.PlayerId());
  leftSetUp = false;
  if (!store.BeginView(ownerId, Now())) return Task<>::Done();
  // Cleared only after BeginView has accepted, so a refused view leaves the player's own side
  // showing.
  atHome = false;
  return Follow([this, ownerId, at = player->position] { return senders::SelectTarget(Session(), ownerId, at); });
}

Task<> PrivateStoresWindow::ViewSelectedPrivateStore() {
  const WorldState& world = Stores().world;
  const WorldEntity *player = world.Player(), *owner = world.Find(Stores().TargetId());
  if (!player || !owner || owner == player || owner->isNpc) {
    notice = L::T("Выберите игрока, затем откройте его лавку.");
    return Task<>::Done();
  }
  leftSetUp = false;
  const std::int32_t id = owner->objectId;
  if (!Online() || !store.BeginView(id, Now())) return Task<>::Done();
  atHome = false;
  // The id and position are captured by value, so the request does not depend on the world
  // entities still being there when it runs.
  return Follow([this, id, at = player->position] { return senders::SelectTarget(Session(), id, at); });
}

// Plain and package sales share one list, so with a fresh own sell list a change between tabs 0
// and 1 only flips `packageSale` and sends nothing. Tab 2, or a missing or stale list, goes
// through OpenPrivateStoreAction. The index must be 0 to 2, as it indexes Actions directly.
Task<> PrivateStoresWindow::SelectPrivateStoreTab(int index) {
  constexpr int Package = 1, Buying = 2;
  constexpr int Actions[] = {SellAction, PackageAction, BuyAction};
  packageSale = index == Package;
  if (index == Buying || !store.Own() || !store.Fresh() || store.Buys()) return OpenPrivateStoreAction(Actions[index]);
  ++edits;
  return Task<>::Done();
}

// Turns the drafts into a quote, or returns null and leaves the reason in `notice`.
std::shared_ptr<PrivateStoreQuote> PrivateStoresWindow::PreparePrivateStoreConfirmation() {
  try {
    // Going on without the item that TakeNewList could not match would silently leave it out of
    // the store.
    if (draftIncomplete)
      throw InvalidOperationError(
          L::T("В восстановленном списке есть недоступный предмет. Сначала обновите настройки лавки."));
    std::vector<PrivateStoreSelection> selection;
    // One unusable row refuses the whole quote, so a partial selection is not offered.
    for (const auto& [slotNumber, draft] : drafts) {
      const auto quantity = AnyQuantity.Parse(draft.quantity), price = AnyPrice.Parse(draft.price);
      if (!quantity || !price)
        throw InvalidOperationError(
            L::T("Количество — целое от 1, цена — целое от 0. Максимальное значение: 9 223 372 036 854 775 807."));
      selection.push_back({slotNumber, *quantity, *price});
    }
    // The package flag is only a tab choice and may be left over, so it counts just for an own
    // list that sells.
    return PrivateStoresRequests::Quote(store, Bag(), std::move(selection), store.Own() && packageSale && !store.Buys(),
                                        sign);
  } catch (const OverflowError&) {
    notice = L::T("Слишком большая сумма");
  } catch (const Error& error) {
    notice = error.Message();
  }
  return nullptr;
}

// The button is the confirmation: the deal that it shows is priced, admitted and sent at once.
Task<> PrivateStoresWindow::ConfirmPrivateStore() {
  const std::shared_ptr<PrivateStoreQuote> quote = PreparePrivateStoreConfirmation();
  if (!quote) co_return;
  // BeginQuote stands last because it starts the operation; the short circuit keeps it from
  // starting when offline or when another window is open.
  if (!Online() || slot.Window() != GameWindowKind::PrivateStores || !store.BeginQuote(quote, Bag(), Now())) {
    notice = L::T("Подтверждение устарело. Обновите список и проверьте условия.");
    co_return;
  }
  notice.clear();
  const std::int64_t generation = store.OperationGeneration();
  // Create the request now: the bag may change while the sign is being sent.
  const Bytes confirmed = PrivateStoresRequests::Confirmed(*quote, store, Bag());
  std::optional<std::string> failure;
  // An own store sends its sign before its list, and a failed sign stops the list. A deal in
  // another player's store has no sign to send.
  if (quote->own) failure = co_await FailureOf(senders::SetPrivateStoreMessage, quote->kind, quote->title);
  // The operation may have ended or been replaced during the wait for the sign; the prepared
  // request is then dropped.
  if (!failure && store.IsCurrentOperation(generation))
    failure = co_await FailureOf(senders::SubmitPrivateStore, confirmed);
  if (failure) store.FailOperation(generation, *failure);
}

// ---- What the server reports

bool PrivateStoresWindow::Apply(const WorldPacket& packet) {
  const std::int32_t player = Stores().world.PlayerId();
  // The store needs to know its player before it reads a packet; ids below 1 mean that the world
  // has none yet.
  if (store.SelfId() == 0 && player >= 1) store.Show(player);
  Watch([&] { store.ObserveShared(packet.bytes); });
  // Comparing revisions keeps typed drafts when a packet is accepted but brings no new list.
  const std::int64_t before = store.ListRevision();
  if (!store.Apply(packet.bytes)) return false;
  if (store.ListRevision() != before) TakeNewList();
  // The world shows the sign above its owner as well.
  const int key = PacketKey(packet.bytes);
  return key != WorldOpcode::SellSign && key != WorldOpcode::BuySign && key != WorldOpcode::PackageSign;
}

void PrivateStoresWindow::TakeNewList() {
  notice.clear();
  // Draft keys are slots of the previous list and could point at different items in the new one.
  drafts.clear();
  draftIncomplete = false;
  for (CellGrid* grid : {&goodsGrid, &packageLines, &ownLines}) grid->ResetScroll();
  packageSale = store.Packaged();
  if (const WorldEntity* owner = Owner()) {
    sign = store.Buys() ? owner->privateStoreBuyTitle : owner->privateStoreSellTitle;
    store.ObserveTitle(owner->objectId, store.Kind(), sign);
  }
  if (store.Own()) {
    // Restores the listed offers as drafts. A listed slot is looked up among the `selectedSlot`
    // values, but the draft is keyed by the available row's own slot: listed slot 3 matching an
    // available row with slot 7 and `selectedSlot` 3 fills drafts[7].
    for (const PrivateStoreRow& listed : *store.Rows()) {
      const auto row = std::ranges::find(*store.Available(), listed.slot, &PrivateStoreRow::selectedSlot);
      if (row == store.Available()->end()) {
        draftIncomplete = true;
      } else {
        drafts[row->slot] = {Concat(listed.orderQuantity), Concat(listed.unitPrice)};
      }
    }
  } else if (store.Packaged()) {
    // Another player's package starts with every row picked at its full count.
    SelectPrivateStorePackage();
  }
  // After a close the list is still taken in, but it must not bring the window back.
  if (store.Closed()) return;
  atHome = false;
  shown = true;
  slot.Show(GameWindowKind::PrivateStores);
}

void PrivateStoresWindow::ServerMessage(const SystemMessage& message) {
  if (store.ServerMessage(message)) PrivateStoreListChanged();
}

void PrivateStoresWindow::Rejected() {
  // A running trade is left alone here; other operations end with this general message.
  if (store.Operation() != Operation::Trade)
    store.Fail(L::T("Действие не подтверждено. Проверьте сообщения и обновите лавку."));
}

void PrivateStoresWindow::PrivateStoreListChanged() {
  drafts.clear();
  draftIncomplete = false;
  notice.clear();
  ++edits;
}

void PrivateStoresWindow::Observe() {
  if (store.Observe(Now(), Bag(), PrivateStoreOwnerOpen())) PrivateStoreListChanged();
  // Both follow-ups below begin an operation of their own, so they wait until none is pending.
  if (store.Pending()) return;
  if (nextAction >= 0) {
    // Emptied before the checks, so the action gets one try: if the old store is still kept, it is
    // dropped and not repeated.
    const int action = std::exchange(nextAction, -1);
    if (store.OwnOperationType() == StoreOperation::None && !store.Closed() &&
        slot.Window() == GameWindowKind::PrivateStores)
      return OpenPrivateStoreAction(action).Detach();
  }
  // The window was closed during setup, so the setup is quit here. The flag is cleared first to
  // keep later calls from sending the request again.
  if (leftSetUp && store.Own() && store.SelfId() == store.OwnerId() && store.SettingUp() && Online()) {
    leftSetUp = false;
    QuitPrivateStore().Detach();
  }
}

// Called for all windows whenever one of them closes.
void PrivateStoresWindow::Close() {
  if (!std::exchange(shown, false)) return;
  notice.clear();
  // A waiting action would otherwise open the window again after the player has closed it.
  nextAction = -1;
  store.Close();
  // The quit itself is left to Observe, since an operation may still be pending now.
  leftSetUp = true;
  drafts.clear();
  ++edits;
}

void PrivateStoresWindow::Reset() {
  store.Reset();
  drafts.clear();
  draftIncomplete = packageSale = shown = atHome = leftSetUp = false;
  nextAction = -1;
  sign.clear();
  notice.clear();
  filter.clear();
  // Raised and not zeroed, so the value differs from the one before the reset.
  ++edits;
}

void PrivateStoresWindow::Open() {
  shown = atHome = true;
  leftSetUp = false;
  const WorldState& world = Stores().world;
  // Without a player id only the flags are set; Apply calls Show once the id is known.
  if (world.PlayerId() < 1) return;
  store.Show(world.PlayerId());
  // Only a type below None is filled in from the world entity; one at None or above is kept.
  if (const WorldEntity* player = world.Player(); player && store.OwnOperationType() < StoreOperation::None)
    store.ObserveOwnOperation(player->objectId, player->operationType);
}

// Setup types do not count as active: BuySetup gives false, Buy gives true.
bool PrivateStoresWindow::PrivateStoreActive(std::int32_t type) {
  return type == StoreOperation::Sell || type == StoreOperation::Buy || type == StoreOperation::PackageSell;
}

// An own list or no owner counts as open. Otherwise the kind must match too: if the owner of a
// shown sell list changes to buying, the result is false.
bool PrivateStoresWindow::PrivateStoreOwnerOpen() const {
  if (store.Own() || store.OwnerId() < 1) return true;
  const WorldEntity* owner = Owner();
  return owner && owner->HasPrivateStore() && (owner->operationType == StoreOperation::Buy) == store.Buys();
}

std::string PrivateStoresWindow::PrivateStoreOwnerName() const {
  const WorldEntity* owner = Owner();
  return owner && !owner->name.empty() ? owner->name : Concat(L::T("Игрок № "), store.OwnerId());
}

// The sign in the world wins over the stored title unless it is empty. The result is a reference
// into the entity or the store, so do not hold it across updates.
const std::string& PrivateStoresWindow::PrivateStoreSign() const {
  const WorldEntity* owner = Owner();
  if (!owner) return store.Title();
  const std::string& above = store.Buys() ? owner->privateStoreBuyTitle : owner->privateStoreSellTitle;
  return above.empty() ? store.Title() : above;
}

bool PrivateStoresWindow::ShowsOwn() const {
  // With no list yet the own side is shown, except while a view is waiting for its answer.
  return atHome || store.Own() || (!store.HasList() && store.Operation() != Operation::View);
}

// ---- The draft

void PrivateStoresWindow::TogglePrivateStoreRow(const PrivateStoreRow& row) {
  ++edits;
  // A second toggle removes the row, along with the text typed for it.
  if (drafts.erase(row.slot) > 0) return;
  // A sale starts with the whole owned stack, at least 1; buying of either sort starts with 1.
  const bool sells = store.Own() && !store.Buys();
  // An own row without a price falls back to the reference price: 0 with a reference of 250 gives
  // "250", while 0 with 0 leaves the field empty.
  const std::int64_t price = store.Own() && row.unitPrice < 1 ? row.referencePrice : row.unitPrice;
  // An item without a shop price gets no price, so that it is given away only if the player types a 0.
  drafts[row.slot] = {Concat(sells ? std::max<std::int64_t>(1, PrivateStoreOwned(row)) : 1),
                      store.Own() && price < 1 ? "" : Concat(price)};
}

void PrivateStoresWindow::SelectPrivateStorePackage() {
  drafts.clear();
  for (const PrivateStoreRow& row : *store.Rows()) drafts[row.slot] = {Concat(row.item.count), Concat(row.unitPrice)};
  ++edits;
}

// The bag's count is preferred to the one in the row, which may be older; the row's count serves
// when the bag lacks the item.
std::int64_t PrivateStoresWindow::PrivateStoreOwned(const PrivateStoreRow& row) const {
  const InventoryItem* item = row.item.objectId >= 1 ? Bag().FindItem(row.item.objectId) : nullptr;
  return item ? item->count : row.item.count;
}

// Text that does not parse counts as 0 taken.
std::int64_t PrivateStoresWindow::PrivateStoreTaken(std::int32_t slotNumber) const {
  const auto draft = drafts.find(slotNumber);
  return draft == drafts.end() ? 0 : AnyQuantity.Parse(draft->second.quantity).value_or(0);
}

// Upper limit for a row's quantity. For another player's order of 50 with 20 in the bag it is 20;
// with an order of 10 it is 10.
std::int64_t PrivateStoresWindow::Most(const PrivateStoreRow& row) const {
  std::int64_t most = row.item.count;
  if (store.Own()) {
    most = store.Buys() ? PrivateStoreBuyMaximum : PrivateStoreOwned(row);
  } else if (store.Buys()) {
    most = std::min(row.orderQuantity, PrivateStoreOwned(row));
  }
  // Stays at 1 or more to agree with the lower bound of AnyQuantity.
  return std::max<std::int64_t>(1, most);
}

// Sums quantity times price over the picked rows, so 4 at 3 plus 2 at 5 gives 22. One unusable
// field or an overflow leaves no total at all.
std::optional<std::int64_t> PrivateStoresWindow::PrivateStoreDraftTotal() const {
  std::int64_t total = 0;
  for (const PrivateStoreRow* row : Picked()) {
    const PrivateStoreDraft& draft = drafts.at(row->slot);
    const auto quantity = AnyQuantity.Parse(draft.quantity);
    // In another player's store the price comes from the row, so draft text cannot change it.
    const auto price = store.Own() ? AnyPrice.Parse(draft.price) : std::optional(row->unitPrice);
    std::int64_t value;
    if (!quantity || !price || __builtin_mul_overflow(*quantity, *price, &value) ||
        __builtin_add_overflow(total, value, &total))
      return std::nullopt;
  }
  return total;
}

// Follows the order of Goods and skips drafts that have no row there. The pointers refer to those
// rows, so use them before the list changes.
std::vector<const PrivateStoreRow*> PrivateStoresWindow::Picked() const {
  std::vector<const PrivateStoreRow*> picked;
  for (const PrivateStoreRow& row : Goods()) {
    if (drafts.contains(row.slot)) picked.push_back(&row);
  }
  return picked;
}

}  // namespace orvessa
