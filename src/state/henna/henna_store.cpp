/*
 * Tracks the tattoo service from the list of offers through the details of one symbol to its
 * drawing. BeginDetails needs a listed symbol, and BeginDraw needs the details that have arrived
 * for it; both start an operation and note in `expected` what the answer must match. The Apply
 * handlers read a packet into locals before they change the store, then use the operation to
 * decide whether to switch the view. Refusals and timeouts end the operation through Fail.
 */
#include "state/henna/henna_store.h"

#include <algorithm>
#include <set>

#include "state/messages/message_ids.h"
#include "state/packet_checks.h"

namespace orvessa {
namespace {

constexpr int HighestStat = 65535, PremiumFields = 3;

constexpr CodedText Refusals[] = {{MessageId::NotEnoughMoney, L::N("Недостаточно остры.")},
                                  {MessageId::TattooRefused, L::N("Сервер отклонил действие с татуировкой.")},
                                  {MessageId::NoRoomForTattoo, L::N("Нет свободного места для татуировки.")},
                                  {901, L::N("Сервер отклонил действие с татуировкой.")}};

bool ReadFlag(WireReader& reader) { return CheckedFlag(reader.D(), "Invalid henna availability"); }

HennaOffer ReadOffer(WireReader& reader, const char* rule) {
  // Braces fix the order of the reads; as arguments of an ordinary function call they could run in
  // any order.
  const HennaOffer offer{reader.D(), reader.D(), reader.Q(), reader.Q(), ReadFlag(reader)};
  Demand(offer.symbolId >= 1 && offer.itemId >= 1 && offer.count >= 1 && offer.price >= 0, rule);
  return offer;
}

}  // namespace

bool HennaStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid henna frame");
  WireReader reader(packet);
  switch (reader.C()) {
    case HennaOpcode::DrawList: ApplyDrawList(reader); return true;
    case HennaOpcode::DrawInfo: ApplyDetails(reader, /*removal=*/false); return true;
    case HennaOpcode::RemoveInfo: ApplyDetails(reader, /*removal=*/true); return true;
    case HennaOpcode::Installed: ApplyInstalled(reader); return true;
    default: return false;
  }
}

void HennaStore::ApplyDrawList(WireReader& reader) {
  const std::int64_t money = reader.Q();
  const int slots = reader.D(), count = reader.Count(MaximumOffers);
  Demand(money >= 0 && Between(slots, 0, SlotCount), "Invalid henna list");
  std::vector<HennaOffer> next;
  std::set<std::int32_t> seen;
  for (int i = 0; i < count; ++i) {
    next.push_back(ReadOffer(reader, "Invalid permanent henna offer"));
    // In the list a 0 follows each offer; in the details it comes once, after the stats.
    Demand(reader.D() == 0, "Invalid permanent henna offer");
    Demand(seen.insert(next.back().symbolId).second, "Duplicate henna offer");
  }
  reader.End();
  offers = std::move(next);
  maximumSlots = slots;
  ostra = money;
  // During a draw only the data is refreshed, because Show would end the operation before the
  // installed symbols can confirm it.
  if (Operation() != HennaOperation::Draw) return Show(HennaView::DrawList);
  ++revision;
}

void HennaStore::ApplyDetails(WireReader& reader, bool removal) {
  HennaDetails next{ReadOffer(reader, "Invalid henna details"), reader.Q(), removal};
  Demand(next.ostra >= 0, "Invalid henna details");
  for (const std::string_view name : StatNames) {
    next.stats.push_back({name, reader.D(), reader.H()});
    Demand(Between(next.stats.back().current, 0, HighestStat), "Invalid henna stat");
  }
  Demand(reader.D() == 0, "Unsupported timed henna");
  reader.End();

  const bool awaited = Operation() == HennaOperation::Details && expected == Expected{next.offer.symbolId, removal};
  // With nothing pending, details are shown even if unasked. Otherwise they must match the
  // request: after asking to draw symbol 5, details on removing 5 are dropped, and so is their
  // money.
  if (Pending() && !awaited) return;
  // Show clears the details, so the new ones have to be stored after it.
  Show(removal ? HennaView::RemoveInfo : HennaView::DrawInfo);
  ostra = next.ostra;
  details = std::move(next);
}

