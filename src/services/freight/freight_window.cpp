#include "services/freight/freight_window.h"

#include <algorithm>

#include "protocol/localization.h"
#include "services/freight/freight_senders.h"
#include "state/messages/message_ids.h"
#include "windows/shared/amounts.h"

namespace orvessa {

void FreightWindow::ClearList() {
  amounts.clear();
  confirming = false;
  paging.page = 0;
}

bool FreightWindow::Apply(const WorldPacket& packet) {
  const std::int64_t before = store.Revision();
  if (!store.Apply(packet.bytes)) return false;
  if (store.Revision() == before) return true;
  ClearList();
  if (PacketKey(packet.bytes) == FreightOpcode::Recipients) slot.Show(GameWindowKind::Freight);
  return true;
}

void FreightWindow::Observe() {
  const std::int64_t before = store.Revision();
  store.Observe(Now());
  if (store.Revision() != before) ClearList();
}

void FreightWindow::ServerMessage(const SystemMessage& message) {
  if (message.id == MessageId::NotEnoughMoney && store.Operation() == FreightOperation::Send)
    Refuse(L::T("Недостаточно остры."));
}

void FreightWindow::Rejected() {
  if (store.Operation() == FreightOperation::LoadItems)
    Refuse(L::T("Сервер отклонил действие с грузом. Обновите список предметов."));
}

void FreightWindow::Refuse(std::string reason) {
  store.Fail(std::move(reason));
  ClearList();
}

void FreightWindow::Close() {
  store.Close();
  ClearList();
}

void FreightWindow::Reset() {
  store.Reset();
  ClearList();
}

// The amounts are not part of the key: they are written into the existing fields.
void FreightWindow::Key(ViewKey& key) const {
  key.Add(store.View(), store.Operation(), store.ListReady(), store.RecipientId(), store.Available().size(),
          store.Recipients().size(), store.Notice(), confirming, paging.page);
  for (const auto& [objectId, typed] : amounts) key.Add(objectId);
}

void FreightWindow::Toggle(const InventoryItem& item) {
  const bool chosen = store.Selected(item.objectId) > 0;
  if (!store.Select(item.objectId, chosen ? 0 : 1)) return;
  if (chosen) {
    amounts.erase(item.objectId);
  } else {
    amounts[item.objectId] = "1";
  }
}

void FreightWindow::SetAmount(const InventoryItem& item, std::string typed) {
  if (const auto count = AmountRange{1, item.count}.Parse(typed)) store.Select(item.objectId, *count);
  amounts[item.objectId] = std::move(typed);
  if (send) send->SetEnabled(Sendable());
}

bool FreightWindow::Sendable() const {
  return !amounts.empty() && std::ranges::all_of(store.Available(), [this](const InventoryItem& item) {
    const auto typed = amounts.find(item.objectId);
    return typed == amounts.end() || AmountRange{1, item.count}.Parse(typed->second);
  });
}

Task<> FreightWindow::RequestFreightItems(std::int32_t recipientId) {
  if (!Online() || !store.BeginItems(recipientId, Now())) co_return;
  ClearList();
  if (auto failure = co_await FailureOf(senders::RequestFreightItems, recipientId)) store.Fail(std::move(*failure));
}

Task<> FreightWindow::ConfirmFreight() {
  const std::vector<FreightSelection> freight = store.Selection();
  if (!confirming || !Online() || !Sendable() || !store.BeginSend(Now())) co_return;
  confirming = false;
  if (auto failure = co_await FailureOf(senders::SendFreight, store.RecipientId(), freight))
    Refuse(std::move(*failure));
}

}  // namespace orvessa
