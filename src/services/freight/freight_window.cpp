/*
 * Runs the freight dialog on top of FreightStore: packets and timeouts change the store, and its
 * revision tells this code when its own typed amounts, page and confirmation no longer fit.
 * Requests first get leave from a Begin call of the store, then go out, and a failure is written
 * back with Fail.
 */
#include "services/freight/freight_window.h"

#include "protocol/localization.h"
#include "services/freight/freight_senders.h"

namespace orvessa {

void FreightWindow::ClearList() {
  amounts.clear();
  confirming = false;
  paging.page = 0;
}

bool FreightWindow::Apply(const WorldPacket& packet) {
  const std::int64_t before = store.Revision();
  if (!store.Apply(packet.bytes)) return false;
  // A packet that changed nothing is still taken, but must not wipe what the player has typed.
  if (store.Revision() == before) return true;
  ClearList();
  if (PacketKey(packet.bytes) == FreightOpcode::Recipients) slot.Show(GameWindowKind::Freight);
  return true;
}

void FreightWindow::Observe() {
  const std::int64_t before = store.Revision();
  store.Observe(Now());
  if (store.Revision() != before) confirming = false;
}

void FreightWindow::Rejected() {
  store.Fail(L::T("Сервер отклонил действие с грузом. Обновите список предметов."));
  confirming = false;
}

void FreightWindow::Close() {
  store.Close();
  confirming = false;
  amounts.clear();
}

void FreightWindow::Reset() {
  store.Reset();
  ClearList();
}

std::string FreightWindow::TypedAmount(const InventoryItem& item) const {
  const auto typed = amounts.find(item.objectId);
  return typed == amounts.end() ? "1" : typed->second;
}

Task<> FreightWindow::RequestFreightItems(std::int32_t recipientId) {
  if (!Online() || !store.BeginItems(recipientId, Now())) co_return;
  ClearList();
  if (auto failure = co_await FailureOf(senders::RequestFreightItems, recipientId)) store.Fail(std::move(*failure));
}

Task<> FreightWindow::ConfirmFreight() {
  // Copied before BeginSend, so the request carries the selection as it was before the store
  // changes state.
  const std::vector<FreightSelection> freight = store.Selection();
  if (!confirming || !Online() || !store.BeginSend(Now())) co_return;
  // Cleared before the await, so a second press meanwhile stops at the check above.
  confirming = false;
  if (auto failure = co_await FailureOf(senders::SendFreight, store.RecipientId(), freight))
    store.Fail(std::move(*failure));
}

}  // namespace orvessa
