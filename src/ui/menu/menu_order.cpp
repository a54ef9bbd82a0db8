/*
 * Keeps the player's menu order as one text in the preferences. Saving reads the grids, merges in
 * the stored names that have no button at present, and writes all categories back, so names and
 * keys must not contain the separators.
 */
#include "ui/menu/menu_order.h"

#include <algorithm>

#include "runtime/preferences.h"
#include "runtime/text.h"
#include "ui/menu/global_menu_bar.h"

namespace orvessa {
namespace {

constexpr std::string_view LayoutKey = "mobile.menu.layout";  // "character:hud-bag,hud-book;social:"

// Inserts each missing name behind the last remembered neighbour found: a, c with a, b, c
// remembered becomes a, b, c. `present` spans all categories, so an entry moved to another one is
// not brought back here.
void MergeRemembered(std::vector<std::string>& names, const std::vector<std::string>& remembered,
                     std::set<std::string>& present) {
  std::ptrdiff_t next = 0;
  for (const std::string& name : remembered) {
    if (const auto found = std::ranges::find(names, name); found != names.end())
      next = found - names.begin() + 1;
    else if (present.insert(name).second)
      names.insert(names.begin() + next++, name);
  }
}

}  // namespace

MenuOrder LoadMenuOrder() {
  MenuOrder order;
  const std::string stored = Prefs().GetText(LayoutKey);
  for (const std::string_view entry : Split(stored, ';')) {
    const std::size_t colon = entry.find(':');
    if (colon == 0 || colon == std::string_view::npos) continue;
    // If a key occurs twice, the later entry replaces the earlier one.
    std::vector<std::string>& names = order[std::string(entry.substr(0, colon))] = {};
    for (const std::string_view name : Split(entry.substr(colon + 1), ',')) {
      if (!name.empty()) names.emplace_back(name);
    }
  }
  return order;
}

void SaveMenuOrder(std::span<const MenuSection> sections) {
  MenuOrder now, before = LoadMenuOrder();
  std::set<std::string> present;
  for (const MenuSection& section : sections) {
    for (int i = 0; i < section.grid->Count(); ++i) {
      const std::string& name = section.grid->Child(i)->Name();
      if (name.empty()) continue;
      now[section.key].push_back(name);
      present.insert(name);
    }
  }
  std::vector<std::string> entries;
  // A second loop, because merging needs the names from all grids in `present` first.
  for (const MenuSection& section : sections) {
    MergeRemembered(now[section.key], before[section.key], present);
    entries.push_back(Concat(section.key, ':', Join(now[section.key], ",")));
  }
  Prefs().Set(LayoutKey, Join(entries, ";"));
  Prefs().Save();
}

}  // namespace orvessa
