/*
 * Wraps the parsed teleport table in a checked list: the constructor throws at the first broken
 * rule, and Load goes through LoadCatalog, which turns that error into a warning and an empty
 * result.
 */
#include "data/tables/teleport_catalog.h"

#include <algorithm>

#include "data/tables/validated_catalog.h"
#include "runtime/text.h"

namespace orvessa {

// A negative free level becomes 0. The free range in Price, from 1 to `freeLevel`, is then empty
// and each teleport costs its price.
TeleportCatalog::TeleportCatalog(TeleportCatalogData data)
    : groups(std::move(data.groups)), freeLevel(std::max(0, data.freeLevel)) {
  // Tests the member, because `data.groups` has already been moved from.
  CatalogRule(data.schemaVersion == 1 && !groups.empty(), "Teleport catalog schema");
  for (const TeleportGroup& group : groups) {
    CatalogRule(!IsBlank(group.name) && !group.entries.empty(), "Teleport catalog group");
    for (const TeleportDestination& entry : group.entries)
      CatalogRule(entry.id >= 1 && entry.price >= 0 && !IsBlank(entry.name), "Teleport catalog entry");
  }
}

const TeleportDestination* TeleportGroup::Town() const {
  const auto found = std::ranges::find(entries, true, &TeleportDestination::town);
  return found == entries.end() ? nullptr : &*found;
}

const TeleportDestination* TeleportCatalog::Find(int id, int* group) const {
  for (std::size_t place = 0; place < groups.size(); ++place) {
    const auto found = std::ranges::find(groups[place].entries, id, &TeleportDestination::id);
    if (found == groups[place].entries.end()) continue;
    // Written on a hit only, so the caller's value survives an unknown id.
    if (group) *group = int(place);
    return &*found;
  }
  return nullptr;
}

std::optional<TeleportCatalog> TeleportCatalog::Load() {
  return LoadCatalog<TeleportCatalog, TeleportCatalogData>("MobileTeleports/catalog", "Teleport list: ");
}

}  // namespace orvessa
