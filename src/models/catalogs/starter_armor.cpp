/*
 * Answers which built-in armor binding fits a profile, slot and item, and whether a job belongs to
 * such armor. Both lookups use one process-wide Table, whose catalog comes from Load.
 */
#include "models/catalogs/starter_armor.h"

#include <algorithm>
#include <set>

#include "data/tables/built_in_table.h"
#include "models/catalogs/armor_binding.h"
#include "runtime/process_wide.h"

namespace orvessa::StarterArmor {
namespace {

struct Catalog {
  std::vector<ArmorBinding> armor;
  // Not part of Fields: Load collects it from the parts of all bindings. The transparent
  // comparison allows lookup by string_view.
  std::set<std::string, std::less<>> jobs;
};
void Fields(auto& json, Catalog& catalog) { json("armor", catalog.armor); }

Catalog Load() {
  // Without a table the catalog is empty, so Find returns null and Contains false.
  Catalog catalog = ReadTable<Catalog>("StarterArmor/bindings").value_or(Catalog());
  for (const ArmorBinding& binding : catalog.armor) {
    for (const ArmorBindingPart& part : binding.parts) catalog.jobs.insert(part.job);
  }
  return catalog;
}

struct Table : LazyTable<Catalog> {
  Table() : LazyTable(Load) {}
};

}  // namespace

const ArmorBinding* Find(std::string_view profile, int slot, int item) {
  const std::vector<ArmorBinding>& armor = ProcessWide<Table>().Get().armor;
  // If several bindings match, the first in the table wins.
  const auto found = std::ranges::find_if(armor, [&](const ArmorBinding& binding) {
    return binding.itemId == item && binding.slot == slot && binding.profile == profile;
  });
  return found == armor.end() ? nullptr : &*found;
}

bool Contains(std::string_view job) { return ProcessWide<Table>().Get().jobs.contains(job); }

}  // namespace orvessa::StarterArmor
