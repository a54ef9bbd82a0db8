/*
 * Keeps a merchant's try-on list and follows one preview request at a time. A list packet opens
 * the window, Quote and Affordable judge a selection against its prices, and BeginPreview stores
 * the requested items in expected, which is what Pending tests. A matching result, a timeout seen
 * by Observe, a refusal message or a new list ends the wait. After a failure or Close,
 * requiresRefresh blocks further quotes until another list arrives.
 */
#include "state/try_on/try_on_store.h"

#include <algorithm>
#include <limits>

#include "state/messages/message_ids.h"
#include "state/packet_checks.h"

namespace orvessa {
namespace {

// An offer takes 22 bytes: 4 for the item, 2 for type2, and 8 each for body part and price.
constexpr int ListKind = 5056, OfferSize = 22, HighestListId = 3'999'999;
constexpr std::int64_t HighestPrice = std::numeric_limits<std::int32_t>::max();

constexpr CodedText Refusals[] = {
    {MessageId::CannotWearTogether,
     L::N("Эти предметы нельзя примерять одновременно. Откройте список торговца повторно.")},
    {MessageId::NotEnoughMoney, L::N("Недостаточно остры. Откройте список торговца повторно.")}};

}  // namespace

bool MerchantPreviewStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid merchant preview frame");
  WireReader reader(packet);
  switch (reader.C()) {
    case TryOnOpcode::List:
      // A list of another kind is left alone, before anything in the store changes.
      if (reader.D() != ListKind) return false;
      ApplyList(reader);
      return true;
    case TryOnOpcode::Result: ApplyResult(reader); return true;
    default: return false;
  }
}

void MerchantPreviewStore::ApplyList(WireReader& reader) {
  const std::int64_t money = reader.Q();
  const std::int32_t list = reader.D();
  const int count = reader.H();
  Demand(money >= 0 && Between(list, 0, HighestListId) && count <= MaximumOffers &&
             reader.Remaining() == count * OfferSize,
         "Invalid merchant preview list");
  std::vector<MerchantPreviewOffer> next;
  std::set<std::int32_t> seen;
  for (int i = 0; i < count; ++i) {
    // Braces evaluate their values from left to right, which keeps the reads in wire order.
    // Function arguments would not promise that.
    const MerchantPreviewOffer offer{reader.D(), reader.H(), reader.Q(), reader.Q()};
    // Item ids must be unique, because Quote finds the price by id alone.
    Demand(offer.itemId >= 1 && offer.bodyPart >= 0 && offer.price >= 0 && seen.insert(offer.itemId).second,
           "Invalid merchant preview offer");
    next.push_back(offer);
  }
  reader.End();
  listId = list;
  ostra = money;
  offers = std::move(next);
  isOpen = true;
  requiresRefresh = false;
  // A new list drops a pending request, so a late result for it is ignored.
  expected.clear();
  lastResult = nullptr;
  notice.clear();
  ++revision;
}

void MerchantPreviewStore::ApplyResult(WireReader& reader) {
  using enum MerchantPreviewSlot;
  constexpr int ResultKind = 59;
  MerchantPreviewResult next;
  // The 19 slots of 4 bytes make exactly 76.
  Demand(reader.D() == ResultKind && reader.Remaining() == int(sizeof next.slots),
         "Unsupported merchant preview result shape");
  for (std::int32_t& item : next.slots) {
    item = reader.D();
    Demand(item >= 0, "Invalid preview item identity");
  }
  Demand(next.ItemAt(RightHand) == next.ItemAt(RightHandAlternate) && next.ItemAt(RightBracelet) == 0 &&
             next.ItemAt(LeftBracelet) == 0,
         "Merchant preview slot mapping differs from server writer");
  // Empty slots match anything. After sending items 10 and 20, a result with only 10 is accepted,
  // and one that contains 30 is not.
  const bool ours = std::ranges::all_of(next.slots, [this](int item) { return item == 0 || expected.contains(item); });
  // Apply still returns true for a result that is ignored here. The window need not be open, so an
  // answer after Close is kept.
  if (!Pending() || !ours) return;
  lastResult = std::make_shared<const MerchantPreviewResult>(next);
  expected.clear();
  notice = L::T("Сервер прислал результат примерки.");
  ++revision;
}

std::optional<std::int64_t> MerchantPreviewStore::Quote(Selection selected) const {
  if (!isOpen || requiresRefresh || !Between(std::ssize(selected), 1, MaximumSelection)) return std::nullopt;
  std::int64_t total = 0;
  std::set<std::int32_t> seen;
  for (const std::int32_t id : selected) {
    const auto offer = std::ranges::find(offers, id, &MerchantPreviewOffer::itemId);
    // An unknown or repeated id voids the whole quote. The limit is tested by subtraction, since
    // adding first could overflow.
    if (offer == offers.end() || !seen.insert(id).second ||
        offer->price > std::numeric_limits<std::int64_t>::max() - total)
      return std::nullopt;
    total += offer->price;
  }
  return total;
}

bool MerchantPreviewStore::Affordable(Selection selected) const {
  const std::optional<std::int64_t> price = Quote(selected);
  // The price may not exceed the 32-bit maximum, 2147483647, even when there is more money.
  return price && *price <= std::min(ostra, HighestPrice);
}

void MerchantPreviewStore::RequireSelection(Selection selected) const {
  if (!Affordable(selected))
    throw ArgumentError("Select affordable items from the current server preview list", "selected");
  // Compared as sets, so the same items in another order still match.
  if (Pending() && expected != std::set(selected.begin(), selected.end()))
    throw ArgumentError("Another preview request is pending", "selected");
}

bool MerchantPreviewStore::BeginPreview(Selection selected, double now) {
  if (Pending() || !Affordable(selected)) return false;
  // Affordable has refused an empty selection, so Pending is true from here on.
  expected = {selected.begin(), selected.end()};
  sentAt = now;
  lastResult = nullptr;
  notice = L::T("Ожидаем результат примерки от сервера…");
  ++revision;
  return true;
}

void MerchantPreviewStore::Observe(double now) {
  // The wait lasts until more than 8 seconds have passed: sent at 100, it still holds at 108.
  if (!Pending() || now - sentAt <= AnswerSeconds) return;
  Fail(L::T("Сервер не подтвердил примерку. Откройте услугу у торговца повторно."));
}

void MerchantPreviewStore::Fail(std::string reason) {
  if (!Pending()) return;
  expected.clear();
  lastResult = nullptr;
  requiresRefresh = true;
  notice = std::move(reason);
  ++revision;
}

void MerchantPreviewStore::ServerMessage(const SystemMessage& message) {
  // Such a message may concern something else; Fail ignores it when no preview is pending.
  if (auto text = AnswerText(Refusals, message.id)) Fail(std::move(*text));
}

void MerchantPreviewStore::Close() {
  lastResult = nullptr;
  isOpen = false;
  requiresRefresh = true;
  // Expected is not cleared, so the answer can still be matched.
  notice = Pending() ? L::T("Окно закрыто. Ожидаем ответ сервера на отправленную примерку…") : "";
  ++revision;
}

void MerchantPreviewStore::Reset() {
  // Saved first, because the assignment sets revision back to 0.
  const std::int64_t next = revision + 1;
  *this = {};
  revision = next;
}

}  // namespace orvessa
