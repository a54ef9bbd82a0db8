/*
 * Parses "name: value" lines into views, then sorts and translates them for a tooltip or condenses
 * them into an attack summary. The views point into the caller's texts, so results are copied into
 * strings before they leave.
 */
#include "data/labels/item_stats.h"

#include <algorithm>

#include "data/labels/tooltip_tables.h"
#include "protocol/localization.h"

namespace orvessa {
namespace {

// The order matters: the position is passed to TooltipTables::EnchantBonus, and AttackSummary
// relies on the first two. The names stay untranslated here because the keys of the tables are
// compared with them.
constexpr std::string_view EnchantStatNames[] = {L::N("Физическая атака"), L::N("Магическая атака"),
                                                 L::N("Физическая защита"), L::N("Магическая защита")};
constexpr std::string_view ArmorType = L::N("Тип брони"), Weight = L::N("Вес"), ShotUse = L::N("Расход зарядов");
constexpr std::string_view GradeKey = "Ранг";  // untranslated

struct Stat {
  std::string_view line, key{}, value{};  // a line without a colon has neither key nor value

  // Index among the stats that enchanting raises; -1 for others.
  int EnchantIndex() const {
    const auto found = std::ranges::find(EnchantStatNames, key);
    return found == std::end(EnchantStatNames) ? -1 : static_cast<int>(found - EnchantStatNames);
  }
  int Order() const {
    if (EnchantIndex() >= 0) return 0;
    return key == ArmorType ? 2 : key == Weight ? 3 : key.starts_with(ShotUse) ? 4 : 1;
  }
};

void AddStats(std::vector<Stat>& stats, std::string_view text) {
  for (const std::string_view line : Split(text, '\n')) {
    // Only the first colon separates, so a value may contain others. A line that starts with a
    // colon is kept whole, without a key.
    if (const std::size_t colon = line.find(':'); colon != line.npos && colon > 0)
      stats.push_back({line, Trim(line.substr(0, colon)), Trim(line.substr(colon + 1))});
    else if (!line.empty())
      stats.push_back({line});
  }
}

std::string ShownLine(const Stat& stat, int itemId, int enchant) {
  if (stat.key.empty()) return L::T(stat.line);
  const std::optional<int> number = ParseDigits<int>(stat.value);
  const int index = stat.EnchantIndex();
  // Only a numeric value of an enchantable stat gets a bonus: "24" with a bonus of 5 shows 29.
  // Otherwise the table's value is translated as it stands.
  const std::int64_t bonus = number && index >= 0 ? TooltipTables::EnchantBonus(itemId, index, enchant) : 0;
  return Concat(L::T(stat.key), ": ", bonus > 0 ? Concat(*number + bonus) : L::T(stat.value));
}

}  // namespace

ItemStats ItemStats::Arrange(std::string_view base, std::string_view extra, int itemId, int enchant) {
  std::vector<Stat> stats;
  AddStats(stats, base);
  AddStats(stats, extra);
  // The sort must be stable: within a group, lines keep their order, with those of `base` before
  // those of `extra`.
  std::ranges::stable_sort(stats, {}, &Stat::Order);
  ItemStats result;
  std::vector<std::string> lines;
  for (const Stat& stat : stats) {
    // The grade becomes a separate field instead of a line. "NONE" in any case sets nothing, and
    // of several grades the last one wins.
    if (stat.key != GradeKey)
      lines.push_back(ShownLine(stat, itemId, enchant));
    else if (!EqualsNoCase(stat.value, "NONE"))
      result.grade = stat.value;
  }
  result.lines = Join(lines, "\n");
  return result;
}

std::string ItemStats::AttackSummary(std::string_view base) {
  std::vector<Stat> stats;
  AddStats(stats, base);
  std::optional<std::string_view> physical, magical;
  for (const Stat& stat : stats) {
    if (stat.key == EnchantStatNames[0]) physical = stat.value;
    if (stat.key == EnchantStatNames[1]) magical = stat.value;
  }
  // One missing value is shown as 0, as in "P.Atk: 24 / M.Atk: 0"; only when both are missing is
  // the text empty.
  if (!physical && !magical) return {};
  return Concat("P.Atk: ", physical.value_or("0"), " / M.Atk: ", magical.value_or("0"));
}

}  // namespace orvessa
