/*
 * Writes the source folders of a tiny game through the same role writers that the build uses:
 * models, world, catalog and user interface. Write empties the site's source folder first and then
 * fills one subfolder for each role. One crate with one small picture serves every model and
 * chunk, so their textures have the same content and can be shared.
 */
#include "small_game.h"

#include "game_data/atlas_writer.h"
#include "game_data/catalog_writer.h"
#include "modelling/carver.h"
#include "modelling/models_role.h"
#include "runtime/json.h"
#include "world/regions/world_location_catalog.h"

namespace orvessa {
namespace {

// Two by two pixels of four bytes each, hence 16 bytes.
const auto Checks = std::make_shared<const modelling::Raster>(2, 2, std::vector<std::uint8_t>(16, 200));

modelling::Scene Crate() {
  modelling::Carver carver;
  carver.Box({}, {1, 1, 1});
  modelling::Scene scene{.name = "crate"};
  const modelling::Finish finish{.color = modelling::Finish::Color::Picture, .picture = Checks};
  scene.nodes.push_back({.name = "crate", .mesh = scene.AddMesh({"crate", {{carver.shape, finish}}})});
  return scene;
}

void WriteModels(const FilePath& folder) {
  modelling::ModelsRole role(folder);
  role.AddModel("weapon-1", Crate());
  role.BindWeapon(SmallGame::Sword, "weapon-1", "Dual");
  role.BindArmor(SmallGame::Coat, 10, "melf", {{role.AddArmorModel("coat", Crate()), "set.coat", "u"}});
  role.AddNpcModel("npc-wolf", Crate());
  role.BindNpc({.npcId = SmallGame::Wolf, .job = "npc-wolf"});
  role.Finish();
}

void WriteWorld(const SmallGame& game, const FilePath& folder) {
  modelling::JobFolder role(folder);
  WorldLocationManifest index{1, WorldTile::Size, WorldLocationCatalog::CoordinateSystem, {20, 18}};
  for (const int x : {21, 22}) {
    // Tile 22 is the town, which gets a pack, and tile 21 is the wood, which has only its chunk.
    const std::string id = Concat("world-", x, "-22"), region = x == 22 ? SmallGame::Town : SmallGame::Wood;
    modelling::Job& job = role.AddJob(id, "maps");
    role.AddFile(job, region + "/region.json", "{}");
    role.AddModel(job, region + "/chunk.glb", Crate());
    if (x == 22) {
      role.AddFile(job, region + "/pack/pack.json", "{ }");
      // The seed changes only these bytes, which is enough for a new world release with the same
      // files.
      role.AddFile(job, region + "/pack/region.ovr", AsText(support::Noise(50'000, game.groundSeed)));
      if (game.secondPack) role.AddFile(job, region + "/more/pack/pack.json", "{ }");
    }
    // The index starts at tile 20, 18. Tile 21, 22 therefore begins at 1 × 32768 = 32768 west and
    // 4 × 32768 = 131072 north.
    const double west = (x - 20) * 32768.0, north = 4 * 32768.0;
    index.locations.push_back(
        {id, "map.unr", std::string(64, 'a'), "converted", x, 22, {west, north}, {west + 32768, north + 32768}, true});
  }
  role.AddFile(role.AddJob(game.indexJob, "world-index"), game.indexFile, ToJson(index));
  role.Finish();
}

}  // namespace

void SmallGame::Write(const support::ContentSite& site) const {
  // Files of the game written before must not remain, or they would be published with this one.
  DeleteTree(site.source);
  WriteModels(site.source / "models");
  WriteWorld(*this, site.source / "world");
  const modelling::CatalogRow rows[] = {{"item", "en", Coat, 0, "Coat"}, {"item", "ru", Coat, 0, itemName}};
  modelling::WriteCatalogRole(site.source / "catalog", rows);
  const modelling::AtlasPage pages[] = {{*Checks, {{"coat", 0, 0, 2}}}};
  modelling::WriteUiRole(site.source / "ui", pages);
}

}  // namespace orvessa
