// make_land_resources FOLDER: the pictures that the world's shaders ask for by name, and the table of its waters.
#include "modelling/base.h"
#include "modelling/json.h"
#include "modelling/painted_png.h"
#include "sample_game/terrain.h"

namespace modelling {
namespace {

namespace sample = orvessa::sample;

/// Random numbers for a stone of a mosaic that repeats: all calls for one stone return the same ones.
Dice StoneAt(Vec2 at, glm::ivec2 stones, uint32_t seed) {
  // The place is measured in stones, and the stone whose middle is nearest wins. Each cell holds
  // one middle, so the nine cells around the point are searched.
  const Vec2 place = at * Vec2(stones);
  float least = 9;
  uint32_t nearest = 0;
  for (int i = 0; i < 9; ++i) {
    // Distances use the real cell, but the numbers come from the wrapped one. A stone cut by the
    // left border is therefore the same as the one at the right, and the picture repeats without a
    // seam.
    const glm::ivec2 cell = glm::ivec2(place) + glm::ivec2(i % 3 - 1, i / 3 - 1), wrapped = (cell + stones) % stones;
    const uint32_t name = seed * 7919 + wrapped.y * 131 + wrapped.x;
    Dice dice(name);
    const float distance = glm::distance(place, Vec2(cell) + Vec2{dice(), dice()});
    if (distance < least) least = distance, nearest = name;
  }
  // Starts from a different seed than the one that placed the stone, so that its colour does not
  // depend on its position.
  return Dice(~nearest);
}

Vec4 Grey(float value) { return {Vec3(value), 1}; }

Vec4 Ripples(Vec2 at) {
  Dice dice = StoneAt(at, {14, 14}, 1);
  // One slope for the whole stone, which makes the water look faceted.
  return {dice(0.1f, 0.9f), dice(0.1f, 0.9f), 1, 1};
}

Vec4 Falling(Vec2 at) {
  // Fourteen stones across but three down give long upright streaks. One random number drives both
  // colour and opacity, so white streaks are also the densest.
  const float white = StoneAt(at, {14, 3}, 3)();
  return {glm::mix(Vec3(0.5f, 0.66f, 0.68f), Vec3(0.95f, 0.95f, 0.9f), white), Mix(0.62f, 0.95f, white)};
}

/// Eight pictures from the top down: three tongues that rise and sink in turn.
Vec4 Flames(Vec2 at) {
  constexpr int Frames = 8;
  // Time stands still within a picture and moves by an eighth between pictures. At y = 0.3, which
  // is 2.4 pictures down, time is 0.25 and the height above the picture's lower edge is 0.6.
  const float time = std::floor(at.y * Frames) / Frames, up = 1 - glm::fract(at.y * Frames);
  float inside = -1;
  for (int tongue = -1; tongue <= 1; ++tongue) {
    const float height = (tongue ? 0.6f : 0.85f) + 0.12f * Wave(time + tongue / 3.0f);
    // The sway grows with the height, so that the roots of the tongues stay in place.
    const float middle = 0.5f + 0.2f * tongue + 0.09f * up * Wave(up - time + tongue * 0.4f);
    inside = std::max(inside, 1 - up / height - std::abs(at.x - middle) / 0.26f);
  }
  // Bright in the core, darker towards the rim, and with a hard edge: opacity is either 0 or 1.
  return {inside > 0.45f ? Vec3(1, 0.88f, 0.5f) : Vec3(0.95f, 0.55f, 0.2f), inside > 0};
}

// Fades to nothing at a distance of 0.5, so the square border of the picture never shows.
Vec4 Halo(Vec2 at) { return {Vec3(1), std::pow(Saturate(1 - 2 * glm::distance(at, Vec2(0.5f))), 2.5f)}; }

// The painter copies its arguments, since it is called after this function has returned.
Painter Mosaic(Vec3 dark, Vec3 light, int stones, uint32_t seed) {
  return [=](Vec2 at) { return Vec4(glm::mix(dark, light, StoneAt(at, {stones, stones}, seed)()), 1); };
}

std::string WaterZones() {
  std::vector<int> boxes;
  for (const sample::WaterBox& box : {sample::Sea, sample::River})
    boxes.insert(boxes.end(), {box.minX, box.minY, box.maxX, box.maxY, box.minZ, box.maxZ});
  return Json::Object({{"schema_version", 1}, {"boxes", Json::List(boxes)}}).Text();
}

void MakeLandResources(const std::filesystem::path& folder) {
  const auto save = [&](const char* path, const std::string& bytes) { SaveFile(folder / "Mobile" / path, bytes); };
  save("WaterZones.json", WaterZones());
  save("TerrainDetail.png", PaintedPng(512, 512, Mosaic(Vec3(0.485f), Vec3(0.515f), 12, 4)));
  save("Water/WaterNormal.png", PaintedPng(256, 256, Ripples));
  save("Water/WaterFoam.png", PaintedPng(128, 128, Mosaic(Vec3(0), Vec3(0.9f), 12, 2)));
  save("WorldFx/Falling.png", PaintedPng(128, 128, Falling));
  // The height must stay Frames times the width to keep the pictures square.
  save("WorldFx/Flame@8.png", PaintedPng(64, 8 * 64, Flames));
  save("WorldFx/Halo.png", PaintedPng(64, 64, Halo));
  save("WorldMaterialFixes/Statue.png", PaintedPng(64, 64, Mosaic({0.5f, 0.53f, 0.5f}, {0.6f, 0.61f, 0.56f}, 6, 5)));
  save("WorldMaterialFixes/Sheen.png", PaintedPng(4, 32, [](Vec2 at) { return Grey(0.2f + 0.2f * Wave(at.y)); }));
  // A spike with its tip at y = 0: halfway down it is opaque from x = 0.25 to 0.75.
  save("WorldMaterialFixes/Spikes.png",
       PaintedPng(64, 64, [](Vec2 at) { return Vec4(0.72f, 0.58f, 0.28f, at.y > 2 * std::abs(at.x - 0.5f)); }));
  save("WorldMaterialFixes/Crystal.png",
       PaintedPng(4, 32, [](Vec2 at) { return Vec4(0.35f + 0.3f * at.y, 0.8f, 0.9f, 0.85f); }));
  save("WorldMaterialFixes/CrystalSheen.png", PaintedPng(32, 32, Mosaic(Vec3(0), {0.5f, 0.7f, 0.8f}, 4, 6)));
  save("WorldMaterialFixes/CrystalMask.png", PaintedPng(4, 32, [](Vec2 at) { return Grey(1 - at.y); }));
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakeLandResources); }
