/*
 * Builds the requests for private stores, both the character's own and another player's. A deal
 * takes two steps: Quote checks a selection against the store's list and the bag and encodes the
 * packet at once, and Confirmed hands that packet out after the store has admitted the quote. In
 * between, the quote holds the revisions it was made from, so that a change can be told by
 * comparing numbers. The direction of a deal follows from two flags: whose store it is and whether
 * that store buys.
 */
#include "state/private_stores/private_stores_requests.h"

#include <unordered_map>
#include <unordered_set>

#include "runtime/numbers.h"
#include "runtime/text.h"
#include "state/inventory/inventory_skills_store.h"
#include "state/requests.h"

namespace orvessa {
namespace {

using Kind = PrivateStoreKind;

// Returns a request without fields, whose opcode depends on the kind of store.
Bytes Bare(Kind kind, int sell, int buy) {
  RequireArgument(kind == Kind::Sell || kind == Kind::Buy, "kind");
  return BeginRequest(kind == Kind::Buy ? buy : sell).Bytes();
}

void CheckTitle(std::string_view title) {
  if (Length16(title) > PrivateStoresRequests::MaximumTitle)
    throw ArgumentError(L::T("Вывеска: не более 29 символов."), "title");
}

[[noreturn]] void Refuse(const char* reason) { throw InvalidOperationError(L::T(reason)); }

void WriteLine(WireWriter& w, const PrivateStoreQuote& deal, const PrivateStoreSelection& chosen,
               const InventoryItem& item) {
  // Three layouts: goods from a selling store are named by object id, an own buying store names
  // the kind of item it wants, and a sale to another player's buying store names both.
  const bool buys = deal.kind == Kind::Buy;
  if (!buys) {
    w.D(item.objectId).Q(chosen.quantity).Q(chosen.unitPrice);
    if (deal.own) w.S("");
  } else if (deal.own) {
    w.D(item.itemId).H(item.enchant).H(0).Q(chosen.quantity).Q(chosen.unitPrice);
    w.D(item.augmentation1).D(item.augmentation2).D(item.augmentation3);
    w.Zeros(8 * 2).D(0).Zeros(7).S("");
  } else {
    w.D(item.objectId).D(item.itemId).H(item.enchant).H(0).Q(chosen.quantity).Q(chosen.unitPrice);
    w.D(0).D(item.augmentation1).D(item.augmentation2).Zeros(2);
  }
}

// The line count goes ahead of the lines, so the selection must be in the deal before this is
// called.
WireWriter Header(const PrivateStoreQuote& deal) {
  const bool buys = deal.kind == Kind::Buy;
  if (deal.own) {
    WireWriter w = BeginRequest(buys ? PrivateStoreRequest::OpenBuy : PrivateStoreRequest::OpenSell);
    if (!buys) w.D(deal.packaged);
    return w.D(deal.Lines());
  }
  return BeginRequest(buys ? PrivateStoreRequest::Sale : PrivateStoreRequest::Purchase).D(deal.owner).D(deal.Lines());
}

std::string Caption(const PrivateStoreQuote& deal) {
  if (!deal.own) return deal.kind == Kind::Buy ? L::T("Продать игроку") : L::T("Купить у игрока");
  if (deal.kind == Kind::Buy) return L::T("Открыть скупку");
  return deal.packaged ? L::T("Открыть продажу пакетом") : L::T("Открыть продажу");
}

// Returns the item that is to be sold from the bag. Refuses when the character no longer has it as listed, or wears it.
const InventoryItem& Carried(const InventorySkillsStore& bag, const InventoryItem& listed, std::int64_t quantity) {
  // The listed row dates from when the list came, so the bag is asked again. An object id below 1
  // stands for no object of the character and is refused as missing.
  const InventoryItem* item = listed.objectId >= 1 ? bag.FindItem(listed.objectId) : nullptr;
  if (!item || item->itemId != listed.itemId || item->enchant != listed.enchant || item->equipped || item->count < 1)
    Refuse(L::N("Предмет отсутствует в вашем инвентаре."));
  if (item->count < quantity) Refuse(L::N("Недостаточно предметов."));
  return *item;
}

}  // namespace

Bytes PrivateStoresRequests::Manage(Kind kind) {
  return Bare(kind, PrivateStoreRequest::ManageSell, PrivateStoreRequest::ManageBuy);
}

Bytes PrivateStoresRequests::Quit(Kind kind) {
  return Bare(kind, PrivateStoreRequest::QuitSell, PrivateStoreRequest::QuitBuy);
}

Bytes PrivateStoresRequests::Message(Kind kind, std::string_view title) {
  const Bytes opcode = Bare(kind, PrivateStoreRequest::SellMessage, PrivateStoreRequest::BuyMessage);
  CheckTitle(title);
  return WireWriter().B(opcode).S(title).Bytes();
}

std::shared_ptr<PrivateStoreQuote> PrivateStoresRequests::Quote(const PrivateStoresStore& store,
                                                                const InventorySkillsStore& bag,
                                                                std::vector<PrivateStoreSelection> selection,
                                                                bool packaged, std::string title) {
  const bool buys = store.Buys(), own = store.Own();
  if (!store.Fresh() || store.Pending() || store.Closed() || !store.HasList() || store.SelfId() < 1 ||
      store.OwnerId() < 1 || selection.empty() || std::ssize(selection) > PrivateStoresStore::MaximumRows)
    Refuse(L::N("Обновите список лавки и выберите предметы."));
  if (bag.EquipmentOwner() != store.SelfId()) Refuse(L::N("Инвентарь принадлежит другому персонажу."));
  if (own && (store.OwnerId() != store.SelfId() || !store.LimitsKnown() || std::ssize(selection) > store.Limit()))
    Refuse(L::N("Серверный лимит лавки не получен или превышен."));
  if (buys && packaged) throw ArgumentError(L::T("Скупка не поддерживает пакетную продажу."), "packaged");
  if (own) CheckTitle(title);

  const auto deal = std::make_shared<PrivateStoreQuote>();
  deal->own = own;
  deal->kind = store.Kind();
  deal->owner = store.OwnerId();
  // For another player's store the server's flag counts, not the caller's.
  deal->packaged = own ? packaged : store.Packaged();
  deal->selection = std::move(selection);

  const PrivateStoreRows& rows = own ? *store.Available() : *store.Rows();
  std::unordered_map<std::int32_t, const PrivateStoreRow*> bySlot;
  for (const PrivateStoreRow& row : rows) {
    if (!bySlot.emplace(row.slot, &row).second) Refuse(L::N("Неоднозначный слот лавки."));
  }
  std::unordered_set<std::int32_t> seen;
  WireWriter w = Header(*deal);
  for (const PrivateStoreSelection& chosen : deal->selection) {
    const auto found = bySlot.find(chosen.slot);
    if (found == bySlot.end() || chosen.quantity < 1 || chosen.unitPrice < 0 ||
        (!own && chosen.unitPrice != found->second->unitPrice))
      Refuse(L::N("Предмет или цена изменились."));
    const InventoryItem& listed = found->second->item;
    // Carried compares one line with the whole stack, so two lines of 6 from a stack of 10 would
    // both pass; an object may therefore appear once. An own buying store goes by slot instead,
    // since an order need not have an object id.
    if (!seen.insert(own && buys ? chosen.slot : listed.objectId).second) Refuse(L::N("Повторяющийся предмет."));
    const bool gives = own != buys;  // the character gives things of his own
    const InventoryItem& item = gives ? Carried(bag, listed, chosen.quantity) : listed;
    if (!own && chosen.quantity > listed.count) Refuse(L::N("Доступное количество изменилось."));
    if (!own && deal->packaged && chosen.quantity != listed.count) Refuse(L::N("Пакет продаётся целиком."));
    // Three pieces at 500 and two at 100 make 1700; a product or sum out of range throws instead
    // of wrapping.
    deal->total = AddChecked(deal->total, MultiplyChecked(chosen.quantity, chosen.unitPrice));
    WriteLine(w, *deal, chosen, item);
  }
  // Lines are distinct and checked for their full count, so equal numbers mean that the whole
  // package was taken: 2 of 3 rows are refused.
  if (!own && deal->packaged && deal->selection.size() != rows.size()) Refuse(L::N("Выберите все предметы пакета."));
  // Money leaves the character for an own buying store and for a purchase from a selling one.
  const bool pays = own == buys;
  const std::int64_t money = bag.Ostra();
  if (pays && deal->total > money) Refuse(L::N("Недостаточно остры."));
  // The sum is not needed; the call throws when the proceeds would overflow the character's money.
  if (!pays) AddChecked(money, deal->total);
  if (w.Length() > int(MaximumPacketSize)) Refuse(L::N("Слишком много предметов для одного запроса."));

  deal->packet = w.Bytes();
  deal->listRevision = store.ListRevision();
  deal->inventoryRevision = bag.ContentRevision();
  deal->self = store.SelfId();
  // The title is not part of the packet: Message builds a request of its own for it.
  deal->title = std::move(title);
  deal->summary = Caption(*deal);
  return deal;
}

Bytes PrivateStoresRequests::Confirmed(PrivateStoreQuote& quote, const PrivateStoresStore& store,
                                       const InventorySkillsStore& bag) {
  // The store's freshness is not asked for, since admission has already cleared it. The awaited
  // operation must still be running: one that has timed out or ended makes the quote stale.
  const auto awaited = quote.own ? PrivateStoreOperation::Start : PrivateStoreOperation::Trade;
  if (!quote.admitted || quote.sent || bag.ContentRevision() != quote.inventoryRevision ||
      bag.EquipmentOwner() != quote.self || store.SelfId() != quote.self ||
      store.ListRevision() != quote.listRevision || store.OwnerId() != quote.owner || store.Operation() != awaited)
    Refuse(L::N("Подтверждение устарело; обновите список."));
  // New limits arrive without a new list, so the revisions above do not reveal them.
  if (quote.own && (!store.LimitsKnown() || store.Limit() < quote.Lines()))
    Refuse(L::N("Сервер изменил лимит лавки. Проверьте список заново."));
  quote.sent = true;
  return quote.packet;
}

}  // namespace orvessa
