/*
 * Leads the player from the list of recipients to a selection of items and the sending of it.
 * BeginItems awaits a header with the money and the item total, then the items themselves; only
 * then can Select and BeginSend succeed. Lists are built locally and moved in once they are valid,
 * so a bad packet leaves the old ones in place. No packet confirms a delivery here: a send stays
 * outstanding until a new recipient list, a failure or a reset ends it.
 */
#include "state/freight/freight_store.h"

#include <algorithm>
#include <set>

#include "state/packet_checks.h"

namespace orvessa {
namespace {

constexpr int NameLength = 128, HeaderPart = 1, ItemsPart = 2;

}  // namespace

bool FreightStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid OV packet size");
  WireReader reader(packet);
  switch (reader.C()) {
    case FreightOpcode::Recipients: ApplyRecipients(reader); return true;
    case FreightOpcode::Items: break;
    default: return false;
  }
  const int part = reader.C();
  Demand(part == HeaderPart || part == ItemsPart, "Invalid freight part");
  part == HeaderPart ? ApplyHeader(reader) : ApplyItems(reader);
  return true;
}

// A new list of recipients starts the whole process over and ends any outstanding operation, a
// send included.
void FreightStore::ApplyRecipients(WireReader& reader) {
  std::vector<FreightRecipient> next;
  std::set<std::int32_t> seen;
  for (int left = reader.Count(MaximumRecipients); left > 0; --left) {
    const FreightRecipient recipient{reader.D(), reader.S(NameLength)};
    Demand(recipient.objectId >= 1 && !recipient.name.empty() && seen.insert(recipient.objectId).second,
           "Invalid freight recipient");
    next.push_back(recipient);
  }
  reader.End();
  recipients = std::move(next);
  Clear();
  recipientId = 0;
  ostra = 0;
  notice.clear();
  view = FreightView::Recipients;
  operation.End();
}

void FreightStore::ApplyHeader(WireReader& reader) {
  const std::int32_t recipient = reader.D();
  const std::int64_t money = reader.Q();
  const int total = reader.Count(MaximumItems);
  reader.End();
  Demand(recipient >= 1 && money >= 0, "Invalid freight header");
  // Answers for another recipient, or after loading has ended, are ignored, so they cannot replace
  // the list on view.
  if (Operation() != FreightOperation::LoadItems || recipient != recipientId || !FindRecipient(recipient)) return;
  Clear();
  ostra = money;
  pendingTotal = total;
}

void FreightStore::ApplyItems(WireReader& reader) {
  const int count = reader.Count(MaximumItems);
  // The count is sent twice and both must agree, so the list has to come whole: 5 followed by 3
  // throws.
  Demand(reader.Count(MaximumItems) == count, "Unsupported freight item parts");
  std::vector<InventoryItem> next;
  std::set<std::int32_t> seen;
  for (int i = 0; i < count; ++i) {
    next.push_back(InventoryItem::Read(reader, /*product=*/false));
    const InventoryItem& item = next.back();
    // The object id is repeated after each item and must match it. The reference to the last
    // element is used only before the next push_back, which may move the elements.
    Demand(item.count > 0 && reader.D() == item.objectId && seen.insert(item.objectId).second,
           "Invalid freight item identity");
  }
  reader.End();
  // This is the late answer to a list that is no longer awaited.
  if (Operation() != FreightOperation::LoadItems || pendingTotal == NoTotal) return;
  // Thrown before any member changes. The header's total must match exactly, so with 5 announced a
  // list of 4 is rejected.
  Demand(count == pendingTotal, "Freight item total changed");
  available = std::move(next);
  pendingTotal = NoTotal;
  listReady = true;
  notice.clear();
  operation.End();
  ++revision;
}

// Raises the revision, on which ApplyRecipients, ApplyHeader, BeginItems and ShowRecipients rely,
// as they do not raise it themselves.
void FreightStore::Clear() {
  available.clear();
  selected.clear();
  listReady = false;
  pendingTotal = NoTotal;
  ++revision;
}

const FreightRecipient* FreightStore::FindRecipient(std::int32_t id) const {
  const auto found = std::ranges::find(recipients, id, &FreightRecipient::objectId);
  return found == recipients.end() ? nullptr : &*found;
}

bool FreightStore::BeginItems(std::int32_t recipient, double now) {
  if (!FindRecipient(recipient) || !operation.Begin(FreightOperation::LoadItems, now)) return false;
  Clear();
  recipientId = recipient;
  view = FreightView::Items;
  notice = L::T("Получаем доступные для отправки предметы…");
  return true;
}

// Sets the count for an item instead of adding to it. Of a stack of 20, 0 to 20 can be chosen and
// 21 is refused; 0 removes the entry, so selected holds only positive counts and BeginSend can
// test it for emptiness.
bool FreightStore::Select(std::int32_t objectId, std::int64_t count) {
  const auto item = std::ranges::find(available, objectId, &InventoryItem::objectId);
  if (Pending() || !listReady || item == available.end() || !Between(count, 0, item->count)) return false;
  if (count > 0) {
    selected[objectId] = count;
  } else {
    selected.erase(objectId);
  }
  notice.clear();
  ++revision;
  return true;
}

std::int64_t FreightStore::Selected(std::int32_t objectId) const {
  const auto found = selected.find(objectId);
  return found == selected.end() ? 0 : found->second;
}

std::vector<FreightSelection> FreightStore::Selection() const {
  std::vector<FreightSelection> freight;
  for (const InventoryItem& item : available) {
    if (const std::int64_t count = Selected(item.objectId); count > 0) freight.push_back({item.objectId, count});
  }
  return freight;
}

bool FreightStore::BeginSend(double now) {
  if (!listReady || !FindRecipient(recipientId) || selected.empty() || !operation.Begin(FreightOperation::Send, now))
    return false;
  // Blocks a change or a second send until the items are loaded again. The selection itself stays,
  // so Selection still yields the items for the request.
  listReady = false;
  notice = L::T("Ожидаем ответ сервера. Доставка груза пока не подтверждена.");
  ++revision;
  return true;
}

void FreightStore::ShowRecipients() {
  // Leaving the view during a request would clear the recipient that its answer is matched
  // against.
  if (Pending()) return;
  Clear();
  view = FreightView::Recipients;
  recipientId = 0;
  notice.clear();
}

void FreightStore::Observe(double now) {
  if (!operation.Overdue(now)) return;
  // The text is chosen before Fail runs, while the operation is still known.
  Fail(Operation() == FreightOperation::Send
           ? L::T("Доставка отдельно не подтверждена. Обновите список предметов перед следующим действием.")
           : L::T("Сервер пока не передал список. Повторите запрос у хранителя склада."));
}

void FreightStore::Fail(std::string reason) {
  if (!Pending()) return;
  operation.End();
  pendingTotal = NoTotal;
  listReady = false;
  selected.clear();
  notice = std::move(reason);
  ++revision;
}

void FreightStore::Close() {
  // A load is given up, and its late answer is then ignored. A send stays outstanding, so Observe
  // can still report that it was not confirmed.
  if (Operation() == FreightOperation::LoadItems) {
    operation.End();
    pendingTotal = NoTotal;
  }
  listReady = false;
  selected.clear();
  ++revision;
}

void FreightStore::Reset() {
  // Taken before the assignment clears it, so the revision goes on rising.
  const std::int64_t next = revision + 1;
  *this = {};
  revision = next;
}

}  // namespace orvessa
