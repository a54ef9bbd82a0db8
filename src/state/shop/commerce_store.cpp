/*
 * Follows the shop, warehouse or trade that is currently open from the server's packets. Apply
 * picks out the opcodes of this store, Read hands the body to the method for that opcode, and the
 * outcome decides which revision counters rise. The methods parse into locals and compare them
 * with the state in `now` before they write to it, so a packet that fails a check leaves the state
 * as it was. Warehouse lists, trade starts, offers and availability can span two packets: the
 * first leaves a mark in `now` (pending, announced or announcedChanges), which the second must
 * match.
 */
#include "state/shop/commerce_store.h"

#include <algorithm>
#include <map>
#include <set>

#include "runtime/numbers.h"
#include "state/packet_checks.h"

namespace orvessa {
namespace {

constexpr int MaximumSlots = 100'000, MaximumTaxes = 32, HighestTax = 100, LastWarehouseType = 4;
constexpr int KnownSocialBits = 0x02 | 0x08 | 0x10, LargestMaskWithLevel = 15;

// The phases of lists that come in several packets.
enum Phase : int { Direct, Header, List };
enum AvailabilityChange : int { Removed = 2, Set = 3 };
enum class PriceList { Product, Sale, Refund };

int CountH(WireReader& reader) {
  const int count = reader.H();
  Demand(count <= CommerceStore::MaximumRows, "Transaction list too large");
  return count;
}

int Rows(WireReader& reader) { return reader.Count(CommerceStore::MaximumRows); }

std::int32_t Slots(WireReader& reader) {
  const std::int32_t slots = reader.D();
  Demand(Between(slots, 0, MaximumSlots), "Invalid inventory slot count");
  return slots;
}

std::int64_t Currency(WireReader& reader) {
  const std::int64_t amount = reader.Q();
  Demand(amount >= 0, "Negative transaction price");
  return amount;
}

// Reads the items with their prices. A list of products may end early.
Snapshot<PricedItems> Prices(WireReader& reader, PriceList list) {
  const int count = CountH(reader);
  PricedItems rows;
  rows.reserve(count);
  std::set<std::int32_t> seen;
  for (int i = 0; i < count && !(list == PriceList::Product && reader.Remaining() == 0); ++i) {
    PricedItem row{.item = InventoryItem::Read(reader, list == PriceList::Product)};
    if (list == PriceList::Refund) row.refundIndex = reader.D();
    row.price = Currency(reader);
    // Only a product can be unlimited: a count of 0 or less then means that there is no stock
    // limit, not that it is sold out.
    row.unlimitedStock = list == PriceList::Product && row.item.count < 1;
    // The key that must be unique depends on the list. Two rows of item 20 may both be up for sale
    // if their object ids differ, but a product list may offer item 20 only once.
    const std::int32_t key = list == PriceList::Product  ? row.item.itemId
                             : list == PriceList::Refund ? row.refundIndex
                                                         : row.item.objectId;
    Demand(key >= 0 && seen.insert(key).second, "Duplicate transaction item");
    rows.push_back(row);
  }
  return std::make_shared<const PricedItems>(std::move(rows));
}

// Reads rows whose object ids must be distinct and whose counts must reach `least`;
// `duplicateRule` is the message for either failure.
std::vector<InventoryItem> ReadItems(WireReader& reader, int count, const char* duplicateRule, std::int64_t least = 0) {
  std::vector<InventoryItem> items;
  items.reserve(count);
  std::set<std::int32_t> seen;
  for (int i = 0; i < count; ++i) {
    items.push_back(InventoryItem::Read(reader, /*product=*/false));
    Demand(items.back().count >= least && seen.insert(items.back().objectId).second, duplicateRule);
  }
  return items;
}

// Applies the changes. Unchanged entries keep their places, and a new one fills the gap that was made last.
std::vector<InventoryItem> Changed(const std::vector<InventoryItem>& before,
                                   const std::vector<std::pair<int, InventoryItem>>& changes) {
  // Optional places let a removal leave a hole instead of shifting later entries, so the indices
  // in placeOf stay valid. With A, B, C, removing B and setting D puts D in place 1 and gives A,
  // D, C.
  std::vector<std::optional<InventoryItem>> places(before.begin(), before.end());
  std::vector<std::size_t> gaps;
  std::map<std::int32_t, std::size_t> placeOf;
  for (std::size_t i = 0; i < before.size(); ++i) placeOf.emplace(before[i].objectId, i);
  for (const auto& [change, item] : changes) {
    const auto found = placeOf.find(item.objectId);
    if (change == AvailabilityChange::Set) {
      std::size_t place = places.size();
      if (found != placeOf.end()) {
        place = found->second;
      } else if (!gaps.empty()) {
        // The newest gap is filled first: after places 0 and 2 are emptied in that order, the next
        // new item takes 2 and the one after it takes 0.
        place = gaps.back();
        gaps.pop_back();
      } else {
        places.emplace_back();
      }
      places[place] = item;
      placeOf[item.objectId] = place;
    } else if (found != placeOf.end()) {
      places[found->second].reset();
      gaps.push_back(found->second);
      // Erasing comes last because found->second is still needed above. Removing an unknown object
      // id changes nothing.
      placeOf.erase(found);
    }
  }
  std::vector<InventoryItem> after;
  for (auto& place : places) {
    // Gaps that no new item filled are closed up here.
    if (place) after.push_back(*place);
  }
  return after;
}

}  // namespace

std::optional<CommerceNews> CommerceStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid transaction frame");
  const int opcode = PacketKey(packet);
  // Read sends an opcode it has no case for to ReadMerchant, so a new opcode has to be added to
  // both switches.
  switch (opcode) {
    case CommerceOpcode::TradeStart:
    case CommerceOpcode::OwnConfirmed:
    case CommerceOpcode::OwnOffer:
    case CommerceOpcode::OtherOffer:
    case CommerceOpcode::TradeDone:
    case CommerceOpcode::Deposit:
    case CommerceOpcode::Withdraw:
    case CommerceOpcode::TradeInvitation:
    case CommerceOpcode::TradeAvailability:
    case CommerceOpcode::OtherConfirmed:
    case CommerceOpcode::MerchantWindow: break;
    default: return std::nullopt;
  }
  WireReader reader = BodyOf(packet);
  const auto [change, news] = Read(opcode, reader);
  // Both counters move only after Read has succeeded. Content raises both, Flags raises only
  // revision, and None raises neither.
  revision += change != Change::None;
  contentRevision += change == Change::Content;
  return news;
}

