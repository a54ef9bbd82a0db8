/*
 * Tracks one private store at a time, the character's own or another player's, and the request
 * that is pending for it. A Begin method starts an operation, and a packet, a system message, a
 * change of money or the time limit ends it. The own list comes in two packets, staged with the
 * first and published with the second; another player's list comes in one. `snapshot` rises when
 * the lists are published or reset and makes quotes stale, while `revision` rises with other
 * visible changes too. Show must have named the character before an own list can be requested.
 */
#include "state/private_stores/private_stores_store.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "state/inventory/inventory_opcodes.h"
#include "state/inventory/inventory_skills_store.h"
#include "state/messages/message_ids.h"
#include "state/packet_checks.h"
#include "state/private_stores/private_stores_requests.h"
#include "state/world/own_character_packets.h"
#include "state/world/private_store_message.h"
#include "state/world/world_opcodes.h"

namespace orvessa {
namespace {

using StoreKind = PrivateStoreKind;
using Op = PrivateStoreOperation;

constexpr int StorageLimits = 12, SellLimitPlace = 3, BuyLimitPlace = 4;

constexpr int PurchaseMessages[] = {MessageId::Bought, 560, 561}, SaleMessages[] = {MessageId::Sold, 379, 380};
constexpr CodedText Refusals[] = {{MessageId::NoRoom, L::N("В инвентаре нет места.")},
                                  {MessageId::NotEnoughMoney, L::N("Недостаточно остры.")},
                                  {MessageId::TooHeavy, L::N("Превышен допустимый вес.")},
                                  {MessageId::NotAllowed, L::N("Сделки недоступны для этого персонажа.")}};

// Decides which fields a row has: candidates carry no price yet, and rows of another player's
// buying store repeat their place.
enum class ListRole { Listed, Candidates, Viewed };

std::int64_t ReadMoney(WireReader& reader) {
  const std::int64_t amount = reader.Q();
  Demand(amount >= 0, "Negative private store amount");
  return amount;
}

std::int32_t ReadOwner(WireReader& reader) { return ReadId(reader, "Invalid private store owner"); }

bool ReadPackageFlag(WireReader& reader) { return CheckedFlag(reader.D(), "Invalid private package flag"); }

PrivateStoreRows ReadRows(WireReader& reader, StoreKind kind, ListRole role) {
  const bool candidates = role == ListRole::Candidates, sells = kind == StoreKind::Sell;
  const bool viewedBuying = role == ListRole::Viewed && !sells;
  const int count = reader.Count(PrivateStoresStore::MaximumRows);
  if (candidates) Demand(reader.D() == count, "Private store phase2 count mismatch");
  PrivateStoreRows rows;
  rows.reserve(count);
  std::unordered_set<std::int32_t> seen;
  for (int place = 1; place <= count; ++place) {
    PrivateStoreRow row{.slot = place, .item = InventoryItem::Read(reader, /*product=*/true)};
    // A buying store may list an item that has no object behind it, so an object id below 1 passes
    // there, but not among candidates or goods for sale.
    Demand(row.item.count >= 0 && (row.item.objectId >= 1 || (!candidates && !sells)), "Invalid private store item");
    if (viewedBuying) Demand(reader.D() == place, "Private store slot mismatch");
    if (!candidates) row.unitPrice = ReadMoney(reader);
    row.referencePrice = ReadMoney(reader);
    // A buying store's row tells how many it wants apart from the item's count. Wanting 10 with a
    // count of 4 passes for a viewed store; wanting 3 with a count of 4 does not.
    row.orderQuantity = sells || candidates ? row.item.count : ReadMoney(reader);
    Demand((candidates || row.orderQuantity >= 1) && (!viewedBuying || row.orderQuantity >= row.item.count) &&
               (!sells || seen.insert(row.item.objectId).second),
           "Invalid private store row identity/quantity");
    rows.push_back(row);
  }
  return rows;
}

// Returns everything that the own store could hold: the bag and the rows that the store already has. A candidate names
// its row in the store, if it has one.
PrivateStoreRows Candidates(PrivateStoreRows rows, const PrivateStoreRows& listed, StoreKind kind) {
  // Copies appended below must not serve as matches for later buying rows, so the search covers
  // just the rows that came from the bag.
  const std::size_t carried = rows.size();
  for (const PrivateStoreRow& current : listed) {
    PrivateStoreRow copy = current;
    copy.selectedSlot = current.slot;
    if (kind == StoreKind::Sell) {
      const auto same =
          std::ranges::find(rows, current.item.objectId, [](const auto& row) { return row.item.objectId; });
      // An object for sale that is still in the bag is marked in place, so it does not appear
      // twice.
      if (same != rows.end()) {
        same->selectedSlot = current.slot;
        continue;
      }
    } else {
      // Searches from the end, so the last fitting bag item replaces the listed one; without a
      // match, the listed item stays.
      for (std::size_t at = carried; at-- > 0;) {
        const InventoryItem& item = rows[at].item;
        if (item.objectId < 1 || item.itemId != current.item.itemId || item.enchant != current.item.enchant) continue;
        copy.item = item;
        break;
      }
    }
    rows.push_back(std::move(copy));
  }
  Demand(std::ssize(rows) <= PrivateStoresStore::MaximumCandidates, "Private store combined list exceeds frame bound");
  // Three bag rows and one appended row get slots 1 to 4. `selectedSlot` keeps the place in the
  // store's own list.
  for (int slot = 0; PrivateStoreRow & row : rows) row.slot = ++slot;
  return rows;
}

}  // namespace

const Snapshot<PrivateStoreRows>& PrivateStoresStore::Empty() {
  static const Snapshot<PrivateStoreRows> none = std::make_shared<const PrivateStoreRows>();
  return none;
}

// ---- Packets

bool PrivateStoresStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid private store frame");
  const int key = PacketKey(packet);
  if (key == WorldOpcode::SellSign || key == WorldOpcode::BuySign || key == WorldOpcode::PackageSign) {
    ApplySign(packet);
    return true;
  }
  WireReader reader(packet);
  switch (reader.C()) {
    case PrivateStoreOpcode::OwnSellList: ApplyOwnList(reader, StoreKind::Sell); return true;
    case PrivateStoreOpcode::OwnBuyList: ApplyOwnList(reader, StoreKind::Buy); return true;
    case PrivateStoreOpcode::SellList: ApplyViewedList(reader, StoreKind::Sell); return true;
    case PrivateStoreOpcode::BuyList: ApplyViewedList(reader, StoreKind::Buy); return true;
    default: return false;
  }
}

