/*
 * Decodes the pages of an exchange list into shared immutable entries and builds the request for
 * one chosen exchange. Apply assembles the next list in a local variable and assigns the fields
 * only after its last check, so a page that throws changes nothing. Page 1 starts a list, later
 * pages must follow in order, and the page marked as last completes it. Choose needs that complete
 * list, and passes the entry through Validate, which merges equal lines with Combine and bounds
 * their sums with Total.
 */
#include "state/multisell/multisell_store.h"

#include <algorithm>

#include "protocol/localization.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

constexpr int MaximumPage = 1000, MaximumLines = 256, HeaderMark = 32;
constexpr int AttributeBytes = 30, ReservedShort = 2;
constexpr std::int32_t Certain = 1'000'000;

// Rejects attributes that this client cannot show: the player would pay for them blindly.
void Zero(bool isZero) { DemandSupported(isZero, "Unsupported multisell snapshot attributes"); }

void Zeros(WireReader& reader, int count) {
  Zero(std::ranges::all_of(reader.View(count), [](std::uint8_t byte) { return byte == 0; }));
}

// Reads lines in wire order, so the statements must not be swapped. Products carry two fields that
// ingredients lack: the body part and the number that must equal Certain.
ExchangeLines ReadLines(WireReader& reader, int count, bool products) {
  // Checked before the vector is sized, because the count comes straight from the packet.
  Demand(count <= MaximumLines, "Multisell component count exceeds frame budget");
  ExchangeLines lines(count);
  for (ExchangeIngredient& line : lines) {
    line.itemId = reader.D();
    if (products) line.bodyPart = reader.Q();
    line.type = std::uint16_t(reader.H());
    line.count = reader.Q();
    line.enchant = std::uint16_t(reader.H());
    if (products) DemandSupported(reader.D() == Certain, "Chance multisell is unsupported by current source");
    Zeros(reader, AttributeBytes);
    Zeros(reader, 1);
    Demand(line.itemId != 0 && line.count >= 0, "Invalid multisell component");
  }
  return lines;
}

ExchangeEntry ReadEntry(WireReader& reader, std::int64_t expectedId) {
  ExchangeEntry entry{.id = reader.D()};
  const int stackable = reader.C();
  Zeros(reader, ReservedShort + AttributeBytes + 1);
  const int products = reader.H(), ingredients = reader.H();
  // The id must match the entry's place in the list. An entry may have no ingredients, but needs
  // at least one product.
  Demand(entry.id == expectedId && stackable <= 1 && products > 0, "Invalid multisell entry");
  entry.stackable = stackable == 1;
  entry.products = ReadLines(reader, products, /*products=*/true);
  entry.ingredients = ReadLines(reader, ingredients, /*products=*/false);
  return entry;
}

// Computes the total for ordinary items too, since the multiplication throws on overflow. Special
// currencies have a lower bound: a count of 2 with 1,073,741,824 exchanges gives 2,147,483,648,
// one more than LargestAmount.
void ValidateTotal(const ExchangeIngredient& line, std::int64_t amount) {
  const std::int64_t total = MultiSellAmounts::Total(line, amount);
  if (MultiSellAmounts::SpecialCurrency(line.itemId) && total > MultiSellAmounts::LargestAmount)
    throw ArgumentError(L::T("Суммарное количество ресурса превышает допустимый предел"));
}

}  // namespace