CommerceStore::Outcome CommerceStore::Read(int opcode, WireReader& reader) {
  switch (opcode) {
    case CommerceOpcode::TradeStart: return ReadTradeStart(reader);
    case CommerceOpcode::OwnConfirmed: return ReadConfirmation(reader, now.ownConfirmed);
    case CommerceOpcode::OwnOffer: return ReadOffer(reader, now.own);
    case CommerceOpcode::OtherOffer: return ReadOffer(reader, now.other);
    case CommerceOpcode::TradeDone: return ReadTradeDone(reader);
    case CommerceOpcode::Deposit: return ReadWarehouse(reader, CommerceKind::Deposit);
    case CommerceOpcode::Withdraw: return ReadWarehouse(reader, CommerceKind::Withdraw);
    case CommerceOpcode::TradeInvitation: return ReadInvitation(reader);
    case CommerceOpcode::TradeAvailability: return ReadAvailability(reader);
    case CommerceOpcode::OtherConfirmed: return ReadConfirmation(reader, now.otherConfirmed);
    default: return ReadMerchant(reader);
  }
}

void CommerceStore::Reset() {
  // The state is cleared, but the counters go on rising instead of restarting, so a caller that
  // holds an old number still notices the reset.
  now = {};
  ++revision;
  ++contentRevision;
}

const InventoryItem* CommerceStore::FindAvailable(std::int32_t objectId) const {
  // The pointer leads into the current snapshot, so it must not be kept past a packet that
  // replaces now.available, unless the caller holds that snapshot too.
  const auto found = std::ranges::find(*now.available, objectId, &InventoryItem::objectId);
  return found == now.available->end() ? nullptr : &*found;
}