void PrivateStoresStore::ApplyOwnList(WireReader& reader, StoreKind listKind) {
  const int phase = reader.C();
  Demand(phase == 1 || phase == 2, "Unsupported private store phase");
  phase == 1 ? ApplyStaged(reader, listKind) : ApplyCandidates(reader, listKind);
}

void PrivateStoresStore::ApplyStaged(WireReader& reader, StoreKind listKind) {
  Header header;
  header.owner = ReadOwner(reader);
  if (listKind == StoreKind::Sell) header.package = ReadPackageFlag(reader);
  header.ostra = ReadMoney(reader);
  header.selected = ReadRows(reader, listKind, ListRole::Listed);
  reader.End();
  // Also taken while a start is pending, since the server may answer an opening with the setup
  // list again. Anything else is dropped, but after the packet has been checked in full.
  const bool awaited = Operation() == Op::Manage || Operation() == Op::Start;
  if (!awaited || listKind != kind || header.owner != expectedOwner || header.owner != selfId) return;
  staged = std::move(header);
  fresh = false;
  ++revision;
}

void PrivateStoresStore::ApplyCandidates(WireReader& reader, StoreKind listKind) {
  PrivateStoreRows carried = ReadRows(reader, listKind, ListRole::Candidates);
  reader.End();
  // Starting or ending an operation clears the staged header, so candidates cannot join the rows
  // of an earlier request.
  if (!staged || listKind != kind) return;
  PrivateStoreRows candidates = Candidates(std::move(carried), staged->selected, kind);
  Header header = std::move(*staged);
  // Must be read before ClearPending ends the operation; likewise the header is moved out before
  // it is cleared.
  const bool returned = Operation() == Op::Start;
  ownerId = header.owner;
  packaged = header.package;
  ostraAtList = header.ostra;
  hasList = own = true;
  // Set without waiting for the character's own status packet, so that SettingUp holds at once and
  // other players' lists are kept out.
  ownOperationType = Buys() ? StoreOperation::BuySetup : StoreOperation::SellSetup;
  ClearPending();
  fresh = !closed;
  notice =
      returned
          ? L::T("Сервер вернул настройки лавки. Открытие не подтверждено; проверьте список и повторно подтвердите.")
          : "";
  Publish(std::move(header.selected), std::move(candidates));
}

