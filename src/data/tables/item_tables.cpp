/*
 * Answers questions about items from several built-in tables: what may be done with them, their
 * bag category, crystals, enchanting, automatic supplies and skill costs. Most lookups go through
 * SharedTable, which reads a table at first use and keeps it until a runtime reset.
 * MobileAutoSupplyCatalog instead owns its entries and reads them whenever an object is
 * constructed. Tables read with ReadTableOrEmpty turn malformed text into an empty table, while
 * the item rules and the supplies pass the error to the caller.
 */
#include "data/tables/item_tables.h"

#include <algorithm>
#include <map>
#include <unordered_map>

#include "data/tables/built_in_table.h"
#include "data/tables/item_grade.h"
#include "runtime/demand.h"
#include "state/inventory/inventory_item.h"

namespace orvessa {

// This stays outside the unnamed namespace because lookup by argument type searches orvessa, where
// Entry is declared, and would not look into the unnamed one.
void Fields(auto& json, MobileAutoSupplyCatalog::Entry& entry) {
  json("id", entry.id);
  json("grade", entry.grade);
  json("shot", entry.shot);
  json("automatic", entry.automatic);
  json("weapon", entry.weapon);
  json("potion", entry.potion);
  json("universal", entry.universal);
}

namespace {

// ---- Rules

struct RuleRanges {
  std::vector<int> noDrop, noDestroy, noUse;  // first, last, first, last; ascending
};
void Fields(auto& json, RuleRanges& ranges) {
  json("no_drop", ranges.noDrop);
  json("no_destroy", ranges.noDestroy);
  json("no_use", ranges.noUse);
}
// Without the resource there are no ranges, so nothing is forbidden by id. Malformed text throws,
// SharedTable then stores nothing, and the next call reads again.
RuleRanges ReadRules() { return ReadTable<RuleRanges>("MobileItemRules").value_or(RuleRanges{}); }

// Finds the first bound not below the id. An odd index is the end of a range, so the id lies
// inside it; an even index is a start, which counts only when equal. With 10, 20, 30, 40, the id
// 15 meets 20 at index 1 and is inside, while 25 meets 30 at index 2 and is outside. The bounds
// must already be ascending, since nothing sorts them here.
bool InRanges(const std::vector<int>& bounds, int id) {
  // Leaves out a last bound that has no partner.
  const auto end = bounds.end() - bounds.size() % 2;
  const auto next = std::lower_bound(bounds.begin(), end, id);
  return next != end && (*next == id || (next - bounds.begin()) % 2 == 1);
}

// ---- Categories

struct Categories {
  std::vector<int> supplies, resources;
};
void Fields(auto& json, Categories& categories) {
  json("supplies", categories.supplies);
  json("resources", categories.resources);
}
Categories ReadCategories() {
  auto categories = ReadTableOrEmpty<Categories>("Mobile/Items/categories");
  // The lookups use binary search, which needs sorted lists, and the order in the resource is not
  // relied on.
  std::ranges::sort(categories.supplies);
  std::ranges::sort(categories.resources);
  return categories;
}

// ---- Crystals and scrolls

struct ItemRows {
  std::vector<int> items, scrolls;
};
void Fields(auto& json, ItemRows& rows) {
  json("items", rows.items);
  json("scrolls", rows.scrolls);
}

struct CrystalGrade {
  int item, armorBonus, weaponBonus;
};
// Indexed by grade, in step with ItemGradeNames: GradeName checks a grade against the length of
// this array and then indexes the names. Row 0 is all zeros and serves as the answer for grades
// without crystals.
constexpr CrystalGrade CrystalGrades[] = {{0, 0, 0},        {1458, 11, 90},   {1459, 6, 45},    {1460, 11, 67},
                                          {1461, 19, 144},  {1462, 25, 250},  {1462, 25, 250},  {1462, 25, 250},
                                          {17371, 30, 500}, {17371, 30, 500}, {17371, 30, 500}, {17371, 30, 500}};
bool HasCrystals(int grade) { return grade >= 1 && grade < std::ssize(CrystalGrades); }
const CrystalGrade& CrystalsOf(int grade) { return CrystalGrades[HasCrystals(grade) ? grade : 0]; }

std::unordered_map<int, CrystallizeCatalog::Entry> ReadCrystals() {
  std::unordered_map<int, CrystallizeCatalog::Entry> entries;
  const auto table = ReadTableOrEmpty<ItemRows>("Mobile/Items/crystallize");
  // The cells are item id, grade, count and kind of bonus. Rows with a grade outside 1 to 11 or a
  // count below 1 are skipped, so Find returns null for those items.
  for (const auto row : RowsOf<4>(table.items))
    if (HasCrystals(row[1]) && row[2] >= 1) entries[row[0]] = {.grade = row[1], .count = row[2], .bonus = row[3]};
  return entries;
}

struct Enchanting {
  struct Target {
    int grade;
    bool weapon;
    int limit;  // negative: none
  };
  struct Scroll {
    int grade;
    bool weapon, universal;
    int max;  // below 1: none
  };
  std::unordered_map<int, Target> targets;
  std::unordered_map<int, Scroll> scrolls;
};
Enchanting ReadEnchanting() {
  Enchanting result;
  const auto table = ReadTableOrEmpty<ItemRows>("Mobile/Items/enchant-targets");
  // An item row holds id, grade, weapon flag and limit; a scroll row holds id, grade, weapon flag,
  // universal flag and maximum. A later row replaces an earlier one with the same id.
  for (const auto row : RowsOf<4>(table.items)) result.targets[row[0]] = {row[1], row[2] != 0, row[3]};
  for (const auto row : RowsOf<5>(table.scrolls)) result.scrolls[row[0]] = {row[1], row[2] != 0, row[3] != 0, row[4]};
  return result;
}

// ---- Supplies

struct Supplies {
  std::vector<MobileAutoSupplyCatalog::Entry> entries;
};
void Fields(auto& json, Supplies& supplies) { json("entries", supplies.entries); }

// ---- Items used up by skills

struct LevelCost {
  int level = 0, to = 0;  // level 0 means every level
  int item = 0, count = 0;
};
struct SkillCosts {
  int id = 0;
  std::vector<LevelCost> levels;
};
struct SkillItems {
  int schema = 0;
  std::vector<SkillCosts> skills;
};
void Fields(auto& json, LevelCost& cost) {
  json("level", cost.level);
  json("to", cost.to);
  json("item", cost.item);
  json("count", cost.count);
}
void Fields(auto& json, SkillCosts& skill) {
  json("id", skill.id);
  json("levels", skill.levels);
}
void Fields(auto& json, SkillItems& table) {
  json("schema", table.schema);
  json("skills", table.skills);
}
std::map<int, std::vector<LevelCost>> ReadSkillItems() {
  std::map<int, std::vector<LevelCost>> costs;
  auto table = ReadTableOrEmpty<SkillItems>("Mobile/SkillItems/catalog");
  // A missing or malformed catalog has schema 0 and so leaves the costs empty too.
  if (table.schema != 1) return costs;
  // The level rows are moved out of the table, which is therefore not const. Their order is kept,
  // because Find takes the first row that fits.
  for (SkillCosts& skill : table.skills) costs[skill.id] = std::move(skill.levels);
  return costs;
}

}  // namespace

MobileItemRules::Rule MobileItemRules::For(int itemId, std::uint8_t type) {
  const RuleRanges& ranges = SharedTable<ReadRules>();
  // Quest items lose drop and use whatever the ranges say, but whether they can be destroyed still
  // depends on noDestroy.
  const bool ordinary = type != InventoryItem::QuestItemType;
  return {.drop = ordinary && !InRanges(ranges.noDrop, itemId),
          .destroy = !InRanges(ranges.noDestroy, itemId),
          .use = ordinary && !InRanges(ranges.noUse, itemId)};
}

bool ItemCategoryCatalog::IsSupply(int itemId) {
  return std::ranges::binary_search(SharedTable<ReadCategories>().supplies, itemId);
}

bool ItemCategoryCatalog::IsResource(int itemId) {
  return std::ranges::binary_search(SharedTable<ReadCategories>().resources, itemId);
}

const CrystallizeCatalog::Entry* CrystallizeCatalog::Find(int itemId) {
  return FindRow(SharedTable<ReadCrystals>(), itemId);
}

int CrystallizeCatalog::CrystalItem(int grade) { return CrystalsOf(grade).item; }

std::string_view CrystallizeCatalog::GradeName(int grade) { return HasCrystals(grade) ? ItemGradeNames[grade] : ""; }

// Grades 5 to 11 all need level 5, and a grade below 1 gives level 1.
int CrystallizeCatalog::RequiredSkillLevel(int grade) { return std::clamp(grade, 1, 5); }

// The bonus is added once per step from EnchantSteps. A weapon of grade 5 at +5 has 3 + 2 * 2 = 7
// steps, so it adds 7 * 250 = 1750 crystals to the count; armor has 3 + 2 * 3 = 9 steps and adds 9
// * 25 = 225. A negative enchant adds nothing.
std::int64_t CrystallizeCatalog::CrystalsPerItem(const Entry& entry, int enchant) {
  if (entry.bonus == Entry::NoBonus) return entry.count;
  const bool weapon = entry.bonus == Entry::WeaponBonus;
  const CrystalGrade& grade = CrystalsOf(entry.grade);
  return entry.count + (weapon ? grade.weaponBonus : grade.armorBonus) * EnchantSteps(enchant, weapon);
}

bool EnchantTargetCatalog::IsScroll(int itemId) { return SharedTable<ReadEnchanting>().scrolls.contains(itemId); }

bool EnchantTargetCatalog::Accepts(int scrollId, int itemId, int enchant) {
  constexpr int S = 5, R = 8;
  const Enchanting& table = SharedTable<ReadEnchanting>();
  const auto* target = FindRow(table.targets, itemId);
  // The item is judged before the scroll, so an unknown item or one at its limit is refused even
  // for an unknown scroll. With a limit of 16, +15 still passes and +16 does not; a limit of 0
  // refuses every enchant from 0 up.
  if (!target || (target->limit >= 0 && enchant >= target->limit)) return false;
  const auto* scroll = FindRow(table.scrolls, scrollId);
  if (!scroll) return true;
  if (scroll->weapon != target->weapon || (scroll->max >= 1 && enchant >= scroll->max)) return false;
  // Scrolls of the grades S and R also work for the variants of these grades.
  const int family = target->grade >= R ? R : std::min(target->grade, S);
  // Being universal lifts only the grade condition; the weapon flag and the maximum were checked
  // above. An item of grade 6 belongs to family 5 and one of grade 10 to family 8, so each takes
  // scrolls of its own grade or of its family.
  return scroll->universal || scroll->grade == target->grade || scroll->grade == family;
}

MobileAutoSupplyCatalog::MobileAutoSupplyCatalog()
    : entries(ReadTable<Supplies>("MobileAutoSupplies").value_or(Supplies{}).entries) {
  // Sorting comes first because adjacent_find sees only neighbouring duplicates, and because Get
  // searches by halving.
  std::ranges::sort(entries, {}, &Entry::id);
  Demand(std::ranges::adjacent_find(entries, {}, &Entry::id) == entries.end(), "Duplicate automatic supply");
}

const MobileAutoSupplyCatalog::Entry* MobileAutoSupplyCatalog::Get(int id) const {
  const auto found = std::ranges::lower_bound(entries, id, {}, &Entry::id);
  return found != entries.end() && found->id == id ? &*found : nullptr;
}

// CP and MP potions are recognised by fixed ids without the table. Only the HP mode needs an
// entry, and any other mode gives false.
bool MobileAutoSupplyCatalog::Potion(int id, int mode) const {
  constexpr int AutomaticPotion = 2, CpPotion = 5591, GreatCpPotion = 5592, ManaPotion = 728;
  if (mode == Cp) return id == CpPotion || id == GreatCpPotion;
  if (mode == Mp) return id == ManaPotion;
  const Entry* entry = Get(id);
  return mode == Hp && entry && entry->automatic == AutomaticPotion && entry->potion;
}

bool MobileAutoSupplyCatalog::Matches(const Entry* shot, const Entry* weapon, int group) {
  if (!shot || !weapon || !weapon->weapon || shot->shot != group) return false;
  // A universal shot fits any weapon grade. Otherwise the grades must be equal and not negative,
  // so two entries with grade -1 do not match.
  return shot->universal || (shot->grade >= 0 && shot->grade == weapon->grade);
}

std::string_view MobileAutoSupplyCatalog::Grade(int grade) { return ItemGradeName(grade, "?"); }

// The first row that covers the level and has a valid item and count wins, so a row for every
// level hides those after it. Unusable rows are passed over.
std::optional<SkillItemCatalog::Cost> SkillItemCatalog::Find(int skillId, int level) {
  const auto* rows = FindRow(SharedTable<ReadSkillItems>(), skillId);
  if (!rows) return std::nullopt;
  for (const LevelCost& row : *rows) {
    // A row with level 5 and to 8 covers 5 to 8. If to is 0 or otherwise below level, the maximum
    // reduces the row to level 5 alone.
    const bool covers = level >= row.level && (row.level == 0 || level <= std::max(row.level, row.to));
    if (covers && row.item >= 1 && row.count >= 1) return Cost{row.item, row.count};
  }
  return std::nullopt;
}

int SkillItemCatalog::SkillCount() { return static_cast<int>(SharedTable<ReadSkillItems>().size()); }

}  // namespace orvessa
