/*
 * Carries the state of the sea from frame to frame and hands it to the water shader as global
 * values, while the same roughness drives the surf. Tick first settles roughness and wind, then
 * Integrate moves the wave offsets with them, and Push uploads the result. Offsets and phases are
 * accumulated rather than computed from the time, so new wind or roughness changes the speed of
 * the waves without making them jump. The first Tick builds the map of the water, and later ones
 * reuse it.
 */
#include "world/water/world_sea.h"

#include <numbers>

#include "engine/device/device.h"
#include "engine/engine.h"
#include "runtime/format.h"
#include "runtime/log.h"
#include "runtime/numbers.h"
#include "settings/sound/game_audio_settings.h"
#include "world/engine_position.h"
#include "world/sky/zone_fog.h"
#include "world/weather/weather_dice.h"
#include "world/weather/weather_sounds.h"
#include "world/weather/world_weather.h"

namespace orvessa {
namespace {

const PropertyId SeaId("_OVSea"), WindId("_OVSeaWind"), LayersId("_OVSeaLayers"), FineId("_OVSeaFine"),
    SwellId("_OVSeaSwell"), MapId("_OVSeaMap"), MapPlaceId("_OVSeaMapST");

// Rise and fall are the seconds for the whole range from 0 to 1: going from 0.2 to 0.6 takes 0.4 *
// 150 = 60 seconds, and going back 0.4 * 280 = 112.
constexpr float RiseSeconds = 150, FallSeconds = 280, PreviewSpeed = 12, LongestStep = 0.25f,
                WindDegreesPerSecond = 1.5f;
constexpr double SlotMinutes = 50, NearbySeconds = 0.5;
constexpr float OriginGrid = 64;
constexpr float RealScale = 3.9f, Gravity = 9.81f;  // the game's world is smaller than real life by this factor
constexpr Vec3 SwellK{0.3927f, 0.6283f, 0.9666f};   // wave numbers
constexpr float SwellScale = 0.045f, WaveScale = 0.16f, RippleScale = 0.52f, FoamAlong = 0.07f;

// Rotates the vector by the angle with this cosine and sine.
Vec2 Turned(Vec2 v, float cosine, float sine) { return {v.x * cosine - v.y * sine, v.x * sine + v.y * cosine}; }

float SlotValue(std::int64_t slot, std::uint32_t region) {
  const std::uint32_t hash = WeatherHash(std::uint32_t(slot), std::uint32_t(slot >> 32), region);
  const float kind = float(hash & 0xFFFF) / 65535, strength = float(hash >> 16) / 65535;
  return kind < 0.3f ? 0.07f * strength : kind < 0.78f ? 0.12f + 0.13f * strength : 0.3f + 0.15f * strength;
}

}  // namespace

WorldSea::WorldSea(Engine& engine, const WorldWeather& weather)
    : engine(engine),
      weather(weather),
      holder(SceneObject::Create("OV sea sound")),
      surf(*holder, "ov-surf", WeatherSounds::Surf, 0.25f) {}

void WorldSea::Tick(Vec3 focus, float seconds, double now) {
  if (!map) BuildMap();
  // Chosen once and kept until Disable, because a new origin would shift the waves. A focus at x =
  // 100 gives RoundEven(1.5625) * 64 = 128. Push dereferences it, so it must be set before.
  if (!origin) origin = Vec2(RoundEven(focus.x / OriginGrid), RoundEven(focus.z / OriginGrid)) * OriginGrid;
  seconds = std::min(seconds, LongestStep);
  const float target = preview >= 0 ? std::min(preview, 1.0f) : TargetRoughness(focus);
  roughness =
      MoveTowards(roughness, target,
                  seconds * (preview >= 0 ? PreviewSpeed : 1) / (target > roughness ? RiseSeconds : FallSeconds));
  TurnWind(focus, seconds);
  Integrate(seconds);
  if (now >= nextNearby) {
    nextNearby = now + NearbySeconds;
    nearby = map->ExposureAt(focus);
  }
  Push();
  const float gain = GameAudioSettings::Gain(GameAudioChannel::Ambience) * (weather.State().covered ? 0.35f : 1);
  surf.Follow(gain * nearby * (0.06f + 0.44f * roughness), 1.08f - 0.22f * roughness, seconds);
}

void WorldSea::BuildMap() {
  map = SeaMap::Of(WaterZones::Boxes());
  // With no water the map stays set but empty, so Tick doesn't build it again, and Push reports
  // the absent texture as 0 in the last component of SeaId.
  if (map->cells.empty()) return;
  const bool twoChannels = engine.device.facts.textures.contains(TextureFormat::RgHalf);
  std::vector<std::uint16_t> texels;
  for (const SeaMap::Cell& cell : map->cells) {
    texels.insert(texels.end(), {ToHalf(cell.exposure), ToHalf(cell.height)});
    if (!twoChannels) texels.insert(texels.end(), 2, 0);
  }
  mapTexture =
      Texture::Create({.name = "OV sea map",
                       .format = twoChannels ? TextureFormat::RgHalf : TextureFormat::RgbaHalf,
                       .width = map->width,
                       .height = map->height,
                       .linear = true},
                      {reinterpret_cast<const std::uint8_t*>(texels.data()), texels.size() * sizeof texels[0]});
  const glm::dvec2 size = glm::dvec2(map->width, map->height) * double(SeaMap::CellSize);
  engine.drawing.globals.Set(MapId, Ref<Texture>(mapTexture));
  // Scale in xy and offset in zw: position * scale + offset runs from 0 to 1 across the map. The
  // scale of x is negative because the server's x axis points the other way.
  engine.drawing.globals.Set(MapPlaceId, Vec4(-ServerUnitsInMetre / size.x, ServerUnitsInMetre / size.y,
                                              -map->minX / size.x, -map->minY / size.y));
  LogInfo(Format(Culture::Invariant(),
                 "[OVSea] sea map {0}x{1} bodies from {2} zones, sea level {3:0.00}, largest {4:0.0} tiles²",
                 map->width, map->height, WaterZones::Boxes().size(), map->seaLevel, map->largestTiles));
}

// Blends the values of two neighbouring slots; smoothstep flattens the curve at each slot's
// border, so the change has no kink there. 75 minutes after 1970, slots is 1.5, and the result is
// the mean of slots 1 and 2.
float WorldSea::FairWeather(UtcTicks utc, int tile) {
  const double slots = SecondsSince1970(utc) / 60 / SlotMinutes;
  const auto slot = TruncateTo<std::int64_t>(std::floor(slots));
  const std::uint32_t region = WorldClimate::BlockColumn(tile) * 37 + WorldClimate::BlockRow(tile);
  return std::lerp(SlotValue(slot, region), SlotValue(slot + 1, region),
                   glm::smoothstep(0.0f, 1.0f, float(slots - double(slot))));
}

float WorldSea::TargetRoughness(Vec3 focus) const {
  const float fair = FairWeather(weather.Now(), TileAt(focus));
  const WeatherState& now = weather.State();
  switch (now.active ? now.kind : WeatherKind::Clear) {
    case WeatherKind::Clear: break;
    case WeatherKind::Cloudy: return fair + 0.08f;
    case WeatherKind::Drizzle: return std::max(fair, 0.25f);
    case WeatherKind::Rain: return std::max(fair, 0.3f + 0.25f * now.rain);
    case WeatherKind::Downpour: return std::max(fair, 0.6f);
    case WeatherKind::Storm: return 0.78f + 0.22f * now.rain;
    case WeatherKind::LightSnow: return std::max(fair, 0.2f);
    case WeatherKind::Snow: return std::max(fair, 0.35f);
    case WeatherKind::Blizzard: return 0.7f + 0.3f * now.blizzard;
  }
  return fair;
}

void WorldSea::TurnWind(Vec3 focus, float seconds) {
  const Vec2 wanted = weather.State().active ? weather.State().wind : WindDirectionAt(TileAt(focus), weather.Now());
  const float most = glm::radians(WindDegreesPerSecond) * seconds;
  // The cross and dot products give the signed angle of the shorter turn, whatever the length of
  // the wanted vector. The limit of 1.5 degrees per second makes a quarter turn take 60 seconds.
  const float angle =
      std::clamp(std::atan2(wind.x * wanted.y - wind.y * wanted.x, glm::dot(wind, wanted)), -most, most);
  wind = glm::normalize(Turned(wind, std::cos(angle), std::sin(angle)));
}

// Each layer drifts at its own angle to the wind.
void WorldSea::Integrate(float seconds) {
  const auto drift = [&](Vec2& offset, float speed, Vec2 direction) {
    offset = glm::fract(offset - speed * seconds * direction);
  };
  drift(swellOffset, SwellScale * (0.11f + 0.49f * roughness), Turned(wind, 0.94f, 0.34f));
  drift(waveOffset, WaveScale * (0.13f + 0.62f * roughness), Turned(Turned(wind, 0.93969f, 0.34202f), 0.62f, -0.78f));
  drift(rippleOffset, RippleScale * (0.05f + 0.27f * Chop()), Turned(wind, 0.90631f, -0.42262f));
  // In deep water the frequency is the root of gravity times wave number, so longer waves have
  // longer periods. The first gets sqrt(0.3927 * 9.81 / 3.9) = 0.99 radians per second, a period
  // of about 6.3 seconds.
  const Vec3 frequency = glm::sqrt(SwellK * Gravity / RealScale);
  swellPhase = glm::mod(swellPhase - frequency * seconds, 2 * std::numbers::pi_v<float>);
  // Frequency divided by wave number is the speed of the first swell wave; the foam moves at 90%
  // of it.
  foamOffset = glm::fract(foamOffset - 0.9f * FoamAlong * frequency.x / SwellK.x * seconds);
}

void WorldSea::Push() {
  Values& globals = engine.drawing.globals;
  globals.Set(SeaId, Vec4(roughness, Chop(), 0, mapTexture ? 1 : 0));
  globals.Set(WindId, Vec4(wind, foamOffset, 0));
  globals.Set(LayersId, Vec4(swellOffset, waveOffset));
  globals.Set(FineId, Vec4(rippleOffset, *origin));
  globals.Set(SwellId, Vec4(swellPhase, 0));
}

// The origin doubles as the mark of a running sea, so repeated calls return at once. Roughness,
// wind and offsets are left alone.
void WorldSea::Disable() {
  if (!std::exchange(origin, std::nullopt)) return;
  engine.drawing.globals.Set(SeaId, Vec4(0));
  surf.Stop();
}

}  // namespace orvessa
