// make_map_catalog FOLDER: the built-in list of the sample game's plans.
#include "maps/plans.h"
#include "modelling/json.h"
#include "modelling/output.h"

namespace modelling::maps {
namespace {

// WriteImage in make_maps.cpp files each picture under the same frame id, so an id changed in
// plans.h changes both sides together.
std::string ResourceOf(const MapFrame& frame) { return std::string("MobileWorldMap/") + frame.id; }

// One scale serves both axes, because MapFrame holds a single value. The height range is written
// twice, for the plan and for its one polygon, and both come from minZ and maxZ.
Json RecordOf(const Plan& plan) {
  const auto point = [](int x, int y) { return Json::Object({{"x", x}, {"y", y}}); };
  const auto [west, north, east, south] = plan.outline;
  // The corners go round the rectangle from the north-west: for Tower (82300, -114860), (82540,
  // -114860), (82540, -114380), (82300, -114380). In any other order the edges would cross.
  const Json corners = Json::List({point(west, north), point(east, north), point(east, south), point(west, south)});
  // Width and height are the frame's client pixels, not imageSide. The frame of tower-1 says 512,
  // which at a scale of 0.4 covers 1280 server units, while its picture is painted from an
  // imageSide of 1024.
  return Json::Object(
      {{"id", plan.frame.id},
       {"title", plan.title.ru},
       {"title_en", plan.title.en},
       {"kind", plan.town ? "town" : "dungeon"},
       {"resource", ResourceOf(plan.frame)},
       {"width", plan.frame.width},
       {"height", plan.frame.height},
       {"origin_x", plan.frame.originX},
       {"origin_y", plan.frame.originY},
       {"scale_x", plan.frame.scale},
       {"scale_y", plan.frame.scale},
       {"min_z", plan.minZ},
       {"max_z", plan.maxZ},
       {"polygons", Json::List({Json::Object({{"min_z", plan.minZ}, {"max_z", plan.maxZ}, {"points", corners}})})}});
}

void MakeCatalog(const std::filesystem::path& folder) {
  std::vector<Json> maps;
  for (const Plan& plan : Plans) maps.push_back(RecordOf(plan));
  // The world map has no outline or floors, so it is described by the top-level fields and does
  // not appear under "maps".
  const Json catalog = Json::Object({{"schema_version", 3},
                                     {"width", World.width},
                                     {"height", World.height},
                                     {"coordinate_origin", "top-left"},
                                     {"overview_resource", ResourceOf(World)},
                                     {"world_origin_x", World.originX},
                                     {"world_origin_y", World.originY},
                                     {"pixels_per_server_x", World.scale},
                                     {"pixels_per_server_y", World.scale},
                                     {"maps", Json::List(maps)}});
  SaveFile(folder / "MobileWorldMap/catalog.json", catalog.Text());
}

}  // namespace
}  // namespace modelling::maps

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::maps::MakeCatalog); }