void PrivateStoresStore::ApplyViewedList(WireReader& reader, StoreKind listKind) {
  const std::int32_t owner = ReadOwner(reader);
  const bool package = listKind == StoreKind::Sell && ReadPackageFlag(reader);
  const std::int64_t ostra = ReadMoney(reader);
  Demand(reader.D() == 0, "Unsupported private store viewer extension");
  PrivateStoreRows next = ReadRows(reader, listKind, ListRole::Viewed);
  reader.End();
  const bool awaited = Operation() == Op::View && owner == expectedOwner;
  // A list that was not requested is taken if nothing is pending. While owner 7 is awaited, a list
  // from owner 9 is dropped, and so is any list while the own store is being set up.
  if (closed || owner == selfId || (Pending() && !awaited) || (own && SettingUp())) return;
  ClearPending();
  kind = listKind;
  ownerId = owner;
  own = ownerClosed = false;
  packaged = package;
  ostraAtList = ostra;
  fresh = hasList = true;
  title.clear();
  notice.clear();
  Publish(std::move(next), {});
}

void PrivateStoresStore::ApplySign(ByteSpan packet) {
  const PrivateStoreMessage sign = *PrivateStoreMessage::TryRead(packet);
  if (sign.buy == Buys()) ObserveTitle(sign.ownerId, kind, sign.title);
}

void PrivateStoresStore::Publish(PrivateStoreRows nextRows, PrivateStoreRows nextAvailable) {
  // Readers who hold the old snapshots keep them unchanged, as new lists replace the pointers and
  // not the contents.
  rows = std::make_shared<const PrivateStoreRows>(std::move(nextRows));
  available = std::make_shared<const PrivateStoreRows>(std::move(nextAvailable));
  ++revision;
  ++snapshot;
}

void PrivateStoresStore::ObserveShared(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid private store observation");
  const int key = PacketKey(packet);
  if (key == InventoryOpcode::InventoryLimits) {
    WireReader reader = BodyOf(packet);
    // Collected first, so that a packet with a negative or missing limit leaves the known ones
    // alone.
    std::int32_t limits[StorageLimits];
    for (std::int32_t& limit : limits) {
      limit = reader.D();
      Demand(limit >= 0, "Invalid storage limit");
    }
    reader.End();
    sellLimit = limits[SellLimitPlace];
    buyLimit = limits[BuyLimitPlace];
    limitsKnown = true;
    ++revision;
  } else if (key == WorldOpcode::UserInfo && selfId > 0) {
    WireReader reader = BodyOf(packet);
    const UserInfoPacket info = UserInfoPacket::Read(reader);
    ObserveOwnOperation(info.ObjectId(), info.OperationType());
  }
}

void PrivateStoresStore::ObserveTitle(std::int32_t owner, StoreKind titleKind, std::string newTitle) {
  if (owner != ownerId || titleKind != kind || newTitle == title) return;
  title = std::move(newTitle);
  ++revision;
}

void PrivateStoresStore::ObserveOwnOperation(std::int32_t owner, std::optional<std::int32_t> type) {
  if (owner != selfId || !type) return;
  // Taken before the exchange below, which overwrites the old state.
  const bool wasOpen = KeepsStore() && !SettingUp();
  revision += std::exchange(ownOperationType, *type) != *type;
  // Sold out: the notice must no longer say that the store is open.
  if (own && wasOpen && !KeepsStore()) notice.clear();
  // The type that proves an opening depends on what is sold: `packaged` must already hold the
  // quote's choice, which BeginQuote sees to.
  const std::int32_t open = Buys()     ? StoreOperation::Buy
                            : packaged ? StoreOperation::PackageSell
                                       : StoreOperation::Sell;
  if (Operation() == Op::Start && *type == open)
    EndWith(L::T("Сервер подтвердил открытие лавки."), /*stillFresh=*/false);
  if (Operation() == Op::Quit && *type == StoreOperation::None)
    EndWith(L::T("Сервер подтвердил закрытие лавки."), /*stillFresh=*/false);
}

bool PrivateStoresStore::SettingUp() const {
  return ownOperationType == StoreOperation::SellSetup || ownOperationType == StoreOperation::BuySetup;
}

