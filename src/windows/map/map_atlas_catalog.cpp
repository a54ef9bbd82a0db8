/*
 * Reads the catalog of local maps and answers questions about the plans in it. BuiltIn fetches the
 * text resource and passes it to Read, which accepts the whole catalog or throws: one bad entry
 * rejects all of it. PlanFloors then searches the accepted list, while FloorLabel and TownAnchor
 * work on their arguments alone.
 */
#include "windows/map/map_atlas_catalog.h"

#include <set>

#include "protocol/localization.h"
#include "runtime/json.h"
#include "runtime/resources.h"

namespace orvessa {
namespace {

constexpr int SchemaVersion = 3;

struct CatalogFile {
  // The doubles are compared exactly, so the file must give the very values of the built-in world
  // definition, not near ones.
  bool FitsTheWorldMap() const {
    const WorldMapDefinition world = WorldMapDefinition::MeridelWorld();
    return schemaVersion == SchemaVersion && coordinateOrigin == "top-left" && originX == world.originX &&
           originY == world.originY && scaleX == world.scaleX && scaleY == world.scaleY && overview == world.resource &&
           width == world.width && height == world.height;
  }

  int schemaVersion = 0, width = 0, height = 0;
  std::string coordinateOrigin, overview;
  double originX = 0, originY = 0, scaleX = 0, scaleY = 0;
  // Read rejects a catalog in which this is still unset, but accepts an empty list.
  std::optional<std::vector<WorldMapDefinition>> maps;
};

void Fields(auto& json, CatalogFile& file) {
  json("schema_version", file.schemaVersion);
  json("width", file.width);
  json("height", file.height);
  json("coordinate_origin", file.coordinateOrigin);
  json("overview_resource", file.overview);
  json("world_origin_x", file.originX);
  json("world_origin_y", file.originY);
  json("pixels_per_server_x", file.scaleX);
  json("pixels_per_server_y", file.scaleY);
  json("maps", file.maps);
}

// A town needs at least one outline, as TownAnchor has nothing to average without one.
bool IsPlan(const WorldMapDefinition& map) {
  return map.Valid() && !map.IsWorld() && map.resource == "MobileWorldMap/" + map.id &&
         (map.IsTown() ? !map.polygons.empty() : map.kind == "dungeon");
}

}  // namespace

MapAtlasCatalog MapAtlasCatalog::BuiltIn() {
  const std::optional<std::string> json = ReadTextResource("MobileWorldMap/catalog");
  if (!json) throw DataError(L::T("Нет исходного атласа карты."));
  return Read(*json);
}

MapAtlasCatalog MapAtlasCatalog::Read(std::string_view json) {
  CatalogFile file = FromJson<CatalogFile>(json);
  if (!file.FitsTheWorldMap() || !file.maps) throw DataError(L::T("Привязка исходной карты повреждена."));
  // The set holds views of the ids inside `file.maps`, so the list may be moved out only after
  // this loop.
  for (std::set<std::string_view> ids; const WorldMapDefinition& map : *file.maps) {
    if (!IsPlan(map) || !ids.insert(map.id).second) throw DataError(L::T("Привязка локальной карты повреждена."));
  }
  return {std::move(*file.maps)};
}

std::vector<const WorldMapDefinition*> MapAtlasCatalog::PlanFloors(const WorldMapDefinition& plan) const {
  const auto rectangle = [](const auto& map) { return std::tuple(map.originX, map.originY, map.width, map.height); };
  std::vector<const WorldMapDefinition*> floors;
  for (const WorldMapDefinition& map : maps) {
    // The pointers lead into `maps` and hold only while its elements stay where they are. The
    // world itself gets an empty list.
    if (!plan.IsWorld() && rectangle(map) == rectangle(plan)) floors.push_back(&map);
  }
  return floors;
}

// "Keep · Floor 2" gives "Floor 2", and a title without a separator is returned whole. The result
// is a view of the argument's text.
std::string_view MapAtlasCatalog::FloorLabel(std::string_view title) {
  constexpr std::string_view Separator = " · ";
  const std::size_t last = title.rfind(Separator);
  return last == title.npos ? title : title.substr(last + Separator.size());
}

// Each corner weighs the same, whatever the area: (0, 0), (10, 0), (10, 10) and (0, 10) give (5,
// 5). The count is checked before the division.
std::optional<WorldMapPoint> MapAtlasCatalog::TownAnchor(const WorldMapDefinition& plan) {
  WorldMapPoint sum;
  int count = 0;
  for (const WorldMapArea& area : plan.polygons) {
    for (const WorldMapPoint& point : area.points) sum = {sum.x + point.x, sum.y + point.y};
    count += int(area.points.size());
  }
  if (!plan.IsTown() || count == 0) return std::nullopt;
  return WorldMapPoint{sum.x / count, sum.y / count};
}

}  // namespace orvessa
