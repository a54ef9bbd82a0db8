/*
 * Builds the request packets for shops, the warehouse and trades after checking what the caller
 * selected. CheckSelection guards the requests made of TransactionQuantity rows, while Refund
 * checks its indices itself. A bad selection throws before bytes are returned, so the caller gets
 * a whole packet or none. Where a request carries a list, the number of rows is written ahead of
 * them.
 */
#include "state/shop/commerce_requests.h"

#include <limits>
#include <set>

#include "protocol/localization.h"
#include "state/shop/commerce_store.h"

namespace orvessa {
namespace {

using Rows = CommerceRequests::Rows;

// The count of a row is 64 bits wide and is written with Q, yet one row may not ask for more than
// 2147483647.
constexpr std::int64_t LargestCount = std::numeric_limits<std::int32_t>::max();

void CheckSelection(Rows rows, bool distinct) {
  if (!Between(std::ssize(rows), 1, CommerceStore::MaximumRows)) throw ArgumentError(L::T("Выберите предметы"));
  std::set<std::int32_t> seen;
  for (const TransactionQuantity& row : rows) {
    // The insert runs either way, but its result matters only when distinct is set: ids 5 and 5
    // pass for Buy and throw for Sell.
    const bool fresh = seen.insert(row.id).second || !distinct;
    if (row.id < 1 || !Between(row.count, 1, LargestCount) || !fresh)
      throw ArgumentError(L::T("Некорректное количество предметов"));
  }
}

// The server expects the kind of list that the items are sold to, not the list's own id.
std::int32_t SellContext(std::int32_t listId) {
  // List 9999 stays 9999, while another id, such as 12, becomes 2147483647.
  return listId == CommerceRequests::BoardSellListId ? listId : CommerceRequests::DirectSellListId;
}

}  // namespace

Bytes CommerceRequests::Buy(std::int32_t listId, Rows rows) {
  CheckSelection(rows, /*distinct=*/false);
  WireWriter w = BeginRequest(CommerceRequest::Buy).D(listId).D(int(rows.size()));
  for (const TransactionQuantity& row : rows) w.D(row.id).Q(row.count);
  return w.Bytes();
}

Bytes CommerceRequests::Sell(std::int32_t listId, Rows rows) {
  CheckSelection(rows, /*distinct=*/true);
  WireWriter w = BeginRequest(CommerceRequest::Sell).D(SellContext(listId)).D(int(rows.size()));
  for (const TransactionQuantity& row : rows) {
    // Only a sale sends the template id, so CheckSelection does not look at it. A throw halfway
    // through the rows just discards the local writer.
    if (row.itemId < 1) throw ArgumentError("Item template required");
    w.D(row.id).D(row.itemId).Q(row.count);
  }
  return w.Bytes();
}

Bytes CommerceRequests::Refund(std::int32_t listId, std::span<const std::int32_t> indices) {
  if (!Between(std::ssize(indices), 1, CommerceStore::MaximumRows))
    throw ArgumentError(L::T("Выберите предметы возврата"));
  WireWriter w = BeginRequest(CommerceRequest::Refund).D(SellContext(listId)).D(int(indices.size()));
  std::set<std::int32_t> seen;
  for (const std::int32_t index : indices) {
    // Indices may be 0, unlike the ids in rows, which start at 1.
    if (index < 0 || !seen.insert(index).second) throw ArgumentError("Invalid refund selection");
    w.D(index);
  }
  return w.Bytes();
}

Bytes CommerceRequests::Warehouse(bool deposit, Rows rows) {
  CheckSelection(rows, /*distinct=*/true);
  WireWriter w = BeginRequest(deposit ? CommerceRequest::Deposit : CommerceRequest::Withdraw).D(int(rows.size()));
  for (const TransactionQuantity& row : rows) w.D(row.id).Q(row.count);
  return w.Bytes();
}

Bytes CommerceRequests::InviteTrade(std::int32_t partner) {
  if (partner < 1) throw ArgumentError(L::T("Выберите игрока"));
  return BeginRequest(CommerceRequest::InviteTrade).D(partner).Bytes();
}

Bytes CommerceRequests::AddTrade(std::int32_t partner, const TransactionQuantity& row) {
  // Wraps the one row in a span, so that it passes the same id and count checks as a longer
  // selection.
  CheckSelection({&row, 1}, /*distinct=*/true);
  if (partner < 1) throw ArgumentError("Invalid trade partner");
  return BeginRequest(CommerceRequest::AddTradeItem).D(partner).D(row.id).Q(row.count).Bytes();
}

}  // namespace orvessa
