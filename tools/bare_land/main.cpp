/*
 * Writes the map files of a plain landscape, shaped by the functions of sample_game/terrain.h.
 * Each tile becomes a job with 64 chunk models and two region files, and a last file indexes the
 * tiles. AddChunk and AddRegion add their files to the job folder and hand back the JSON entry
 * that their caller puts into its own file. Tile positions are integers, 100 to a metre, while
 * geometry and bounds are written in metres.
 */
#include "modelling/carver.h"
#include "modelling/job_folder.h"
#include "modelling/output.h"
#include "sample_game/terrain.h"

namespace modelling {
namespace {

namespace sample = orvessa::sample;

// The squares of a tile must divide evenly among the cells, or the integer division would leave a
// strip without ground.
constexpr int Cells = 8, SquaresInCell = sample::Tile::Size / sample::GridStep / Cells;
// Lowest and Highest are in metres already, as Box does not divide heights.
constexpr double Metre = 100, Lowest = -60, Highest = 40;

// Turns the grid's x around and makes its y the depth, as height is the model's second axis.
Vec3 GridPoint(int column, int row) {
  return Vec3(-column * sample::GridStep, sample::GridZ(column, row), row * sample::GridStep) / float(Metre);
}

Shape Ground(int firstColumn, int firstRow, uint32_t color) {
  Carver carver;
  carver.Paint(color);
  for (int row = firstRow; row < firstRow + SquaresInCell; ++row) {
    for (int column = firstColumn; column < firstColumn + SquaresInCell; ++column) {
      const Vec3 around[] = {GridPoint(column, row), GridPoint(column + 1, row), GridPoint(column + 1, row + 1),
                             GridPoint(column, row + 1)};
      // The sample terrain chooses the diagonal: 0 cuts from corner 0 to 2, while 1 gives the
      // triangles 1, 2, 3 and 1, 3, 0, where the modulo wraps the last index.
      const int first = sample::IsCutFromNorthWest(column, row) ? 0 : 1;
      carver.Triangle(around[first], around[first + 1], around[first + 2]);
      carver.Triangle(around[first], around[first + 2], around[(first + 3) % 4]);
    }
  }
  return carver.shape;
}

Json Box(int x, int y, int size, double bottom, double top) {
  return Json::Object({{"min", Json::List({x / Metre, bottom, y / Metre})},
                       {"max", Json::List({(x + size) / Metre, top, (y + size) / Metre})}});
}

Json AddChunk(JobFolder& role, Job& job, const std::string& folder, const sample::Tile& tile, int cell) {
  constexpr int Size = sample::Tile::Size / Cells;
  // Cells count along x first: cell 10 is column 2 in row 1 and gets the id 2_1.
  const int x = tile.MinX() + cell % Cells * Size, y = tile.MinY() + cell / Cells * Size;
  const std::string id = std::to_string(cell % Cells) + "_" + std::to_string(cell / Cells);
  const Shape ground =
      Ground(x / sample::GridStep, y / sample::GridStep, tile.climate == sample::Climate::Cold ? 0xe8eef4 : 0x7e8a48);
  // Starts from a real corner, so that land wholly above or below zero gets tight bounds.
  float bottom = ground[0].corners[0].position.y, top = bottom;
  for (const Facet& facet : ground) {
    for (const Corner& corner : facet.corners)
      bottom = std::min(bottom, corner.position.y), top = std::max(top, corner.position.y);
  }
  Scene scene{.name = id};
  // A source_mesh with this prefix is what gets the terrain shader in materials_test.cpp.
  scene.Add("Terrain_" + id, ground).extras = Json::Object({{"source_mesh", "Terrain_" + id}});
  return Json::Object({{"id", id},
                       {"geometry", role.AddModel(job, folder + id + ".glb", scene)},
                       {"origin", Json::List({0, 0, 0})},
                       {"bounds", Box(x, y, Size, bottom, top)}});
}

// Gives its entry in the index of locations.
Json AddRegion(JobFolder& role, const sample::Tile& tile) {
  const std::string x = std::to_string(tile.x), y = std::to_string(tile.y), name = x + "_" + y;
  Job& job = role.AddJob("world-" + x + "-" + y, "maps");
  const std::string folder = "maps/" + job.id + "/" + name + "/";
  std::vector<Json> chunks;
  for (int cell = 0; cell < Cells * Cells; ++cell) chunks.push_back(AddChunk(role, job, folder, tile, cell));
  const Json bounds = Box(tile.MinX(), tile.MinY(), tile.Size, Lowest, Highest);
  // Comes before the streaming file, which contains this file's record.
  const FileRecord region = role.AddFile(job, folder + "region.json",
                                         Json::Object({{"schema_version", 1}, {"terrain_bounds", bounds}}).Text());
  role.AddFile(job, folder + "region-streaming.json",
               Json::Object({{"schema_version", 1}, {"region_index", region}, {"chunks", Json::List(chunks)}}).Text());
  // The hash is that of the name, since no source package is read here. The maximum equals the
  // minimum plus the size, where a neighbour would begin, hence exclusive.
  return Json::Object({{"job_id", job.id},
                       {"source_package", name + ".unr"},
                       {"source_sha256", Sha256(name)},
                       {"status", "converted"},
                       {"tile_x", tile.x},
                       {"tile_y", tile.y},
                       {"server_min_xy", Json::List({tile.MinX(), tile.MinY()})},
                       {"server_max_xy", Json::List({tile.MinX() + tile.Size, tile.MinY() + tile.Size})},
                       {"bounds_max_exclusive", true}});
}

void MakeBareLand(const std::filesystem::path& folder) {
  JobFolder role(folder);
  std::vector<Json> locations;
  for (const sample::Tile& tile : sample::Tiles) locations.push_back(AddRegion(role, tile));
  const Json index = Json::Object({{"schema_version", 1},
                                   {"tile_size", sample::Tile::Size},
                                   {"coordinate_system", "orvessa-server"},
                                   {"tile_offset", Json::List({20, 18})},
                                   {"locations", Json::List(locations)}});
  // Written after the loop because it needs every tile's entry; Finish follows the last added
  // file.
  role.AddFile(role.AddJob("world-location-index", "world-index"), "world-location-index.json", index.Text());
  role.Finish();
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakeBareLand); }
