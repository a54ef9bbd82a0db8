// make_land FOLDER: a part of the role "world". A folder named like a tile, "22_22", gets that region; any other the
// index of all four.
#include "land/chunk_writer.h"
#include "land/pack_writer.h"
#include "modelling/output.h"

namespace modelling::land {
namespace {

std::string NameOf(const sample::Tile& tile) { return std::to_string(tile.x) + "_" + std::to_string(tile.y); }
// The index refers to a region by this id, so AddRegion and AddIndex both take it from here.
std::string JobOf(const sample::Tile& tile) { return "world-" + std::to_string(tile.x) + "-" + std::to_string(tile.y); }

// Writes the chunks of one tile and, if the tile is packed, its pack and the manifest, all under
// one job.
void AddRegion(JobFolder& role, const sample::Tile& tile) {
  Job& job = role.AddJob(JobOf(tile), "maps");
  const std::string folder = "maps/" + job.id + "/" + NameOf(tile);
  const TileModel model(tile);
  WriteChunks(model, role, job, folder);
  if (!tile.packed) return;
  // The pack goes first, because the manifest lists the record that AddFile returns for it.
  const FileRecord pack = role.AddFile(job, folder + "/pack/region.ovr", WritePack(model));
  role.AddFile(job, folder + "/pack/pack.json",
               Json::Object({{"schema_version", 1}, {"region_path", folder}, {"files", Json::List({pack})}}).Text());
}

void AddIndex(JobFolder& role) {
  std::vector<Json> locations;
  for (const sample::Tile& tile : sample::Tiles) {
    // The upper bounds are exclusive: a point at MinX + Size belongs to the next tile, so that
    // neighbours share an edge without both holding it.
    locations.push_back(Json::Object({{"job_id", JobOf(tile)},
                                      {"source_package", NameOf(tile) + ".unr"},
                                      {"source_sha256", Sha256(NameOf(tile))},
                                      {"status", "converted"},
                                      {"tile_x", tile.x},
                                      {"tile_y", tile.y},
                                      {"server_min_xy", Json::List({tile.MinX(), tile.MinY()})},
                                      {"server_max_xy", Json::List({tile.MinX() + tile.Size, tile.MinY() + tile.Size})},
                                      {"bounds_max_exclusive", true}}));
  }
  const Json index = Json::Object({{"schema_version", 1},
                                   {"tile_size", sample::Tile::Size},
                                   {"coordinate_system", "orvessa-server"},
                                   {"tile_offset", Json::List({20, 18})},
                                   {"locations", Json::List(locations)}});
  role.AddFile(role.AddJob("world-location-index", "world-index"), "world-location-index.json", index.Text());
}

void MakeLand(const std::filesystem::path& folder) {
  JobFolder role(folder);
  // The last name of the folder is compared whole: "22_22" finds the tile with x 22 and y 22 if
  // there is one, while a name such as "world" finds none and leads to the index.
  const auto tile = std::ranges::find(sample::Tiles, folder.filename().string(), NameOf);
  tile != sample::Tiles.end() ? AddRegion(role, *tile) : AddIndex(role);
  // Comes last, when the jobs and their files have been added.
  role.Finish();
}

}  // namespace
}  // namespace modelling::land

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::land::MakeLand); }
