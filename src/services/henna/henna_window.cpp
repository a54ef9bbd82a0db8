#include "services/henna/henna_window.h"

#include <algorithm>

#include "services/henna/henna_senders.h"
#include "windows/shared/amounts.h"
#include "windows/shared/prices.h"

namespace orvessa {

bool HennaWindow::Apply(const WorldPacket& packet) {
  const bool awaited = store.Operation() == HennaOperation::Details;
  const bool chosen = slot.Window() == GameWindowKind::Henna && !store.Offers().empty();
  if (!store.Apply(packet.bytes)) return false;
  const int key = PacketKey(packet.bytes);
  if (key == HennaOpcode::DrawList || (key == HennaOpcode::Installed && packet.bytes.size() == 1)) {
    tab = key == HennaOpcode::DrawList ? Tab::Dyes : Tab::Installed;
    slot.Show(GameWindowKind::Henna);
  }
  if (key == HennaOpcode::DrawList && !chosen) SelectFirst();
  if (key == HennaOpcode::DrawInfo && !store.Pending()) {
    const HennaOffer& told = store.Details()->offer;
    if (awaited && told.symbolId != selected) {  // the player has selected another one meanwhile
      SelectHenna(selected).Detach();
      return true;
    }
    selected = told.symbolId;
    if (std::exchange(drawOnDetails, {}) == told && awaited) DrawHenna().Detach();
  }
  return true;
}

void HennaWindow::Reset() {
  store.Reset();
  tab = Tab::Dyes;
  selected = 0;
}

void HennaWindow::SelectFirst() {
  if (SelectedOffer() || store.Offers().empty()) return;
  const auto eligible = std::ranges::find_if(store.Offers(), &HennaOffer::eligible);
  selected = (eligible == store.Offers().end() ? store.Offers().front() : *eligible).symbolId;
}

std::string HennaWindow::Prices() const {
  return PricesOf(store.Offers(),
                  [](const HennaOffer& offer) { return Concat(offer.symbolId, '=', offer.count, '/', offer.price); });
}

std::string HennaWindow::Obstacle(const HennaOffer& offer) const {
  if (!offer.eligible) return L::T("Недоступно текущему классу");
  if (const std::int64_t held = ServiceItemCount(Bag(), offer.itemId); held < offer.count)
    return L::F("Нужно {0} красок, в сумке {1}", ServiceAmount(offer.count), ServiceAmount(held));
  if (Money() < offer.price) return L::T("Недостаточно остры");
  return store.Installed().size() >= HennaStore::SlotCount ? L::T("Все слоты заняты") : "";
}

// Selects a symbol. Its details are requested even while those of the previous one are outstanding.
Task<> HennaWindow::SelectHenna(std::int32_t symbolId) {
  selected = symbolId;
  drawOnDetails.reset();
  if (store.ShowsDrawDetailsOf(symbolId) || !Online() || !store.BeginDetails(symbolId, /*removal=*/false, Now()))
    co_return;
  if (const auto failure = co_await FailureOf(senders::RequestHennaDrawInfo, symbolId)) store.Fail(*failure);
}

Task<> HennaWindow::ApplyHenna(std::int32_t symbolId) {
  if (!store.CanBegin()) return Task<>::Done();
  if (store.ShowsDrawDetailsOf(symbolId)) return DrawHenna();
  const HennaOffer* offer = store.FindOffer(symbolId);
  Task<> asking = SelectHenna(symbolId);
  if (offer && store.Pending()) drawOnDetails = *offer;
  return asking;
}

Task<> HennaWindow::DrawHenna() {
  const HennaOffer offer = store.Details()->offer;
  if (!Online() || ServiceItemCount(Bag(), offer.itemId) < offer.count || !store.BeginDraw(Now())) co_return;
  if (const auto failure = co_await FailureOf(senders::DrawHenna, offer.symbolId)) store.Fail(*failure);
}

}  // namespace orvessa
