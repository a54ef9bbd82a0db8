/*
 * Holds the state of the exchange window and weighs offers against the bag. Apply feeds packets to
 * the store; the first page of a list resets the panel, and the complete list may bring the
 * earlier selection back. Submit begins the outstanding exchange, which ServerMessage, Rejected or
 * a failed send ends and a new list forgets. The element view and the immediate-mode view share
 * the selection, the quantity and the calculations made here.
 */
#include "trade/multisell/multisell_panel.h"

#include <algorithm>
#include <map>

#include "data/labels/item_title_text.h"
#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "state/messages/message_ids.h"
#include "trade/multisell/multisell_senders.h"
#include "windows/shared/item_views.h"
#include "windows/shared/message_texts.h"

namespace orvessa {
namespace {

using Amounts = MultiSellAmounts;

// Besides ExchangeDone, only these ids end a pending exchange; their own text becomes the notice.
constexpr int RefusingMessages[] = {
    MessageId::NoRoom, MessageId::NotEnoughItems, MessageId::TooHeavy, 212, 236, 1036, 1710, 1860};

// Returns whether an exchange can take the item.
bool Pays(const InventoryItem& item, const ExchangeIngredient& line) {
  // A line with enchant 0 accepts any enchantment, while one with enchant 3 accepts only +3.
  // Equipped pieces do not count.
  return item.itemId == line.itemId && (line.enchant == 0 || item.enchant == line.enchant) && !item.equipped;
}

}  // namespace

// Fills pages in order, up to 16 offers or 32 lines. Of offers with 10, 12 and 15 lines, the first
// two share a page at 22; the third would make 37 and opens the next. An offer of 40 lines stands
// alone, since nothing fits beside it.
std::vector<MultiSellPanel::OfferPage> MultiSellPanel::OfferPages(const MultiSellStore::List& entries) {
  std::vector<OfferPage> pages;
  int lines = 0;
  for (int i = 0; i < std::ssize(entries); ++i) {
    const int own = int(entries[i]->products.size() + entries[i]->ingredients.size());
    const bool fits = !pages.empty() && pages.back().count < OffersPerPage && lines + own <= ToolkitComponentBudget;
    if (!fits) {
      pages.push_back({.start = i});
      lines = 0;
    }
    ++pages.back().count;
    lines += own;
  }
  return pages;
}

// If one side overflows, both stay unmerged; MaximumAmount then returns 0 and Complaint refuses
// the offer.
MultiSellPanel::Merged MultiSellPanel::Combined(const ExchangeEntry& entry) {
  try {
    return {true, Amounts::Combine(entry.products), Amounts::Combine(entry.ingredients)};
  } catch (const OverflowError&) {
    return {false, entry.products, entry.ingredients};
  }
}

bool MultiSellPanel::Ordinary(const ExchangeIngredient& line) {
  return line.itemId >= 1 && !Amounts::SpecialCurrency(line.itemId);
}

std::int64_t MultiSellPanel::Owned(const ExchangeIngredient& line) const {
  std::int64_t owned = 0;
  for (const auto& [id, item] : *Bag().Items()) {
    if (Pays(*item, line)) owned = AddSaturating(owned, item->count);
  }
  return owned;
}

std::string MultiSellPanel::AtStake(const ExchangeIngredient& line, std::int64_t count) const {
  std::map<std::pair<bool, int>, std::int64_t> owned;  // by augmentation and enchantment
  for (const auto& [id, item] : *Bag().Items()) {
    if (Pays(*item, line)) owned[{item->augmentation1 != 0, item->enchant}] += item->count;
  }
  // The map puts plain pieces before augmented ones and low enchantments before high ones, and the
  // loop uses them up in that order. With two pieces at +0 and one at +7, a count of 2 gives no
  // text, but a count of 3 reaches the last piece and gives " (+7)".
  std::pair dearest(false, 0);
  for (auto kind = owned.begin(); kind != owned.end() && count > 0; ++kind) {
    dearest = kind->first;
    count -= std::min(count, kind->second);
  }
  const auto [augmented, enchant] = dearest;
  if (augmented) return L::F(" (+{0}, с аугментацией)", enchant);
  return enchant > 0 ? Concat(" (+", enchant, ')') : "";
}

std::string MultiSellPanel::Name(std::int32_t itemId) const {
  if (itemId == Amounts::ClanReputation) return L::T("Репутация клана");
  if (itemId == Amounts::PcBangPoints) return L::T("Очки PC Bang");
  return itemId < 0 ? Concat(L::T("Ресурс #"), itemId) : slot.items.labels.Item(itemId);
}

std::string MultiSellPanel::Caption(const ExchangeIngredient& line) const {
  return line.enchant > 0 ? Concat(Name(line.itemId), " +", line.enchant) : Name(line.itemId);
}

std::string MultiSellPanel::CaptionTitle(const ExchangeIngredient& line) const {
  return Ordinary(line) ? slot.items.labels.ItemTitle(line.itemId, line.enchant)
                        : ItemTitleText::Compose(Caption(line));
}

std::optional<std::int64_t> MultiSellPanel::MaximumAmount() const {
  if (!selected) return std::nullopt;
  const Merged merged = Combined(*selected);
  if (!merged.fits) return 0;
  // Each cost lowers the offer's own limit: 25 owned at 10 per exchange allow 2. A cost that the
  // bag cannot show makes the result unknown, as does an offer with nothing to count.
  std::int64_t most = Amounts::Limit(*selected);
  bool counted = false;
  for (const ExchangeIngredient& cost : merged.costs) {
    if (cost.count == 0) continue;
    if (!Ordinary(cost)) return std::nullopt;
    most = std::min(most, Owned(cost) / cost.count);
    counted = true;
  }
  return counted ? std::optional(most) : std::nullopt;
}

std::int64_t MultiSellPanel::Amount() const { return ParseDigits<std::int64_t>(quantity).value_or(0); }

std::string MultiSellPanel::Complaint() const {
  if (!ParseDigits<std::int64_t>(quantity)) return L::T("Введи целое положительное количество обменов");
  if (selected && !Combined(*selected).fits) return L::T("Количество превышает предел обмена");
  try {
    Amounts::Validate(selected.get(), Amount());
    return "";
  } catch (const ArgumentError& refusal) {
    return refusal.Message();
  }
}

void MultiSellPanel::Select(Snapshot<ExchangeEntry> entry) {
  selected = std::move(entry);
  quantity = "1";
}

// ---- What the server says

bool MultiSellPanel::Apply(const WorldPacket& packet) {
  // These are read before the store takes the packet, because a first page can change the list id
  // and ResetPanel replaces the selection.
  const bool open = slot.IsOpen(GameWindowKind::MultiSell);
  const std::int32_t listBefore = store.ListId();
  const Snapshot<ExchangeEntry> selectedBefore = selected;
  if (!store.Apply(packet.bytes)) return false;
  if (store.Page() == 1) {
    ResetPanel();
    // Must follow ResetPanel, which selects the first entry. The old offer waits here until the
    // last page is in.
    wanted = open && store.ListId() == listBefore ? selectedBefore : nullptr;
  }
  if (store.Complete() && wanted) SelectAgain(*std::exchange(wanted, nullptr));
  if (!open) slot.Show(GameWindowKind::MultiSell);
  return true;
}

// Servers send the list again after an exchange, and the next press is meant for the same offer.
void MultiSellPanel::SelectAgain(const ExchangeEntry& offer) {
  const MultiSellStore::List& entries = *store.Entries();
  const auto found = std::ranges::find_if(entries, [&offer](const Snapshot<ExchangeEntry>& entry) {
    return entry->products == offer.products && entry->ingredients == offer.ingredients;
  });
  if (found == entries.end()) return;
  Select(*found);
  // Counts the pages that end before the offer: with pages of 16 and 10 offers, place 20 gives
  // page 1. Without the right page, BuildView would replace the selection by an offer of the page
  // shown.
  const auto isBefore = [place = found - entries.begin()](const OfferPage& page) {
    return page.start + page.count <= place;
  };
  paging.page = int(std::ranges::count_if(OfferPages(entries), isBefore));
}

void MultiSellPanel::ServerMessage(const SystemMessage& message) {
  if (!Pending()) return;
  const bool done = message.id == MessageId::ExchangeDone;
  if (!done && std::ranges::count(RefusingMessages, message.id) == 0) return;
  exchange.End();
  notice = done ? L::T("Обмен выполнен") : slot.messages.PlainMessageText(message);
}

void MultiSellPanel::Rejected() {
  if (!Pending()) return;
  exchange.End();
  notice = L::T("Обмен не выполнен");
}

void MultiSellPanel::Observe() {
  // Only the notice changes. The exchange is not ended here, so a late answer still reaches
  // ServerMessage.
  if (exchange.Overdue(Now()))
    notice = L::T("Ответ пока не получен. Открой список у NPC снова перед повторным обменом.");
}

void MultiSellPanel::ResetPanel() {
  Select(store.Entries()->empty() ? nullptr : store.Entries()->front());
  notice.clear();
  exchange.Forget();
  paging.page = 0;
  ToolkitUI::ForgetScrollPositions();
}

void MultiSellPanel::Reset() {
  store.Reset();
  ResetPanel();
}

Task<> MultiSellPanel::Submit(std::int32_t entryId, std::int64_t amount) {
  if (Pending()) co_return;
  if (!Online()) {
    notice = L::T("Для обмена нужно подключение к игровому серверу");
    co_return;
  }
  exchange.Begin(true, Now());
  const int number = exchange.serial;
  notice.clear();
  const auto failure = co_await FailureOf(
      [this, entryId, amount] { return senders::ChooseMultiSell(Session(), store, entryId, amount); });
  // After a successful send the exchange stays pending until the server answers. A failure is
  // ignored once the serial has changed, so that it cannot end a later exchange.
  if (!failure || number != exchange.serial) co_return;
  exchange.End();
  notice = *failure;
}

// ---- The window

WindowFrame MultiSellPanel::Frame() const {
  return {.title = L::T("Обмен у NPC"), .sheet = "MobileInterface/MultiSell", .name = "multisell", .maxWidth = 1000};
}

void MultiSellPanel::Key(ViewKey& key) const {
  key.Add(store.Revision(), Pending(), notice, selected ? selected->id : 0, paging.page);
}

}  // namespace orvessa
