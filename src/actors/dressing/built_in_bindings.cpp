/*
 * Reads the built-in weapon and armor tables and turns them into maps for lookup by key. The
 * readers check the schema and size of a catalog, then its entries, and throw DataError at the
 * first problem, so a partly filled map is never returned. BuiltInWeapons and BuiltInArmor get the
 * results through SharedTable. A missing weapon table is an error, while a missing armor table
 * gives null.
 */
#include "actors/dressing/built_in_bindings.h"

#include <algorithm>
#include <set>

#include "data/tables/built_in_table.h"
#include "measure/game_performance.h"

namespace orvessa {
namespace {

constexpr std::size_t MostRecords = 100'000;

struct WeaponCatalog {
  int schemaVersion = 0;
  // The outer optional tells an absent list from an empty one. The inner one lets a null entry be
  // read, so that ReadWeapons can reject it.
  std::optional<std::vector<std::optional<ExternalWeaponBinding>>> weapons;
};
void Fields(auto& json, WeaponCatalog& catalog) {
  json("schema_version", catalog.schemaVersion);
  json("weapons", catalog.weapons);
}

// Like ArmorBinding, but also records whether the list of hidden parts was present.
struct ArmorEntry {
  ArmorBinding binding;
  std::optional<std::vector<std::string>> hide;
};
void Fields(auto& json, ArmorEntry& entry) {
  Fields(json, entry.binding);
  json("hide", entry.hide);
}

struct ArmorCatalog {
  int schemaVersion = 0;
  std::optional<std::vector<ArmorEntry>> armor;
};
void Fields(auto& json, ArmorCatalog& catalog) {
  json("schema_version", catalog.schemaVersion);
  json("armor", catalog.armor);
}

std::map<int, ExternalWeaponBinding> ReadWeapons() {
  const auto scope = GamePerformance::Measure("Actors.EquipmentCatalogLoad");
  const std::optional<WeaponCatalog> catalog = ReadTable<WeaponCatalog>("equipment-models");
  if (!catalog) throw DataError("Weapon model bindings missing");
  if (catalog->schemaVersion < 1 || catalog->schemaVersion > 3 || !catalog->weapons ||
      catalog->weapons->size() > MostRecords)
    throw DataError("Weapon model catalog");
  std::map<int, ExternalWeaponBinding> weapons;
  for (const std::optional<ExternalWeaponBinding>& weapon : *catalog->weapons) {
    // An existing entry is not replaced by try_emplace, so a second binding for the same item is
    // an error instead of being dropped silently.
    if (!weapon || !weapons.try_emplace(weapon->itemId, *weapon).second) throw DataError("Weapon model binding");
    WeaponVisualBinding::Validate(catalog->schemaVersion, *weapon);
  }
  return weapons;
}

void Validate(const ArmorEntry& entry) {
  using Rules = ArmorAppearanceRules;
  const ArmorBinding& binding = entry.binding;
  // The hide list is tested for presence here, not for content: an empty list is accepted, an
  // absent one is an error. Its names are checked at the end.
  if (binding.itemId < 1 || !Rules::Slot(binding.slot) || binding.profile.empty() || binding.parts.empty() ||
      binding.parts.size() > Rules::MaxParts || !entry.hide)
    throw DataError("Armor appearance entry");
  // Finds a part that occurs twice in one entry. The views point into binding.parts, which
  // outlives the set.
  std::set<std::string_view> letters;
  for (const ArmorBindingPart& part : binding.parts) {
    if (!part.job.starts_with(Rules::JobPrefix) || !Rules::Part(part.part) || !letters.insert(part.part).second)
      throw DataError("Armor appearance part");
  }
  if (!std::ranges::all_of(binding.hide, Rules::Hide)) throw DataError("Armor hide mask");
}

std::optional<ArmorBindings> ReadArmor() {
  const std::optional<ArmorCatalog> catalog = ReadTable<ArmorCatalog>("armor-models");
  if (!catalog) return std::nullopt;
  if (catalog->schemaVersion != 1 || !catalog->armor || catalog->armor->size() > MostRecords)
    throw DataError("Armor appearance catalog");
  ArmorBindings bindings;
  for (const ArmorEntry& entry : *catalog->armor) {
    Validate(entry);
    const ArmorBinding& binding = entry.binding;
    // The same item may appear under several profiles or slots; only a repeat of the whole key is
    // refused.
    if (!bindings.try_emplace({binding.profile, binding.slot, binding.itemId}, binding).second)
      throw DataError("Repeated armor binding");
  }
  return bindings;
}

}  // namespace

const std::map<int, ExternalWeaponBinding>& BuiltInWeapons() { return SharedTable<ReadWeapons>(); }

const ArmorBindings* BuiltInArmor() {
  const std::optional<ArmorBindings>& bindings = SharedTable<ReadArmor>();
  return bindings ? &*bindings : nullptr;
}

}  // namespace orvessa