// Drops what belongs to a single trade: the partner, both confirmations, both offers and the
// announced changes. It leaves kind, pending, available and lastTradeResult to the caller. Callers
// run it after reader.End(), so that a malformed packet cannot wipe a running trade.
void CommerceStore::ClearExchange() {
  now.partnerId = now.partnerLevel = 0;
  now.ownConfirmed = now.otherConfirmed = false;
  now.own = now.other = {};
  now.announcedChanges.reset();
}

CommerceStore::Outcome CommerceStore::ReadMerchant(WireReader& reader) {
  const auto window = MerchantWindow(reader.D());
  if (window == MerchantWindow::BuyList) {
    const std::int64_t money = Currency(reader);
    const std::int32_t listId = reader.D();
    Demand(listId >= 0, "Invalid merchant list");
    const std::int32_t slots = Slots(reader);
    Snapshot<PricedItems> rows = Prices(reader, PriceList::Product);
    reader.End();
    ClearExchange();
    now.kind = CommerceKind::Shop;
    now.money = money;
    now.listId = listId;
    now.inventorySlots = slots;
    now.buy = std::move(rows);
    // The sale and refund lists come in a packet of their own, so those of an earlier shop are
    // emptied until it arrives.
    now.sell = now.refund = Fresh<PricedItems>();
    now.pending = false;
    return {Change::Content, CommerceNews::Begun};
  }
  if (window == MerchantWindow::SellLists) {
    const std::int32_t slots = Slots(reader);
    // Declarators are evaluated from left to right, so the sale list is read before the refund
    // list. As arguments of one function call, the two reads would have no fixed order.
    Snapshot<PricedItems> sell = Prices(reader, PriceList::Sale), refund = Prices(reader, PriceList::Refund);
    const bool completed = CheckedFlag(reader.C(), "Invalid transaction flag");
    reader.End();
    // This test comes after the parse, so a malformed packet fails even when no shop is open and
    // its lists would be ignored.
    if (now.kind != CommerceKind::Shop) return Change::None;
    now.inventorySlots = slots;
    now.sell = std::move(sell);
    now.refund = std::move(refund);
    return {Change::Content, completed ? CommerceNews::Settled : CommerceNews::Other};
  }
  if (window == MerchantWindow::Close) {
    const int value = reader.C();
    reader.End();
    // A nonzero value, or a close while no shop is open, leaves the state alone, though Flags
    // still raises the revision.
    if (value != 0 || now.kind != CommerceKind::Shop) return Change::Flags;
    now.kind = CommerceKind::Closed;
    return Change::Content;
  }
  Demand(window == MerchantWindow::Taxes, "Unknown merchant window type");
  // The taxes are checked for their range but not stored.
  for (int left = reader.Count(MaximumTaxes); left > 0; --left) {
    reader.D();
    Demand(Between(reader.D(), 0, HighestTax), "Invalid merchant tax");
  }
  reader.End();
  return Change::Flags;
}

