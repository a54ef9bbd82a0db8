/*
 * Writes a folder of content jobs that describe level ground in square regions. The two public
 * functions only choose tiles; WriteLand turns each into a job through AddTile, collects the
 * location entries that come back, and adds the index of them before it finishes the folder.
 * AddTile works out each chunk's place once and uses it for the model, the catalog entry and the
 * pack cell, which keeps the three in agreement. Places are in the engine's space until they are
 * written as JSON, where x changes sign.
 */
#include "small_land.h"

#include "modelling/job_folder.h"
#include "modelling/output.h"

namespace {

using namespace modelling;

// A tile is the same square in server units and in metres, 100 units to the metre; the two
// constants have to change together.
constexpr int TileUnits = 32768;
constexpr double TileMetres = 327.68;

enum class Pack { None, Sound, Damaged };
struct Tile {
  int x, y, chunksInRow;
  Pack pack = Pack::None;
};

// Appends the values' bytes as they lie in memory, without padding between them. The type of each
// argument sets its width: 0u takes four bytes, uint64_t{0} eight.
template <class... Values>
std::string Raw(const Values&... values) {
  std::string bytes;
  (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
  return bytes;
}

// A file "region.ovr" without anything to see: at each corner a cell, all with the same floor.
std::string PackOf(const std::vector<std::pair<std::string, Vec3>>& cells, float side) {
  std::string names, rows = Raw(uint32_t(cells.size()));
  for (const auto& [name, corner] : cells) {
    // names.size() is read before the name is appended, so it is the name's offset. With c0_0 and
    // c1_0 the offsets are 0 and 4, and the length is 4 for both.
    rows += Raw(uint32_t(names.size()), uint32_t(name.size()), corner, 0u, 0u, 0u, 1u);
    names += name;
  }
  // DATA holds four corners and then six indices, so the indices begin after four Vec3. GRND
  // refers to them by this offset; the corners are relative to a cell's own corner.
  constexpr uint64_t IndicesAt = 4 * sizeof(Vec3);
  const std::string none = Raw(0u);
  const std::pair<std::string_view, std::string> sections[] = {
      {"STRS", names},
      {"CELL", rows},
      {"GRND", Raw(1u, 4u, 6u, uint64_t{0}, IndicesAt)},
      {"MESH", none},
      {"OBJS", none},
      {"TMAT", none},
      {"TEXA", none},
      {"MATL", none},
      {"DATA", Raw(Vec3(0), Vec3(0, 0, side), Vec3(side, 0, side), Vec3(side, 0, 0), 0u, 1u, 2u, 0u, 2u, 3u)}};
  // Name 4, zero 4, offset 8 and size 8 bytes. This must match what the loop appends, or every
  // offset is wrong.
  constexpr size_t EntryBytes = 24;
  std::string file = "OVRP" + Raw(2u, uint32_t(std::size(sections)), 0u), bulk;
  const size_t start = file.size() + std::size(sections) * EntryBytes;
  for (const auto& [name, bytes] : sections) {
    // Offsets count from the start of the file. The header takes 16 bytes and the nine entries
    // 216, so the first section is at 232.
    file.append(name) += Raw(0u, uint64_t(start + bulk.size()), uint64_t(bytes.size()));
    bulk += bytes;
  }
  return file + bulk;
}

// Two triangles make a rectangle at height 0, from z 0 to depth, in the chunk's own space.
void AddFloor(Shape& shape, float fromX, float toX, float depth) {
  const auto corner = [](float x, float z) { return Corner{{x, 0, z}, Vec3(0.2f), {}, {}}; };
  shape.push_back({{corner(fromX, 0), corner(fromX, depth), corner(toX, depth)}, {0, 1, 0}});
  shape.push_back({{corner(fromX, 0), corner(toX, depth), corner(toX, 0)}, {0, 1, 0}});
}

// Files have x the other way round.
Json Box(double x, double z, double side) {
  // Negating x swaps the ends: a chunk from x -327.68 to -286.72 gets min 286.72 and max 327.68.
  return Json::Object({{"min", Json::List({-x - side, 0, z})}, {"max", Json::List({-x, 0, z + side})}});
}

Json AddTile(JobFolder& land, const Tile& tile) {
  const auto [tileX, tileY, chunksInRow, pack] = tile;
  const std::string name = std::to_string(tileX) + '-' + std::to_string(tileY), id = "world-" + name;
  const std::string place = "maps/" + id + '/' + name, folder = place + '/';
  Job& job = land.AddJob(id, "maps");
  // Tile x grows towards lower engine x: tile 20 starts at -327.68, tile 21 at -655.36. Tile y 18
  // starts at z 0.
  const double west = (19 - tileX) * TileMetres, north = (tileY - 18) * TileMetres, side = TileMetres / chunksInRow;
  std::vector<Json> chunks;
  std::vector<std::pair<std::string, Vec3>> corners;
  for (int i = 0; i < chunksInRow * chunksInRow; ++i) {
    const int column = i % chunksInRow, row = i / chunksInRow;
    const std::string chunk = 'c' + std::to_string(column) + '_' + std::to_string(row);
    const double x = west + column * side, z = north + row * side;
    corners.emplace_back(chunk, Vec3(x, 0, z));
    Shape floor;
    if (id == "world-20-18" && chunk == "c7_0") {
      // x is -40.96 here, so the strips run from 0 to 10.91 and from 11.01 to 30.96, with the
      // crack between them. Two strips also give this chunk twice the triangles of the others.
      AddFloor(floor, 0, float(-30.05 - x), float(side));
      AddFloor(floor, float(-29.95 - x), float(-10 - x), float(side));
    } else {
      // Reaches 1 cm over the neighbours at lower x and higher z, so that rounding leaves no seam
      // between chunks.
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
  if (pack != Pack::None) {
    // The pack also has a cell that no chunk in the catalog answers to.
    corners.emplace(corners.begin(), "not-in-the-catalog", corners.front().second);
    const std::string sound = PackOf(corners, float(side) + 0.01f);
    // A damaged pack has a few bytes of text in place of the region, and pack.json lists the
    // record of that same file.
    const FileRecord file = land.AddFile(job, folder + "pack/region.ovr", pack == Pack::Sound ? sound : "damaged");
    land.AddFile(job, folder + "pack/pack.json",
                 Json::Object({{"schema_version", 1}, {"region_path", place}, {"files", Json::List({file})}}).Text());
  }

  // In server units x grows with the tile number, and tile 20, 18 starts at 0, 0. The maximum is
  // exclusive, so a place on a border belongs to one tile only.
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

void WriteLand(const std::filesystem::path& folder, const std::vector<Tile>& tiles) {
  JobFolder land(folder);
  std::vector<Json> locations;
  for (const Tile& tile : tiles) locations.push_back(AddTile(land, tile));
  const Json index = Json::Object({{"schema_version", 1},
                                   {"tile_size", TileUnits},
                                   {"coordinate_system", "orvessa-server"},
                                   {"tile_offset", Json::List({20, 18})},
                                   {"locations", Json::List(locations)}});
  // The tile_offset above has to agree with the 20 and 18 that AddTile subtracts.
  land.AddFile(land.AddJob("world-location-index", "world-index"), "world-location-index.json", index.Text());
  land.Finish();
}

}  // namespace

void WriteSmallLand(const std::filesystem::path& folder) {
  WriteLand(folder, {{20, 18, 8}, {21, 18, 8}, {20, 10, 2}, {20, 12, 1}});
}

void WriteWideLand(const std::filesystem::path& folder) {
  // o: a pack, x: a damaged one.
  constexpr const char* Packs[WideLandSide] = {".oooo", ".oooo", ".o.oo", ".oooo", ".xooo"};
  std::vector<Tile> tiles;
  // Rows of Packs are y and letters are x: the x in the last row is tile 21, 22.
  for (int y = 0; y < WideLandSide; ++y)
    for (int x = 0; x < WideLandSide; ++x)
      tiles.push_back({20 + x, 18 + y, 3,
                       Packs[y][x] == 'o'   ? Pack::Sound
                       : Packs[y][x] == 'x' ? Pack::Damaged
                                            : Pack::None});
  WriteLand(folder, tiles);
}