void HennaStore::ApplyInstalled(WireReader& reader) {
  const bool drawing = Operation() == HennaOperation::Draw;
  // An empty body opens the removal list, but during a draw it confirms nothing and the wait goes
  // on.
  if (reader.Remaining() == 0) {
    if (!drawing) return Show(HennaView::RemoveList);
    ++revision;
    return;
  }
  std::vector<HennaStat> totals;
  // The cast makes the bonus signed: 0xFFFF becomes -1.
  for (const std::string_view name : StatNames) totals.push_back({name, 0, std::int16_t(reader.H())});
  std::vector<InstalledHenna> symbols(reader.Count(SlotCount));
  // The count is sent twice, and the two must be equal.
  Demand(reader.Count(SlotCount) == std::ssize(symbols), "Invalid installed henna count");
  for (InstalledHenna& symbol : symbols) {
    symbol = {reader.D(), ReadFlag(reader)};
    Demand(symbol.symbolId >= 1, "Invalid installed henna");
  }
  for (int i = 0; i < PremiumFields; ++i) Demand(reader.D() == 0, "Unsupported premium henna");
  reader.End();

  installed = std::move(symbols);
  bonuses = std::move(totals);
  installedKnown = true;
  if (!drawing) {
    ++revision;
    return;
  }
  // The number of copies is compared, as the symbol may have been there before: from 1 to 2 is a
  // confirmation, from 1 to 1 is not. Without a count from before the draw, nothing can be
  // confirmed.
  const bool confirmed = expected.installedBefore && CountInstalled(expected.symbolId) > *expected.installedBefore;
  Show(HennaView::DrawList, confirmed ? L::T("Сервер подтвердил нанесение татуировки.")
                                      : L::T("Сервер обновил татуировки, но нанесение не подтверждено."));
}

// Switching the view ends whatever operation is pending and drops the details, so code that still
// awaits an answer must not call this.
void HennaStore::Show(HennaView next, std::string text) {
  operation.End();
  details.reset();
  view = next;
  notice = std::move(text);
  ++revision;
}

int HennaStore::CountInstalled(std::int32_t symbolId) const {
  return int(std::ranges::count(installed, symbolId, &InstalledHenna::symbolId));
}

const HennaOffer* HennaStore::FindOffer(std::int32_t symbolId) const {
  const auto found = std::ranges::find(offers, symbolId, &HennaOffer::symbolId);
  // The pointer leads into `offers` and is valid only until the next list or Reset replaces them.
  return found == offers.end() ? nullptr : &*found;
}

bool HennaStore::BeginDetails(std::int32_t symbolId, bool removal, double now) {
  const bool listed = removal ? CountInstalled(symbolId) > 0 : FindOffer(symbolId) != nullptr;
  // The operation is begun only for a listed symbol, so a refused call leaves nothing pending.
  if (!listed || !operation.Begin(HennaOperation::Details, now)) return false;
  expected = {symbolId, removal};
  notice = L::T("Получаем сведения о татуировке…");
  ++revision;
  return true;
}

bool HennaStore::BeginDraw(double now) {
  // The money that came with the details decides, and an exact amount is enough: 100 pays a price
  // of 100.
  if (!details || details->removal || !details->offer.eligible || details->ostra < details->offer.price) return false;
  if (!operation.Begin(HennaOperation::Draw, now)) return false;
  // This also clears an `installedBefore` left from an earlier draw.
  expected = {details->offer.symbolId};
  if (installedKnown) expected.installedBefore = CountInstalled(expected.symbolId);
  notice = L::T("Ожидаем подтверждения нанесения от сервера…");
  ++revision;
  return true;
}

void HennaStore::Observe(double now) {
  if (operation.Overdue(now)) Fail(L::T("Сервер пока не подтвердил действие. Откройте услугу у NPC повторно."));
}

void HennaStore::Fail(std::optional<std::string> reason) {
  // A reason that comes when nothing is pending is dropped and does not overwrite the notice.
  if (!Pending()) return;
  std::string text = reason ? std::move(*reason) : L::T("Не удалось выполнить действие.");
  // A failed draw returns to the list without details, while a failed request for details keeps
  // the view and changes only the notice.
  if (operation.End() == HennaOperation::Draw) return Show(HennaView::DrawList, std::move(text));
  notice = std::move(text);
  ++revision;
}

void HennaStore::ServerMessage(const SystemMessage& message) {
  if (auto text = AnswerText(Refusals, message.id)) Fail(std::move(text));
}

void HennaStore::ShowList() {
  // Only the removal details lead back to the removal list; every other view leads to the offers.
  // While an answer is awaited the call does nothing.
  if (!Pending()) Show(view == HennaView::RemoveInfo ? HennaView::RemoveList : HennaView::DrawList);
}

void HennaStore::Reset() {
  // Carried over the assignment so that the revision goes on rising.
  const std::int64_t next = revision + 1;
  *this = {};
  revision = next;
}

}  // namespace orvessa
