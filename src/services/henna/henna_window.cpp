/*
 * Controls the henna window: server packets feed the store and may open a tab, a selection asks
 * for a symbol's details, and drawing follows once those details are known. The flag drawOnDetails
 * links the last two steps when the player presses draw too early.
 */
#include "services/henna/henna_window.h"

#include <algorithm>

#include "services/henna/henna_senders.h"
#include "windows/shared/amounts.h"

namespace orvessa {

bool HennaWindow::Apply(const WorldPacket& packet) {
  // Read before store.Apply, which may end the operation that the packet answers.
  const bool awaited = store.Operation() == HennaOperation::Details;
  if (!store.Apply(packet.bytes)) return false;
  const int key = PacketKey(packet.bytes);
  // An Installed packet opens the window only when it is a single byte long; a longer one just
  // updates the store.
  if (key == HennaOpcode::DrawList || (key == HennaOpcode::Installed && packet.bytes.size() == 1)) {
    tab = key == HennaOpcode::DrawList ? Tab::Dyes : Tab::Installed;
    slot.Show(GameWindowKind::Henna);
  }
  if (key == HennaOpcode::DrawInfo && !store.Pending()) {
    selected = store.Details()->offer.symbolId;
    // The flag is spent even if the details were not awaited, so it cannot trigger a draw on a
    // later packet.
    if (std::exchange(drawOnDetails, false) && awaited) DrawHenna().Detach();
  }
  return true;
}

void HennaWindow::Reset() {
  store.Reset();
  tab = Tab::Dyes;
  selected = 0;
}

const HennaOffer* HennaWindow::SelectedOffer() const {
  if (const HennaOffer* offer = store.FindOffer(selected)) return offer;
  if (store.Offers().empty()) return nullptr;
  const auto eligible = std::ranges::find_if(store.Offers(), &HennaOffer::eligible);
  return eligible == store.Offers().end() ? &store.Offers().front() : &*eligible;
}

std::string HennaWindow::Obstacle(const HennaOffer& offer) const {
  if (!offer.eligible) return L::T("Недоступно текущему классу");
  if (const std::int64_t held = ServiceItemCount(Bag(), offer.itemId); held < offer.count)
    return L::F("Нужно {0} красок, в сумке {1}", ServiceAmount(offer.count), ServiceAmount(held));
  if (Bag().Ostra() < offer.price) return L::T("Недостаточно остры");
  return store.Installed().size() >= HennaStore::SlotCount ? L::T("Все слоты заняты") : "";
}

Task<> HennaWindow::SelectHenna(std::int32_t symbolId) {
  if (store.Pending()) co_return;
  selected = symbolId;
  drawOnDetails = false;
  if (store.ShowsDrawDetailsOf(symbolId) || !Online() || !store.BeginDetails(symbolId, /*removal=*/false, Now()))
    co_return;
  if (const auto failure = co_await FailureOf(senders::RequestHennaDrawInfo, symbolId)) store.Fail(*failure);
}

Task<> HennaWindow::ApplyHenna(std::int32_t symbolId) {
  if (store.Pending()) return Task<>::Done();
  if (store.ShowsDrawDetailsOf(symbolId)) return DrawHenna();
  Task<> asking = SelectHenna(symbolId);
  // Set after the call, because SelectHenna clears the flag. It stays false when no request was
  // started, for example offline.
  drawOnDetails = store.Pending();
  return asking;
}

Task<> HennaWindow::DrawHenna() {
  // A copy, since the offer is still needed after BeginDraw and has to match the check.
  const HennaOffer offer = store.Details()->offer;
  if (!Online() || ServiceItemCount(Bag(), offer.itemId) < offer.count || !store.BeginDraw(Now())) co_return;
  if (const auto failure = co_await FailureOf(senders::DrawHenna, offer.symbolId)) store.Fail(*failure);
}

}  // namespace orvessa
