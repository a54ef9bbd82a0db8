/*
 * Copies the usable raid bosses and zones out of the loaded data and indexes them by id for the
 * lookups.
 */
#include "data/tables/raid_catalog.h"

#include "data/tables/validated_catalog.h"

namespace orvessa {

RaidCatalog::RaidCatalog(const RaidCatalogData& data) {
  CatalogRule(data.schemaVersion == 1 && data.bosses, "Raid catalog schema");
  for (const RaidBossEntry& boss : *data.bosses) {
    // The first boss with an id wins. The stored position is the one that push_back fills next, so
    // skipped bosses leave no gap.
    if (boss.id < 1 || !places.emplace(boss.id, bosses.size()).second) continue;
    bosses.push_back(boss);
    ids.push_back(boss.id);
  }
  // Unlike bosses, a repeated zone id keeps its last place.
  for (const RaidZoneEntry& zone : data.zones)
    if (zone.id > 0) zones[zone.id] = zone.place;
}

std::optional<RaidCatalog> RaidCatalog::Load() {
  return LoadCatalog<RaidCatalog, RaidCatalogData>(ResourcePath, "Raid catalog: ");
}

const RaidBossEntry* RaidCatalog::Find(int id) const {
  const std::size_t* place = FindRow(places, id);
  return place ? &bosses[*place] : nullptr;
}

std::string_view RaidCatalog::ZonePlace(int zoneId) const {
  const std::string* place = FindRow(zones, zoneId);
  return place ? std::string_view(*place) : std::string_view();
}

}  // namespace orvessa
