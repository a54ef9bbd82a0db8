/*
 * Works out the fog's colour and reach for each frame, and with them how far the camera needs to
 * draw. Tick passes one Fog through a chain: the blend between tiles, the limits of draw distance
 * and blizzard, then water and weather. Apply hands the result to the weather, the renderer and
 * the shaders, and the first Apply also installs the fog's own sky material. Disable undoes this
 * and forgets the tile, so the next Tick starts without a blend.
 */
#include "world/sky/world_distance_fog.h"

#include "world/materials/world_shaders.h"
#include "world/sky/world_sky.h"
#include "world/water/water_zones.h"
#include "world/weather/world_weather.h"

namespace orvessa {
namespace {

using glm::mix;

const PropertyId HorizonId("_OVSkyHorizon"), ZenithId("_OVSkyZenith");
constexpr float BlendSeconds = 1, ClearShare = 0.8f, BlizzardVisibility = 45;
constexpr Vec3 UnderwaterColor{0.05f, 0.2f, 0.24f};
constexpr float UnderwaterEnd = 9, UnderwaterBlendSeconds = 0.3f;

Fog Mixed(const Fog& a, const Fog& b, float share) {
  return {mix(a.color, b.color, share), std::lerp(a.start, b.start, share), std::lerp(a.end, b.end, share)};
}

}  // namespace

WorldDistanceFog::WorldDistanceFog(Drawing& drawing, WorldSky& sky, WorldWeather& weather)
    : drawing(drawing), sky(sky), weather(weather) {}

float WorldDistanceFog::Tick(Vec3 focus, float seconds, float drawDistance, std::optional<Vec3> eye) {
  Fog fog = Blend(TileAt(focus), seconds);
  streamingFarClip = std::min(to.end, drawDistance);
  fog.end = std::min(fog.end, drawDistance);
  // A blizzard only ever shortens the view: with an end of 120 and a blizzard of 0.5 it becomes
  // 82.5.
  fog.end = std::lerp(fog.end, std::min(fog.end, BlizzardVisibility), weather.State().blizzard);
  const float latest = ClearShare * fog.end;
  // With an end of 100 the fog begins at 80 at the latest. Full haze keeps an earlier start of the
  // zone, and no haze always gives 80, which leaves just enough fog to hide the edge.
  fog.start = std::lerp(latest, std::min(fog.start, latest), std::clamp(hazeStrength, 0.0f, 1.0f));
  fog = InWeather(UnderWater(fog, eye, seconds));
  Apply(fog);
  return fog.end;
}

Fog WorldDistanceFog::Blend(int tile, float seconds) {
  if (tile != currentTile) {
    to = zones.For(tile);
    // Starts from the fog as it is now, not from the old tile's own, so that crossing another
    // border in the middle of a blend causes no jump. The first tile has nothing to blend from.
    from = currentTile ? current : to;
    blend = 0;
    currentTile = tile;
  }
  blend = std::min(1.0f, blend + seconds / BlendSeconds);
  return current = Mixed(from, to, glm::smoothstep(0.0f, 1.0f, blend));
}

Fog WorldDistanceFog::UnderWater(Fog fog, std::optional<Vec3> eye, float seconds) {
  const std::optional<float> level = eye ? WaterZones::Surface(*eye) : std::nullopt;
  // Without an eye or a water surface there is no level, and the share moves back to 0. A full
  // change takes 0.3 seconds in either direction.
  underwater = MoveTowards(underwater, level && eye->y < *level, seconds / UnderwaterBlendSeconds);
  return Mixed(fog, {mix(UnderwaterColor, fog.color, 0.15f), 0, std::min(fog.end, UnderwaterEnd)}, underwater);
}

// Clouds make the fog grey and bring it nearer; a blizzard makes it white.
Fog WorldDistanceFog::InWeather(Fog fog) const {
  const WeatherState& now = weather.State();
  // Overcast gates the blizzard's effects here too.
  if (now.overcast <= 0) return fog;
  // Measured before any tinting, so both tints follow the brightness of the original fog and the
  // first does not influence the second.
  const float grey = Luma(fog.color);
  // A start of 20 moves to 7 under full overcast, and to 1 in a full blizzard.
  fog.start = std::lerp(fog.start * std::lerp(1.0f, 0.35f, now.overcast), 1.0f, now.blizzard);
  fog.color = mix(fog.color, Vec3(0.86f, 0.9f, 0.97f) * grey * (now.snowing ? 1.12f : 0.88f), 0.75f * now.overcast);
  fog.color = mix(fog.color, Vec3(0.93f, 0.96f, 1) * std::clamp(1.6f * grey, 0.3f, 0.93f), 0.9f * now.blizzard);
  return fog;
}

void WorldDistanceFog::Activate() {
  active = true;
  previousSky = drawing.surroundings.sky;
  // The material survives Disable, so the shader is looked up again only if there was none before.
  // Without it the previous sky stays in place.
  if (Shader* shader = material ? nullptr : shading::UsableShader("Mobile/FogSky"))
    material = Material::Create(*shader, "OV fog sky");
  if (material) drawing.surroundings.sky = material;
  sky.Configure(material.Get());
}

void WorldDistanceFog::Apply(const Fog& fog) {
  if (!active) Activate();
  const Vec3 horizon = fog.color * sky.FogTint(), zenith = sky.Zenith(fog.color);
  weather.SetSky(horizon, zenith);
  drawing.surroundings.fog = {
      .on = true, .color = Shade(fog.color * sky.WorldFogTint()), .start = fog.start, .end = fog.end};
  // Used by all shaders, so that distant objects fade into exactly the sky. Under water there is no sky to fade into.
  drawing.globals.Set(HorizonId, Shade(horizon, underwater));
  drawing.globals.Set(ZenithId, Shade(zenith));
}

void WorldDistanceFog::Disable() {
  // Makes repeated calls harmless, including the one from the destructor.
  if (!std::exchange(active, false)) return;
  currentTile.reset();
  underwater = 0;
  Surroundings& around = drawing.surroundings;
  around.fog.on = false;
  // Restores the old sky only while ours is still set, so as not to replace one that somebody else
  // has put there since.
  if (material && around.sky.Get() == material.Get()) around.sky = previousSky;
}

}  // namespace orvessa