bool MultiSellStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid multisell frame");
  WireReader reader(packet);
  if (reader.C() != MultiSellOpcode::List) return false;
  Zeros(reader, 1);
  const std::int32_t nextListId = reader.D();
  Zeros(reader, 1);
  const std::int32_t nextPage = reader.D(), last = reader.D(), nextSize = reader.D();
  const int count = reader.Count(MaximumPage);
  Zeros(reader, 2);
  DemandSupported(reader.D() == HeaderMark, "Unsupported multisell header");
  Demand(nextPage >= 1 && Between(nextSize, 1, MaximumPage) && count <= nextSize && Between(last, 0, 1),
         "Invalid multisell page");
  // A later page must extend the list held now, with the same id and page size. Once the list is
  // complete, only page 1 is accepted.
  const bool continues =
      nextListId == listId && std::int64_t(page) + 1 == nextPage && nextSize == pageSize && !complete;
  // The first page may have been rejected because this client cannot show it.
  DemandSupported(nextPage == 1 || continues, "Multisell page sequence mismatch");

  // Copies the pointers, not the entries. Holders of the published list keep it as it was.
  List next = nextPage == 1 ? List() : *entries;
  // Entries are numbered across pages: page 3 with a page size of 40 begins at (3 - 1) * 40 + 1 =
  // 81. The 64-bit arithmetic keeps a large page number from overflowing.
  const std::int64_t firstId = (std::int64_t(nextPage) - 1) * nextSize + 1;
  for (int i = 0; i < count; ++i) next.push_back(std::make_shared<const ExchangeEntry>(ReadEntry(reader, firstId + i)));
  reader.End();
  Demand(next.size() <= MaximumEntries, "Multisell list exceeds bounded cache");

  listId = nextListId;
  page = nextPage;
  pageSize = nextSize;
  complete = last == 1;
  entries = std::make_shared<const List>(std::move(next));
  ++revision;
  return true;
}

// The revision goes on rising instead of returning to 0, so that anyone who compares it notices
// the reset.
void MultiSellStore::Reset() {
  const std::int64_t next = revision + 1;
  *this = {};
  revision = next;
}

// Returns null for an unknown id. The result shares ownership, so it outlives a later page or
// Reset.
Snapshot<ExchangeEntry> MultiSellStore::Find(std::int32_t entryId) const {
  const auto found = std::ranges::find(*entries, entryId, [](const auto& entry) { return entry->id; });
  return found == entries->end() ? nullptr : *found;
}

Bytes MultiSellStore::Choose(std::int32_t entryId, std::int64_t amount) const {
  if (!complete) throw InvalidOperationError(L::T("Дождись полного списка обмена"));
  const Snapshot<ExchangeEntry> entry = Find(entryId);
  if (!entry) throw ArgumentError(L::T("Рецепт отсутствует в списке сервера"));
  MultiSellAmounts::Validate(entry.get(), amount);
  return BeginRequest(MultiSellOpcode::Choose)
      .D(listId)
      .D(entryId)
      .Q(amount)
      .Zeros(ReservedShort + AttributeBytes)
      .Bytes();
}

std::int64_t MultiSellAmounts::Total(const ExchangeIngredient& line, std::int64_t amount) {
  return MultiplyChecked(amount, line.count);
}

// Keeps the order of first appearance, and the type and body part of the first line. Counts of 100
// and 50 for one item and enchantment become 150. Without this, each line could pass a limit that
// their sum exceeds.
ExchangeLines MultiSellAmounts::Combine(const ExchangeLines& lines) {
  ExchangeLines combined;
  for (const ExchangeIngredient& line : lines) {
    const auto same = std::ranges::find_if(combined, [&line](const ExchangeIngredient& other) {
      return other.itemId == line.itemId && other.enchant == line.enchant;
    });
    if (same == combined.end()) {
      combined.push_back(line);
    } else {
      same->count = AddChecked(same->count, line.count);
    }
  }
  return combined;
}

void MultiSellAmounts::Validate(const ExchangeEntry* entry, std::int64_t amount) {
  if (!entry) throw ArgumentError(L::T("Выбери предложение обмена"));
  if (!Between(amount, 1, Limit(*entry))) {
    throw ArgumentError(entry->stackable ? L::T("Количество обменов: от 1 до 2 147 483 647")
                                         : L::T("Это предложение доступно по одному обмену"));
  }
  // Both the addition in Combine and the multiplication in Total may overflow. Either case becomes
  // a text that the player can act on.
  try {
    for (const ExchangeLines* lines : {&entry->products, &entry->ingredients}) {
      for (const ExchangeIngredient& line : Combine(*lines)) ValidateTotal(line, amount);
    }
  } catch (const OverflowError&) {
    throw ArgumentError(L::T("Суммарное количество предметов слишком велико. Уменьши число обменов."));
  }
}

}  // namespace orvessa
