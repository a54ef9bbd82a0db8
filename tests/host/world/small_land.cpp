#include "small_land.h"

#include "modelling/job_folder.h"
#include "modelling/output.h"

namespace {

using namespace modelling;

constexpr int TileUnits = 32768;
constexpr double TileMetres = 327.68;

void AddFloor(Shape& shape, float fromX, float toX, float depth) {
  const auto corner = [](float x, float z) { return Corner{{x, 0, z}, Vec3(0.2f), {}, {}}; };
  shape.push_back({{corner(fromX, 0), corner(fromX, depth), corner(toX, depth)}, {0, 1, 0}});
  shape.push_back({{corner(fromX, 0), corner(toX, depth), corner(toX, 0)}, {0, 1, 0}});
}

// Files have x the other way round.
Json Box(double x, double z, double side) {
  return Json::Object({{"min", Json::List({-x - side, 0, z})}, {"max", Json::List({-x, 0, z + side})}});
}

Json AddTile(JobFolder& land, int tileX, int tileY, int chunksInRow) {
  const std::string name = std::to_string(tileX) + '-' + std::to_string(tileY), id = "world-" + name;
  const std::string folder = "maps/" + id + '/' + name + '/';
  Job& job = land.AddJob(id, "maps");
  const double west = (19 - tileX) * TileMetres, north = (tileY - 18) * TileMetres, side = TileMetres / chunksInRow;
  std::vector<Json> chunks;
  for (int i = 0; i < chunksInRow * chunksInRow; ++i) {
    const int column = i % chunksInRow, row = i / chunksInRow;
    const std::string chunk = 'c' + std::to_string(column) + '_' + std::to_string(row);
    const double x = west + column * side, z = north + row * side;
    Shape floor;
    if (id == "world-20-18" && chunk == "c7_0") {
      AddFloor(floor, 0, float(-30.05 - x), float(side));
      AddFloor(floor, float(-29.95 - x), float(-10 - x), float(side));
    } else {
      AddFloor(floor, -0.01f, float(side), float(side) + 0.01f);
    }
    Scene scene;
    scene.Add("Terrain_" + name + chunk, floor);
    chunks.push_back(Json::Object({{"id", chunk},
                                   {"file", chunk + ".glb"},
                                   {"geometry", land.AddModel(job, folder + chunk + ".glb", scene)},
                                   {"origin", Json::List({-x, 0, z})},
                                   {"bounds", Box(x, z, side)}}));
  }
  const Json region = Json::Object(
      {{"schema_version", 1}, {"terrain_bounds", Box(west, north, TileMetres)}, {"chunks", Json::List(chunks)}});
  const FileRecord index = land.AddFile(job, folder + "region.json", region.Text());
  const Json catalog = Json::Object({{"schema_version", 1}, {"region_index", index}, {"chunks", Json::List(chunks)}});
  if (chunksInRow > 1) land.AddFile(job, folder + "region-streaming.json", catalog.Text());

  const int x = (tileX - 20) * TileUnits, y = (tileY - 18) * TileUnits;
  return Json::Object({{"job_id", id},
                       {"source_package", name + ".unr"},
                       {"source_sha256", Sha256(name)},
                       {"tile_x", tileX},
                       {"tile_y", tileY},
                       {"server_min_xy", Json::List({x, y})},
                       {"server_max_xy", Json::List({x + TileUnits, y + TileUnits})},
                       {"bounds_max_exclusive", true}});
}

}  // namespace

void WriteSmallLand(const std::filesystem::path& folder) {
  JobFolder land(folder);
  const Json tiles = Json::List(
      {AddTile(land, 20, 18, 8), AddTile(land, 21, 18, 8), AddTile(land, 20, 10, 2), AddTile(land, 20, 12, 1)});
  const Json index = Json::Object({{"schema_version", 1},
                                   {"tile_size", TileUnits},
                                   {"coordinate_system", "orvessa-server"},
                                   {"tile_offset", Json::List({20, 18})},
                                   {"locations", tiles}});
  land.AddFile(land.AddJob("world-location-index", "world-index"), "world-location-index.json", index.Text());
  land.Finish();
}
