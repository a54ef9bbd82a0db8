/*
 * Takes a paid fitting from the merchant's list to the server's result. Apply feeds packets to the
 * store, Toggle and Try prepare the request, and Observe puts the result on the portrait.
 * `generation` grows with every list and reset, which ties a request to the list it was made for.
 */
#include "services/try_on/try_on_window.h"

#include <algorithm>

#include "protocol/localization.h"
#include "services/try_on/try_on_senders.h"

namespace orvessa {

bool MerchantPreviewWindow::Apply(const WorldPacket& packet) {
  if (!store.Apply(packet.bytes)) return false;
  trying = {};
  if (PacketKey(packet.bytes) != TryOnOpcode::List) return true;
  ++generation;
  selection.clear();
  paging.page = 0;
  SuspendMerchantPreviewRenderer();
  slot.Show(GameWindowKind::MerchantPreview);
  return true;
}

void MerchantPreviewWindow::Rejected() {
  store.Fail(L::T("Сервер не подтвердил примерку. Откройте список у торговца заново."));
}

void MerchantPreviewWindow::Observe() {
  store.Observe(Now());
  // The portrait needs a result, a player and a factory. A missing `merchantPreviewMayRender`
  // counts as permission.
  const bool shown = slot.Window() == GameWindowKind::MerchantPreview && store.IsOpen() && store.LastResult() &&
                     Stores().world.Player() && merchantPreviewFactory &&
                     (!merchantPreviewMayRender || merchantPreviewMayRender());
  if (!shown) return SuspendMerchantPreviewRenderer();
  if (!portrait) portrait = merchantPreviewFactory();
  if (!portrait) return;
  EquipmentAppearance::Ids worn{};
  // The copy does not check the size, so Ids must have room for every slot of the result.
  std::ranges::copy(store.LastResult()->slots, worn.begin());
  portrait->Show({worn, EquipmentAppearance::Ids{}});
}

void MerchantPreviewWindow::Close() {
  store.Close();
  trying = {};
  SuspendMerchantPreviewRenderer();
}

void MerchantPreviewWindow::Reset() {
  ++generation;
  store.Reset();
  selection.clear();
  trying = {};
  paging.page = 0;
  SuspendMerchantPreviewRenderer();
}

void MerchantPreviewWindow::Key(ViewKey& key) const {
  key.Add(store.Revision(), generation, selection.size(), paging.page, trying.armed, portrait && portrait->Loading());
}

void MerchantPreviewWindow::Toggle(std::int32_t itemId) {
  if (!store.Editable()) return;
  // A chosen item is removed; another is added only while there is room, so a tap beyond the
  // maximum changes nothing but still withdraws the question.
  if (selection.erase(itemId) == 0 && selection.size() < MerchantPreviewStore::MaximumSelection)
    selection.insert(itemId);
  trying = {};
}

Task<> MerchantPreviewWindow::Try() {
  if (!store.Editable() || !store.Affordable(Selection())) return Task<>::Done();
  return trying.Press("try", Now()) ? SendMerchantPreview() : Task<>::Done();
}

Task<> MerchantPreviewWindow::SendMerchantPreview() {
  const std::vector<std::int32_t> chosen = Selection();
  if (!Online() || !store.BeginPreview(chosen, Now())) co_return;
  // If a new list or a reset comes while the request is being sent, the numbers differ and the old
  // failure is dropped.
  const int list = generation;
  auto failure = co_await FailureOf([this, chosen] { return senders::PreviewMerchantItems(Session(), store, chosen); });
  if (failure && list == generation) store.Fail(std::move(*failure));
}

}  // namespace orvessa
