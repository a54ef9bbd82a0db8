#include "data/tables/teleport_catalog.h"

#include <algorithm>

#include "data/tables/validated_catalog.h"
#include "runtime/text.h"

namespace orvessa {

TeleportCatalog::TeleportCatalog(TeleportCatalogData data) : groups(std::move(data.groups)), freeLevel(std::max(0, data.freeLevel)) {
  CatalogRule(data.schemaVersion == 1 && !groups.empty(), "Teleport catalog schema");
  for (const TeleportGroup& group : groups) {
    CatalogRule(!IsBlank(group.name) && !group.entries.empty(), "Teleport catalog group");
    for (const TeleportDestination& entry : group.entries)
      CatalogRule(entry.id >= 1 && entry.price >= 0 && !IsBlank(entry.name), "Teleport catalog entry");
  }
}

std::optional<TeleportCatalog> TeleportCatalog::Load() {
  return LoadCatalog<TeleportCatalog, TeleportCatalogData>("MobileTeleports/catalog", "Teleport list: ");
}

}  // namespace orvessa
