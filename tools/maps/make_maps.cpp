// make_maps FOLDER: the release "worldmap" of the sample game. A folder named "look" gets PNG files instead.
#include "land/tile_model.h"
#include "maps/plan_painter.h"
#include "maps/world_painter.h"
#include "modelling/output.h"

namespace modelling::maps {
namespace {

constexpr int AstcBlock = 6;

// Returns the manifest's entry for the picture. Only the last part of the folder's path decides
// the format; for "look" the entry is an empty Json, which MakeMaps lists like the others.
Json WriteImage(const std::filesystem::path& folder, const std::string& id, const Raster& picture) {
  if (folder.filename() == "look") {
    SaveFile(folder / (id + ".png"), EncodePng(picture.width, picture.height, picture.rgba));
    return {};
  }
  // The picture is turned over before the smaller levels are made, so that all of them share one
  // orientation. Their blocks are then joined in the chain's order with no separator, and "mips"
  // tells how many there are.
  const std::vector<Raster> levels = MipChain(UpsideDown(picture));
  std::string blocks;
  for (const Raster& level : levels) blocks += AstcBlocks(level);
  SaveFile(folder / id, blocks);
  return Json::Object({{"id", id},
                       {"width", picture.width},
                       {"height", picture.height},
                       {"mips", levels.size()},
                       {"block", AstcBlock},
                       {"blob", "@blob:" + id}});
}

void MakeMaps(const std::filesystem::path& folder) {
  std::vector<Json> images{WriteImage(folder, World.id, PaintWorld())};
  std::optional<land::TileModel> model;
  for (const Plan& plan : Plans) {
    // The result is dereferenced at once, so the origin of a plan's frame must lie on a tile.
    const sample::Tile& tile = *sample::TileAt(plan.frame.originX, plan.frame.originY);
    // Neighbouring plans on one tile share its model, as the two tower floors do. The test
    // compares addresses, so it needs TileModel to refer to the tile it was given and not to a
    // copy.
    if (!model || &model->tile != &tile) model.emplace(tile);
    images.push_back(WriteImage(folder, plan.frame.id, PaintPlan(plan, *model)));
  }
  SaveFile(folder / "manifest.json",
           Json::Object({{"schema_version", 1}, {"version", "@version"}, {"images", Json::List(images)}}).Text());
}

}  // namespace
}  // namespace modelling::maps

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::maps::MakeMaps); }
