/*
 * Reads the sidebar definitions for the current content locale and indexes their lists. Current
 * picks or creates the entry of the locale, Read loads and checks its file, and PlacesOf maps keys
 * to list positions. The lookups turn such a position back into a pointer into the data.
 */
#include "data/tables/sidebar_definitions.h"

#include "data/languages/localized_resource.h"
#include "runtime/demand.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

constexpr int ProtocolRevision = 520;

// Lists without a type use 0 as the first half of the key, so one map type serves them all.
std::pair<int, int> KeyOf(const auto& row) { return {0, row.id}; }
std::pair<int, int> KeyOf(const SidebarProductDefinition& product) { return {product.type, product.id}; }

// Each place is the map's size before insertion, which equals the row's position as long as no key
// repeats.
template <class Row>
auto PlacesOf(const std::optional<std::vector<Row>>& rows) {
  Demand(rows.has_value(), "A list is missing");
  std::map<std::pair<int, int>, std::size_t> places;
  for (const Row& row : *rows) Demand(places.emplace(KeyOf(row), places.size()).second, "An id stands twice");
  return places;
}

}  // namespace

// A locale gets its entry on first request and keeps it afterwards. Map entries do not move, so
// adding a language leaves earlier ones in place.
const SidebarDefinitions& SidebarDefinitions::Current() {
  return SharedTable<NoneYet>()->try_emplace(LocalizationService::ContentLocale(), Read).first->second.Get();
}

std::unique_ptr<SidebarDefinitions::ByLocale> SidebarDefinitions::NoneYet() { return std::make_unique<ByLocale>(); }

// A missing file or another schema or protocol returns empty definitions without a log entry here.
// An Error is logged and drops the partly built result.
SidebarDefinitions SidebarDefinitions::Read() try {
  SidebarDefinitions result;
  result.data = ReadTable<SidebarDefinitionData>(LocalizedResource("MobileWindows/sidebar-definitions"));
  if (!result.data || result.data->schema != 1 || result.data->protocol != ProtocolRevision) return {};
  result.missions = PlacesOf(result.data->missions);
  result.collections = PlacesOf(result.data->collections);
  result.purges = PlacesOf(result.data->purges);
  result.products = PlacesOf(result.data->products);
  result.materials = PlacesOf(result.data->craft.materials);
  return result;
} catch (const Error& error) {
  LogError("Sidebar definitions: ", error.Message());
  return {};
}

// When the definitions are unavailable the map is empty, so data is not dereferenced. The other
// lookups rely on this too.
const SidebarMissionDefinition* SidebarDefinitions::Mission(int id) const {
  const std::size_t* place = FindRow(missions, std::pair(0, id));
  return place ? &data->missions->at(*place) : nullptr;
}

const SidebarCollectionDefinition* SidebarDefinitions::Collection(int id) const {
  const std::size_t* place = FindRow(collections, std::pair(0, id));
  return place ? &data->collections->at(*place) : nullptr;
}

const SidebarPurgeDefinition* SidebarDefinitions::Purge(int id) const {
  const std::size_t* place = FindRow(purges, std::pair(0, id));
  return place ? &data->purges->at(*place) : nullptr;
}

const SidebarProductDefinition* SidebarDefinitions::Product(int type, int id) const {
  const std::size_t* place = FindRow(products, std::pair(type, id));
  return place ? &data->products->at(*place) : nullptr;
}

const SidebarMaterialDefinition* SidebarDefinitions::Material(int id) const {
  const std::size_t* place = FindRow(materials, std::pair(0, id));
  return place ? &data->craft.materials->at(*place) : nullptr;
}

}  // namespace orvessa
