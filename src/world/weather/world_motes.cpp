/*
 * Draws floating specks of two looks from one shared mesh. Choose picks a look from roof, rain,
 * snow and night, Fade carries the shown mode and amount towards it, and Draw turns these into
 * shader values, which must be set before the layer draws.
 */
#include "world/weather/world_motes.h"

#include "world/weather/precipitation.h"

namespace orvessa {
namespace {

struct Look {
  int count;
  Vec3 box;
  float height, radius, wander, blink, rise;
  Vec3 color;
  float brightness;
};
constexpr Look Dust{220, {18, 7, 18}, 2.2f, 0.022f, 0.7f, 0, 0.05f, {1, 0.9f, 0.68f}, 0.34f};
constexpr Look Cellar{160, {14, 5, 14}, 1.8f, 0.02f, 0.5f, 0, 0.02f, {0.82f, 0.8f, 0.74f}, 0.22f};

const PropertyId BoxId("_OVMoteBox"), CenterId("_OVMoteCenter"), ParamsId("_OVMoteParams"), ColorId("_OVMoteColor");
// One mesh serves both looks, so it holds the larger number of specks.
constexpr int MeshCount = std::max(Dust.count, Cellar.count);
constexpr float FadeSeconds = 3, TimeWrap = 900, BoxAhead = 5;
constexpr std::uint32_t MoteSeed = 11;

}  // namespace

WorldMotes::WorldMotes(Drawing& drawing)
    : drawing(drawing), layer("OV motes", "Mobile/Motes", "OVMotes shader unavailable") {}

WorldMotes::Mode WorldMotes::Choose(const WeatherState& weather, float night) {
  if (weather.covered) return Mode::Cellar;
  return weather.rain > 0.05f || weather.snowCover > 0.3f || night >= 0.3f ? Mode::None : Mode::Dust;
}

void WorldMotes::Fade(Mode wanted, float seconds) {
  // The amount falls while the wanted mode differs, and Fade changes the mode only at 0. From full
  // Dust to full Cellar thus takes twice 3 seconds.
  amount = MoveTowards(amount, wanted == mode && mode != Mode::None ? 1 : 0, seconds / FadeSeconds);
  if (amount == 0) mode = wanted;
}

void WorldMotes::Draw(const WeatherState& weather, float night, Camera& camera, Vec3 focus, WeatherQuality quality,
                      double now) {
  if (mode == Mode::None || amount < 0.01f || !layer.Ensure()) return;
  if (!mesh) mesh = Mesh::Create(BuildQuads(MeshCount, MoteSeed, "OV motes"), false);
  const Look& look = mode == Mode::Dust ? Dust : Cellar;
  const int count = quality == WeatherQuality::Full ? look.count : look.count / 2;
  const float lit = mode == Mode::Dust ? (1 - 0.65f * weather.overcast) * (1 - night) : 1;
  Values& globals = drawing.globals;
  // The last value is the share of the mesh in use: Cellar at full amount and quality gives 160 /
  // 220, about 0.73.
  globals.Set(BoxId, Vec4(look.box, amount * float(count) / MeshCount));
  globals.Set(CenterId, Vec4(focus + GroundAhead(camera, BoxAhead) + Vec3(0, look.height, 0), Repeat(now, TimeWrap)));
  globals.Set(ParamsId, Vec4(look.radius, look.wander, look.blink, look.rise));
  globals.Set(ColorId, Shade(look.color * lit, look.brightness));
  layer.Draw(drawing, *mesh, &camera);
}

}  // namespace orvessa