bool PrivateStoresStore::KeepsStore() const {
  return SettingUp() || ownOperationType == StoreOperation::Sell || ownOperationType == StoreOperation::Buy ||
         ownOperationType == StoreOperation::PackageSell;
}

// ---- Operations

void PrivateStoresStore::Show(std::int32_t self) {
  RequireArgument(self >= 1, "self");
  // What was known for another character must not carry over; showing the same one again keeps it.
  if (selfId != 0 && selfId != self) Reset();
  selfId = self;
  closed = false;
  ++revision;
}

void PrivateStoresStore::Close() {
  if (closed) return;
  // A pending operation goes on after closing, but its list no longer counts as fresh.
  fresh = false;
  closed = true;
  ++revision;
}

void PrivateStoresStore::Reset() {
  PrivateStoresStore next;
  next.kind = kind;
  next.completedTrades = completedTrades;
  // The counters go on instead of starting over, so a quote or operation number from before the
  // reset cannot match by chance.
  next.revision = revision + 1;
  next.snapshot = snapshot + 1;
  next.operationGeneration = operationGeneration + 1;
  *this = std::move(next);
}

bool PrivateStoresStore::Begin(Op next, std::int32_t owner, double now) {
  // The operation is asked last because this call already starts it; an invalid owner or time must
  // be refused first.
  if (owner < 1 || !std::isfinite(now) || !operation.Begin(next, now)) return false;
  operation.seconds = next == Op::Trade ? TradeSeconds : AnswerSeconds;
  staged.reset();
  expectedOwner = owner;
  ++operationGeneration;
  fresh = false;
  notice = L::T("Ожидаем ответ сервера…");
  ++revision;
  return true;
}

void PrivateStoresStore::ClearPending() {
  operation.End();
  expectedOwner = 0;
  staged.reset();
  trade.reset();
  // Ending also changes the number, so a late FailOperation for this request finds no match and
  // cannot hit the next one.
  ++operationGeneration;
}

void PrivateStoresStore::EndWith(std::string text, bool stillFresh) {
  ClearPending();
  fresh = stillFresh;
  notice = std::move(text);
  ++revision;
}

bool PrivateStoresStore::BeginManage(StoreKind newKind, std::int32_t self, double now) {
  if (self < 1 || self != selfId || !Begin(Op::Manage, self, now)) return false;
  closed = hasList = ownerClosed = false;
  kind = newKind;
  own = true;
  rows = available = Empty();
  title.clear();
  return true;
}

bool PrivateStoresStore::BeginView(std::int32_t owner, double now) {
  if (owner == selfId || !Begin(Op::View, owner, now)) return false;
  closed = hasList = ownerClosed = own = false;
  ownerId = owner;
  rows = available = Empty();
  title.clear();
  return true;
}

bool PrivateStoresStore::BeginQuote(const std::shared_ptr<PrivateStoreQuote>& quote, const InventorySkillsStore& bag,
                                    double now) {
  if (!quote || quote->admitted || !fresh || closed || Pending()) return false;
  if (bag.EquipmentOwner() != selfId || quote->self != selfId || quote->inventoryRevision != bag.ContentRevision() ||
      quote->listRevision != snapshot || quote->owner != ownerId || quote->own != own || quote->kind != kind)
    return false;
  // The own store is bound by the server's row limit, another player's by its owner still keeping
  // it open.
  if (own ? !limitsKnown || quote->Lines() > Limit() : ownerClosed) return false;
  if (!Begin(own ? Op::Start : Op::Trade, quote->owner, now)) return false;
  quote->admitted = true;
  if (own) {
    packaged = quote->packaged;
    return true;
  }
  trade = quote;
  ostraBeforeTrade = bag.Ostra();
  notice = Buys() ? L::T("Продаём…") : L::T("Покупаем…");
  return true;
}

bool PrivateStoresStore::BeginQuit(double now) {
  // Also allowed when the store shown belongs to someone else but the character is known to keep
  // one.
  return ((own && ownerId == selfId) || KeepsStore()) && Begin(Op::Quit, selfId, now);
}

void PrivateStoresStore::Fail(std::optional<std::string> reason) {
  if (!Pending()) return;
  // The list stays usable when the own store has not opened: the player can correct what the server refused, and send
  // the same prices again.
  const bool again = Operation() == Op::Start && !closed;
  EndWith(reason ? std::move(*reason) : L::T("Сервер не подтвердил действие."), /*stillFresh=*/again);
}