// Takes a warehouse in two packets. The header opens it with an empty item list and sets pending,
// and the list then supplies the items and clears pending.
CommerceStore::Outcome CommerceStore::ReadWarehouse(WireReader& reader, CommerceKind kind) {
  const int phase = reader.C();
  Demand(phase == Phase::Header || phase == Phase::List, "Unknown warehouse phase");
  const bool withdrawing = kind == CommerceKind::Withdraw;
  if (phase == Phase::Header) {
    const int type = reader.H();
    Demand(Between(type, 1, LastWarehouseType), "Unknown warehouse type");
    const std::int64_t money = Currency(reader);
    const std::int32_t slots = Slots(reader);
    // The header's row count is only held to the limit and then dropped; the list brings its own.
    Rows(reader);
    reader.End();
    ClearExchange();
    now.kind = kind;
    now.money = money;
    now.inventorySlots = slots;
    now.warehouseType = type;
    now.available = Fresh<std::vector<InventoryItem>>();
    now.pending = true;
    return {Change::Content, CommerceNews::Begun};
  }
  // The two kinds of list carry different fields: a withdrawal brings the slots, a deposit the
  // type. The absent one keeps its current value, so the type comparison below can fail only for a
  // deposit.
  std::int32_t type = now.warehouseType, slots = now.inventorySlots;
  if (withdrawing) {
    Demand(reader.H() == 0, "Unsupported warehouse item header");
    slots = Slots(reader);
  } else {
    type = reader.D();
  }
  std::vector<InventoryItem> items;
  std::set<std::int32_t> seen;
  for (int left = Rows(reader); left > 0; --left) {
    items.push_back(InventoryItem::Read(reader, /*product=*/false));
    const std::int32_t id = items.back().objectId;
    // The object id is repeated after the item, and the two must agree.
    Demand(reader.D() == id && seen.insert(id).second, "Invalid warehouse item identity");
    if (!withdrawing) continue;
    const std::int32_t first = reader.D(), second = reader.D();
    Demand(first == 0 && second == 0, "Unsupported warehouse item trailer");
  }
  reader.End();
  // A list that no header waits for is ignored rather than refused. As pending is cleared below, a
  // second list after the same header is ignored as well.
  if (now.kind != kind || !now.pending) return Change::None;
  Demand(type == now.warehouseType, "Warehouse phases do not match");
  now.available = Fresh(std::move(items));
  now.inventorySlots = slots;
  now.pending = false;
  return Change::Content;
}

CommerceStore::Outcome CommerceStore::ReadInvitation(WireReader& reader) {
  const std::int32_t partner = ReadId(reader, "Invalid transaction identity");
  reader.End();
  ClearExchange();
  now.kind = CommerceKind::TradeInvite;
  now.partnerId = partner;
  now.pending = false;
  now.available = Fresh<std::vector<InventoryItem>>();
  // Forgets how the previous trade ended, so that its result is not taken for that of the new one.
  now.lastTradeResult = NoTrade;
  return {Change::Content, CommerceNews::Invitation};
}

CommerceStore::Outcome CommerceStore::ReadTradeStart(WireReader& reader) {
  const int phase = reader.C();
  Demand(phase <= Phase::List, "Unknown trade phase");
  // Direct and Header open the trade in the same way; the items come only with List, so pending
  // stays set until then.
  if (phase != Phase::List) {
    const std::int32_t partner = ReadId(reader, "Invalid transaction identity");
    const int mask = reader.C();
    Demand((mask & ~KnownSocialBits) == 0, "Unknown trade social mask");
    // A level byte follows only the smaller masks. Mask 0x0A is 10, so a level is read; mask 0x10
    // is 16, above the limit of 15, so nothing is read and the level is 0.
    const int level = mask <= LargestMaskWithLevel ? reader.C() : 0;
    reader.End();
    ClearExchange();
    now.kind = CommerceKind::Trade;
    now.partnerId = partner;
    now.partnerLevel = level;
    now.pending = true;
    now.available = Fresh<std::vector<InventoryItem>>();
    now.lastTradeResult = NoTrade;
    return {Change::Content, CommerceNews::Begun};
  }
  const int total = Rows(reader), count = Rows(reader);
  std::vector<InventoryItem> items = ReadItems(reader, count, "Duplicate trade availability");
  reader.End();
  // The items are accepted only once, and only for a trade that has been started: pending is
  // cleared below, so a repeated list fails here.
  Demand(now.kind == CommerceKind::Trade && now.pending && total == count, "Trade phases do not match");
  now.available = Fresh(std::move(items));
  now.pending = false;
  return {Change::Content, CommerceNews::Settled};
}

