/*
 * Draws one mesh of quads whose box, centre, time, fall and colour reach the shader as values, so
 * the mesh itself stays unchanged from frame to frame. DrawRain fills the globals for rain or snow
 * and draws with the matching layer; if the snow shader is unavailable, the rain layer draws with
 * the snow's values. In a blizzard DrawDrift draws the same mesh again in a low box.
 */
#include "world/weather/precipitation.h"

#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "world/weather/weather_dice.h"

namespace orvessa {
namespace {

const PropertyId BoxId("_OVRainBox"), CenterId("_OVRainCenter"), FallId("_OVRainFall"), ColorId("_OVRainColor");
constexpr Vec3 Box{20, 14, 20}, DriftBox{18, 1.6f, 18};
constexpr float BoxAhead = 6, FallSpeed = 9.5f, StreakSeconds = 0.085f, SnowFallSpeed = 1.1f, FlakeRadius = 0.028f;
constexpr double TimeWrap = 600;
constexpr std::uint32_t DropSeed = 7;

}  // namespace

MeshData BuildQuads(int count, std::uint32_t seed, std::string name) {
  SkyDice dice{seed};
  std::vector<Vec3> seeds;
  std::vector<Vec4> corners;
  for (int i = 0; i < count; ++i) {
    seeds.insert(seeds.end(), 4, Vec3{dice.Next(), dice.Next(), dice.Next()});
    // The rank is the middle of the quad's share of the range, so it is spread evenly: four quads
    // get 0.125, 0.375, 0.625 and 0.875.
    const float rank = (float(i) + 0.5f) / float(count), luck = dice.Next();
    for (const Vec2& corner : {Vec2(-1, 0), Vec2(1, 0), Vec2(1, 1), Vec2(-1, 1)})
      corners.emplace_back(corner, rank, luck);
  }
  MeshData data;
  data.name = std::move(name);
  data.Write(Attribute::Position, seeds);
  data.Write(Attribute::Uv0, corners);
  AddQuadIndices(data);
  return data;
}

Vec3 GroundAhead(const Camera& camera, float metres) {
  const Vec3 flat = camera.Owner().Forward() * Vec3(1, 0, 1);
  // Too short a vector has no reliable direction. The limit on the squared length is met within
  // about 0.6 degrees of straight up or down.
  return glm::dot(flat, flat) > 0.0001f ? Unit(flat) * metres : Vec3(0);
}

Precipitation::Precipitation(Drawing& drawing)
    : drawing(drawing),
      rain("OV rain", "Mobile/Rain", "OVWeather rain shader unavailable"),
      snow("OV snow", "Mobile/Snow", "OVWeather snow shader unavailable; snow drawn as rain") {}

// The rain layer is required for snow too, since it is the fallback. A change of quality changes
// the count, and with it the mesh: 1800 drops need 7200 vertices.
bool Precipitation::EnsureMesh(int drops) {
  if (!rain.Ensure()) return false;
  if (!mesh || int(mesh->VertexCount()) != 4 * drops)
    mesh = Mesh::Create(BuildQuads(drops, DropSeed, "OV rain"), false);
  return true;
}

void Precipitation::DrawRain(const WeatherState& weather, Camera& camera, Vec3 focus, WeatherQuality quality,
                             double now) {
  const bool full = quality == WeatherQuality::Full;
  const float amount = weather.rain * weather.cover;
  if (amount < 0.01f || !EnsureMesh(full ? FullDrops : SimpleDrops)) return;

  Values& globals = drawing.globals;
  globals.Set(BoxId, Vec4(Box, amount));
  // The time is wrapped while still a double, because a float would grow too coarse for smooth
  // motion as it rises.
  globals.Set(CenterId, Vec4(camera.Owner().Position() + camera.Owner().Forward() * BoxAhead, Repeat(now, TimeWrap)));
  const Vec3 fog = Rgb(drawing.surroundings.fog.color);
  Color color;
  if (weather.snowing) {
    const Vec2 blown = weather.wind * (0.5f + 0.5f * weather.blizzard);
    const float heavier = 1 + 0.5f * weather.blizzard;
    // The last component is the flake's size here, but the streak's duration for rain. A full
    // blizzard makes heavier 1.5, so flakes fall at 1.65 and have a radius of 0.042.
    globals.Set(FallId, Vec4(blown.x, -SnowFallSpeed * heavier, blown.y, FlakeRadius * heavier));
    color = Shade(glm::mix(fog, Vec3(1), 0.85f), 0.7f + 0.2f * weather.rain);
  } else {
    globals.Set(FallId, Vec4(weather.wind.x, -FallSpeed, weather.wind.y, StreakSeconds));
    color = Shade(glm::mix(fog, Vec3(1), 0.7f) + 0.6f * weather.flash, 0.45f + 0.25f * weather.rain);
  }
  globals.Set(ColorId, color);

  const bool flakes = weather.snowing && snow.Ensure();
  (flakes ? snow : rain).Draw(drawing, *mesh, &camera);
  if (flakes && weather.blizzard > 0.05f) DrawDrift(weather, camera, focus, full ? 0.45f : 0.25f, color, now);
}

void Precipitation::DrawDrift(const WeatherState& weather, Camera& camera, Vec3 focus, float share, Color color,
                              double now) {
  // Raised by half its height, so the bottom of the box lies at the height of the focus.
  const Vec3 centre = focus + GroundAhead(camera, 5) + Vec3(0, DriftBox.y / 2, 0);
  color.a *= 0.9f * weather.blizzard;
  // A block of its own leaves the globals with the values of the main box.
  driftBlock.Set(BoxId, Vec4(DriftBox, share * weather.blizzard * weather.cover));
  driftBlock.Set(CenterId, Vec4(centre, Repeat(1.7 * now, TimeWrap)));
  driftBlock.Set(FallId, Vec4(1.3f * weather.wind.x, -0.25f, 1.3f * weather.wind.y, 0.7f * FlakeRadius));
  driftBlock.Set(ColorId, color);
  snow.Draw(drawing, *mesh, &camera, &driftBlock);
}

}  // namespace orvessa
