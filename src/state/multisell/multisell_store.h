#pragma once

#include <limits>
#include <vector>

#include "runtime/collections.h"
#include "state/requests.h"

namespace orvessa {

struct MultiSellOpcode {
  enum : int { List = 0xD0, Choose = 0xB0 };  // the second is a request
};

// One item that an exchange gives or takes.
struct ExchangeIngredient {
  std::int32_t itemId = 0;
  std::int64_t count = 0;  // for one exchange
  std::int64_t bodyPart = 0;
  std::uint16_t type = 0, enchant = 0;

  bool operator==(const ExchangeIngredient&) const = default;
};
using ExchangeLines = std::vector<ExchangeIngredient>;

struct ExchangeEntry {
  std::int32_t id = 0;     // its place in the whole list, from 1
  bool stackable = false;  // it can be made many times at once
  ExchangeLines products, ingredients;

  bool operator==(const ExchangeEntry&) const = default;
};

// The exchanges of items that an NPC or the server offers. The list arrives in pages; each publishes a new one.
class MultiSellStore {
 public:
  static constexpr int MaximumEntries = 20'000;
  using List = std::vector<Snapshot<ExchangeEntry>>;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  void Reset();
  // Returns the request for `amount` exchanges. An invalid one throws ArgumentError or, while the list is incomplete,
  // InvalidOperationError, with a text for the player.
  Bytes Choose(std::int32_t entryId, std::int64_t amount) const;

  std::int32_t ListId() const { return listId; }
  int Page() const { return page; }
  bool Complete() const { return complete; }
  std::int64_t Revision() const { return revision; }
  const Snapshot<List>& Entries() const { return entries; }
  Snapshot<ExchangeEntry> Find(std::int32_t entryId) const;

  bool operator==(const MultiSellStore&) const = default;

 private:
  std::int32_t listId = 0;
  int page = 0, pageSize = 0;
  bool complete = false;
  std::int64_t revision = 0;
  Snapshot<List> entries = std::make_shared<const List>();
};

// Sums over several exchanges. They throw OverflowError for a sum that does not fit.
struct MultiSellAmounts {
  // Item ids that stand for points, which only the server counts.
  static constexpr std::int32_t ClanReputation = 65336, PcBangPoints = 65436;
  static constexpr std::int64_t LargestAmount = std::numeric_limits<std::int32_t>::max();

  static bool SpecialCurrency(std::int32_t itemId) { return itemId == ClanReputation || itemId == PcBangPoints; }
  static std::int64_t Limit(const ExchangeEntry& entry) { return entry.stackable ? LargestAmount : 1; }
  static std::int64_t Total(const ExchangeIngredient& line, std::int64_t amount);
  // Lines of the same item and enchantment become one.
  static ExchangeLines Combine(const ExchangeLines& lines);
  // Throws ArgumentError, with a text for the player, when the exchange is not possible.
  static void Validate(const ExchangeEntry* entry, std::int64_t amount);
};

}  // namespace orvessa