// Adds items to one side's offer, which `side` refers to inside `now`. A Direct packet applies its
// rows at once. Header only stores them as announced, and List must repeat those rows before they
// are applied.
CommerceStore::Outcome CommerceStore::ReadOffer(WireReader& reader, Offer& side) {
  const int phase = reader.C();
  Demand(phase <= Phase::List, "Unknown trade update phase");
  const std::optional<int> total = phase == Phase::List ? std::optional(Rows(reader)) : std::nullopt;
  const int count = Rows(reader);
  std::vector<InventoryItem> rows = ReadItems(reader, count, "Invalid trade offer delta", /*least=*/1);
  reader.End();
  // Only List carries a separate total; for the other phases value_or(count) makes this comparison
  // hold.
  Demand(now.kind == CommerceKind::Trade && total.value_or(count) == count, "Trade update has no active exchange");
  if (phase == Phase::Header) {
    side.announced = std::move(rows);
    return Change::Flags;
  }
  if (phase == Phase::List) {
    Demand(side.announced && side.announced->size() == rows.size(), "Trade delta phases do not match");
    // The phases must agree in object id, item id, count and order. Other properties may differ,
    // and those of the List packet are the ones kept.
    const auto identity = [](const InventoryItem& item) { return std::tuple(item.objectId, item.itemId, item.count); };
    Demand(std::ranges::equal(*side.announced, rows, {}, identity, identity), "Trade delta changed between phases");
  }
  // Works on a copy, so that a row that fails halfway through leaves the offer as it was.
  ItemMap next = *side.items;
  for (InventoryItem& row : rows) {
    if (const Snapshot<InventoryItem>* held = next.Find(row.objectId)) {
      Demand((*held)->itemId == row.itemId, "Trade item identity changed");
      // Rows hold increases, not totals: 5 already offered and a row of 3 give 8.
      row.count = AddChecked((*held)->count, row.count);
    }
    next.Set(row.objectId, Fresh(row));
  }
  // Also drops an announcement that a Direct update has overtaken, so a List that comes later
  // needs a new Header.
  side = {.items = Fresh(std::move(next)), .announced = std::nullopt};
  return Change::Content;
}

// The packet has no body; its opcode alone says which side confirmed, and Read passes that side's
// flag by reference.
CommerceStore::Outcome CommerceStore::ReadConfirmation(WireReader& reader, bool& confirmed) {
  reader.End();
  Demand(now.kind == CommerceKind::Trade, "Trade confirmation has no active exchange");
  confirmed = true;
  return {Change::Flags, CommerceNews::Settled};
}

CommerceStore::Outcome CommerceStore::ReadAvailability(WireReader& reader) {
  const int phase = reader.C();
  const int total = Rows(reader);
  Demand(now.kind == CommerceKind::Trade, "Trade availability has no active exchange");
  Demand(phase <= Phase::List, "Unknown trade availability phase");
  if (phase != Phase::List) {
    reader.End();
    // Here Direct is treated like Header: only the number of changes is noted, and the items stay
    // as they are until List arrives.
    now.announcedChanges = total;
    return Change::Flags;
  }
  const int count = Rows(reader);
  std::vector<std::pair<int, InventoryItem>> changes;
  std::set<std::int32_t> seen;
  for (int i = 0; i < count; ++i) {
    const int change = reader.H();
    changes.emplace_back(change, InventoryItem::Read(reader, /*product=*/false));
    // An object may occur only once per packet, so Changed never has to settle a removal and a new
    // value for the same id.
    Demand((change == AvailabilityChange::Removed || change == AvailabilityChange::Set) &&
               seen.insert(changes.back().second.objectId).second,
           "Invalid trade availability update");
  }
  reader.End();
  // An empty announcedChanges equals no number, so a List without an announcement fails here, even
  // one with 0 changes.
  Demand(total == count && now.announcedChanges == total, "Trade availability phases do not match");
  now.available = Fresh(Changed(*now.available, changes));
  now.announcedChanges.reset();
  return {Change::Content, CommerceNews::Settled};
}

CommerceStore::Outcome CommerceStore::ReadTradeDone(WireReader& reader) {
  const bool completed = CheckedFlag(reader.D(), "Invalid transaction flag");
  reader.End();
  ClearExchange();
  // Set after ClearExchange, which leaves this field alone, and kept until the next invitation,
  // trade start or Reset.
  now.lastTradeResult = completed ? TradeCompleted : TradeCancelled;
  now.kind = CommerceKind::Closed;
  now.pending = false;
  now.available = Fresh<std::vector<InventoryItem>>();
  return {Change::Content, CommerceNews::TradeEnded};
}

}  // namespace orvessa
