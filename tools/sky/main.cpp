// make_sky_resources FOLDER: clouds, the faces of moon and giant, the fog of each tile, and where the lamps burn.
#include "modelling/base.h"
#include "modelling/json.h"
#include "modelling/painted_png.h"
#include "sample_game/items.h"
#include "sample_game/scenery.h"
#include "sample_world/props.h"

namespace modelling {
namespace {

namespace sample = orvessa::sample;

// Noise from 0 to 1 that tiles. It is flat within triangles, so whatever is cut from it has straight edges.
float Facets(Vec2 at, glm::ivec2 cells, uint32_t seed) {
  const Vec2 place = glm::fract(at) * Vec2(cells), within = glm::fract(place);
  const auto corner = [&](int x, int y) {
    const glm::ivec2 cell = (glm::ivec2(place) + glm::ivec2(x, y)) % cells;
    return Dice(seed * 7919 + cell.y * 131 + cell.x)();
  };
  const float low = std::min(within.x, within.y), high = std::max(within.x, within.y);
  return corner(0, 0) * (1 - high) + (within.x > within.y ? corner(1, 0) : corner(0, 1)) * (high - low) +
         corner(1, 1) * low;
}

Vec2 Sheared(Vec2 at) { return {at.x + at.y, at.y}; }

// Noise for the clouds. Red: their shape. Green: swellings along their edges. Blue: how many there are in each place.
Vec4 Clouds(Vec2 at) {
  const float heaps = 0.66f * Facets(at, {7, 7}, 1) + 0.34f * Facets(Sheared(at), {15, 15}, 2);
  return {0.5f + (heaps - 0.5f) * 1.55f, Facets(at, {24, 24}, 3), Facets(Sheared(at), {3, 3}, 4), 1};
}

Vec4 Cirrus(Vec2 at) { return {Vec3(0.65f * Facets(at, {3, 22}, 5) + 0.35f * Facets(at, {4, 5}, 6)), 1}; }

// Heights of the far and the near belt of clouds, all around the horizon.
Vec4 Belts(Vec2 at) {
  const auto height = [&](int heaps, uint32_t seed) {
    const Vec2 around(at.x, 0);
    return Facets(around, {heaps, 1}, seed) * (0.65f + 0.35f * Facets(around, {6 * heaps, 1}, seed + 1));
  };
  return {height(17, 7), height(11, 9), 0, 1};
}

Vec3 Shown(uint32_t color) { return Vec3(color >> 16 & 255, color >> 8 & 255, color & 255) / 255.0f; }

// Floes of ice, and darker seas between them.
Vec4 IceMoon(Vec2 at) {
  const float land = 0.65f * Facets(at, {9, 5}, 11) + 0.35f * Facets(Sheared(at), {22, 11}, 12);
  return {Shown(land < 0.36f ? 0x9db6c8 : land < 0.47f ? 0xb6cbd8 : land < 0.64f ? 0xd3e1e6 : 0xe9efea), 1};
}

Vec4 Giant(Vec2 at) {
  constexpr std::array Bands{0xb98f72, 0xd9b48a, 0xe8d0a8, 0xc58a62, 0xe3c49a, 0xeddcb8,
                             0xa86a50, 0xd9a27c, 0xe8d0a8, 0xbf9470, 0x9c8272};
  const float across = at.y + 0.035f * (Facets(at, {14, 9}, 13) - 0.5f) + 0.02f * Wave(3 * at.y);
  const bool eye = glm::length((at - Vec2(0.3f, 0.6f)) / Vec2(0.05f, 0.04f)) < 1;
  return {Shown(eye ? 0x8e4b3b : Bands[int(Saturate(across) * (2 * Bands.size() - 1)) % Bands.size()]), 1};
}

std::string ZoneFog() {
  std::vector<Json> tiles;
  for (const sample::Tile& tile : sample::Tiles) {
    const uint32_t color = tile.climate == sample::Climate::Warm   ? 0xe0c8a4
                           : tile.climate == sample::Climate::Cold ? 0xcdd6dc
                                                                   : 0xc9c6aa;
    const std::vector<int> channels{int(color >> 16), int(color >> 8 & 255), int(color & 255)};
    tiles.push_back(Json::Object({{"tile", std::to_string(tile.x) + "_" + std::to_string(tile.y)},
                                  {"color", Json::List(channels)},
                                  {"start", 600},
                                  {"end", 16000}}));
  }
  return Json::Object({{"schema_version", 1}, {"tiles", Json::List(tiles)}}).Text();
}

std::string Lamps() {
  std::vector<int> lamps;
  for (const sample::Thing& thing : sample::Things()) {
    // The flame's place is in the model's metres.
    const auto add = [&](Vec3 flame, int reach) {
      const Vec3 turned = Turn({0, float(thing.facing - sample::South), 0}) * flame * float(sample::UnitsInModelMetre);
      lamps.insert(lamps.end(), {int(thing.x - turned.x), int(thing.y + turned.z), int(thing.z + turned.y), reach});
    };
    if (thing.kind == sample::ThingKind::LampPost) add(LampPostFlame, 260);
    if (thing.kind == sample::ThingKind::Campfire) add({0, 1.2f, 0}, 320);
  }
  return Json::Object({{"lamps", Json::List(lamps)}, {"lanterns", Json::List(std::vector<int>{sample::item::Lantern})}})
      .Text();
}

void MakeSkyResources(const std::filesystem::path& folder) {
  const auto save = [&](const char* path, const std::string& bytes) { SaveFile(folder / "Mobile" / path, bytes); };
  save("SkyClouds.png", PaintedPng(512, 512, Clouds));
  save("SkyCirrus.png", PaintedPng(256, 256, Cirrus));
  save("SkyHorizon.png", PaintedPng(1024, 1, Belts));
  save("SkyBodies.png", PaintedPng(1024, 512, IceMoon));
  save("SkyGiant.png", PaintedPng(1024, 512, Giant));
  save("ZoneFog.json", ZoneFog());
  save("Lamps.json", Lamps());
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakeSkyResources); }