bool PrivateStoresStore::FailOperation(std::int64_t generation, std::string reason) {
  if (!IsCurrentOperation(generation)) return false;
  Fail(std::move(reason));
  return true;
}

// ---- How a trade ends

bool PrivateStoresStore::Observe(double now, const InventorySkillsStore& bag, bool ownerOpen) {
  const std::int64_t before = snapshot;
  // A deal worth 0 is left out, because unchanged money would complete it at once.
  if (Operation() == Op::Trade && trade && trade->total > 0) {
    // With 5000 before a purchase of 1200, a balance of 3800 gives a change of -1200 and thus 1200
    // paid. The amount must fit exactly.
    const std::int64_t change = bag.Ostra() - ostraBeforeTrade, paid = Buys() ? change : -change;
    if (paid == trade->total) CompleteTrade();
  }
  // Comes after the money test, so a last purchase that empties the store still counts as
  // completed. `ownerClosed` keeps the notice from being set again.
  if (!own && hasList && !ownerOpen && !ownerClosed) {
    if (Operation() == Op::Trade) ClearPending();
    fresh = false;
    ownerClosed = true;
    notice = L::T("Владелец закрыл лавку.");
    ++revision;
  }
  if (std::isfinite(now) && operation.Overdue(now)) FailUnanswered(bag);
  // Within this method the snapshot changes by a completed trade alone, so failures and closings
  // return false.
  return snapshot != before;
}

void PrivateStoresStore::FailUnanswered(const InventorySkillsStore& bag) {
  if (Operation() != Op::Trade)
    return Fail(
        L::T("Ответ не подтверждён. Проверьте инвентарь и обновите лавку перед новым действием. Запрос не повторяется "
             "автоматически."));
  const bool bagChanged = trade && trade->inventoryRevision != bag.ContentRevision();
  Fail(bagChanged ? L::T("Сделка не подтверждена, но инвентарь изменился. Проверьте инвентарь, затем снова нажмите на "
                         "торговца.")
                  : L::T("Сделка не состоялась: подойдите ближе к торговцу и нажмите на него ещё раз — товар или цена "
                         "могли измениться."));
}

bool PrivateStoresStore::ServerMessage(const SystemMessage& message) {
  if (Operation() != Op::Trade || !trade) return false;
  if (std::ranges::count(Buys() ? SaleMessages : PurchaseMessages, message.id) > 0) {
    const std::int64_t before = snapshot;
    CompleteTrade();
    return snapshot != before;
  }
  // A refusal ends the trade but not the list, which can be used again at once while the store is
  // open. The result is false because the rows have not changed; an unrelated message leaves the
  // trade pending.
  if (auto text = AnswerText(Refusals, message.id)) EndWith(std::move(*text), hasList && !ownerClosed && !closed);
  return false;
}

void PrivateStoresStore::CompleteTrade() {
  // ClearPending drops the member, so this copy keeps the quote alive for the rows below.
  const std::shared_ptr<PrivateStoreQuote> done = trade;
  ClearPending();
  if (!done) return;
  PrivateStoreRows kept;
  for (PrivateStoreRow row : *rows) {
    std::int64_t traded = 0;
    for (const PrivateStoreSelection& chosen : done->selection) traded += chosen.slot == row.slot ? chosen.quantity : 0;
    row.item.count = std::max<std::int64_t>(0, row.item.count - traded);
    if (Buys()) row.orderQuantity = std::max<std::int64_t>(0, row.orderQuantity - traded);
    // Buying 3 of 10 leaves a row of 7. Selling 4 to a store that wants 10 leaves an order of 6,
    // and the row stays even if its item count falls to 0. A bought package leaves nothing.
    if (Buys() ? row.orderQuantity >= 1 : row.item.count >= 1 && !done->packaged) kept.push_back(std::move(row));
  }
  ++completedTrades;
  notice = Buys() ? L::T("Продажа завершена.") : L::T("Покупка завершена.");
  fresh = !kept.empty();
  if (kept.empty()) {
    // Marked as closed, so that Observe does not replace this notice when the owner's store goes.
    ownerClosed = true;
    notice += ' ' + L::T("В лавке больше ничего нет.");
  }
  Publish(std::move(kept), {});
}

}  // namespace orvessa
