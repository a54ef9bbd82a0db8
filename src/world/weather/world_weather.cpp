/*
 * Runs the weather around the player: it picks a source, eases the shown state towards it and
 * passes the result to light, shaders, rain and sound. Tick fixes the order: Schedule sets the
 * targets, Ease and ProbeCover change the state, and lightning, UpdateLight, PushGlobals, the rain
 * and the voice then read it, so that they agree within a frame. Disable clears the amounts and
 * targets, so that the next active Tick schedules anew.
 */
#include "world/weather/world_weather.h"

#include "engine/render/camera.h"
#include "measure/perf_flags.h"
#include "world/sky/zone_fog.h"
#include "world/weather/roof_probe.h"

namespace orvessa {
namespace {

const PropertyId WetId("_OVWet"), WetSkyId("_OVWetSky"), StormId("_OVStorm"), BoltId("_OVBolt"), SnowId("_OVSnow");

// Seconds that each value takes from 0 to 1.
constexpr float RampSeconds = 90, BlizzardRampSeconds = 40, OvercastSeconds = 60, WetSeconds = 70, DrySeconds = 240;
constexpr float CoverFadeSeconds = 0.8f, PreviewSpeed = 12;
constexpr double ScheduleSeconds = 1, ProbeSeconds = 0.4;
constexpr float ServerStepMinutes = 5, ReplayAfterMinutes = 30;
constexpr float BlizzardWind = 8, LightStep = 0.01f;

const WorldWeather::Preview& PreviewAt(int index) {
  return WorldWeather::Previews[std::min<std::size_t>(index, WorldWeather::Previews.size() - 1)];
}

}  // namespace

// A day adds 1440 * 0.25 = 360 degrees, so the direction does not jump at midnight. Place 1 at
// 06:00 gives 37 + 90 = 127 degrees.
Vec2 WindDirectionAt(int place, UtcTicks utc) {
  const double angle = glm::radians(place % 997 * 37 + MinutesOfDay(utc) * 0.25);
  return {std::sin(angle), std::cos(angle)};
}

WorldWeather::WorldWeather(Drawing& drawing, const ServerWeather& server)
    : drawing(drawing), server(server), precipitation(drawing) {}

void WorldWeather::Tick(Camera* camera, Vec3 focus, float seconds, double now) {
  const WeatherQuality quality = GameGraphicsSettings::EffectiveWeather();
  if (quality == WeatherQuality::Off || !camera) return Disable();
  state.active = true;
  // Turning a preview on or off takes effect at once; a change from one preview to another waits
  // for the next scheduled second.
  if (now >= nextSchedule || (target.preview >= 0) != (preview >= 0)) Schedule(focus, now);
  Ease(seconds * (preview >= 0 ? PreviewSpeed : 1));
  if (now >= nextProbe) {
    nextProbe = now + ProbeSeconds;
    ProbeCover(focus);
  }
  state.cover = MoveTowards(state.cover, state.covered ? 0 : 1, seconds / CoverFadeSeconds);
  state.wind = Wind(now);
  const bool hurried = preview >= 0 && PreviewAt(preview).kind == WeatherKind::Storm;
  state.flash = lightning.Step({state.storm, state.covered, hurried}, camera->Owner().Forward(), now);
  UpdateLight();
  PushGlobals(quality, now);
  precipitation.DrawRain(state, *camera, focus, quality, now);
  voice.UpdateSound(state, lightning, seconds, now);
}

void WorldWeather::Schedule(Vec3 focus, double now) {
  nextSchedule = now + ScheduleSeconds;
  const UtcTicks utc = Now();
  const int tile = TileAt(focus);
  WorldClimate::Weather weather = climate.At(utc, tile);
  state.fromServer = preview < 0 && !previewDate && server.TryAt(utc, weather);
  if (preview >= 0) {
    weather.kind = PreviewAt(preview).kind;
    weather.intensity = PreviewAt(preview).intensity;
  }
  state.zone = weather.zone;
  state.kind = weather.kind;
  // Tile 2219, which is Temperate, gives 2 * 1000000 + 7 * 1000 + 6 = 2007006.
  state.region = int(weather.zone) * 1'000'000 + WorldClimate::BlockColumn(tile) * 1000 + WorldClimate::BlockRow(tile);
  // Must run before the lines below: it compares with the time, region and preview of the last
  // schedule, which they overwrite.
  UpdateSnowCover(weather, utc, tile);

  scheduledAt = utc;
  target.snowRegion = state.region;
  target.preview = preview;
  target.melting = !weather.IsSnow() && weather.zone != ClimateZone::Cold &&
                   state.snowCover > WorldClimate::SnowFloor(weather.zone, weather.winter) + 0.03f;
  target.rain = weather.IsWet() || weather.IsSnow() ? weather.intensity : 0;
  target.snow = weather.IsSnow();
  target.storm = weather.kind == WeatherKind::Storm;
  target.blizzard = weather.kind == WeatherKind::Blizzard ? weather.intensity : 0;
  target.overcast = weather.Overcast();
  windDirection = WindDirectionAt(state.region, utc);
}

// A new generation of server data brings its own snow cover; later calls step on from it, by at
// most 5 minutes each. Without server or preview, a new region, a clock set back or a gap over 30
// minutes replays the last twelve hours, as does the first call, when no region is stored. A
// preview counts each call as a minute, but the call in which it starts leaves the cover alone.
void WorldWeather::UpdateSnowCover(const WorldClimate::Weather& weather, UtcTicks utc, int tile) {
  const auto minutes = float(double(utc - scheduledAt) / TicksPerMinute);
  const bool previewed = preview >= 0;
  float& cover = state.snowCover;
  if (state.fromServer) {
    const bool known = std::exchange(target.serverGeneration, server.Generation()) == server.Generation();
    cover = known ? WorldClimate::SnowStep(cover, weather, std::clamp(minutes, 0.0f, ServerStepMinutes))
                  : server.SnowCover();
  } else if (!previewed && (state.region != target.snowRegion || minutes < 0 || minutes > ReplayAfterMinutes)) {
    cover = climate.SnowCoverAt(utc, tile);
  } else if (previewed == (target.preview >= 0)) {
    cover = WorldClimate::SnowStep(cover, weather, previewed ? 1 : minutes);
  }
}

void WorldWeather::Ease(float seconds) {
  // Rain stops before snow begins, and vice versa.
  const bool changing = target.snow != state.snowing;
  // `changing` keeps its value from before this line, so the amount still falls towards 0 in the
  // frame of the switch and rises from the next.
  if (changing && state.rain < 0.01f) state.snowing = target.snow;
  const float ramp = target.blizzard > 0 || state.blizzard > 0 ? BlizzardRampSeconds : RampSeconds;
  state.rain = MoveTowards(state.rain, changing ? 0 : target.rain, seconds / ramp);
  state.blizzard = MoveTowards(state.blizzard, state.snowing ? target.blizzard : 0, seconds / BlizzardRampSeconds);
  state.overcast = MoveTowards(state.overcast, target.overcast, seconds / OvercastSeconds);

  const bool rains = state.rain > 0.05f && !state.snowing;
  const float wet = rains ? std::min(1.0f, 1.3f * state.rain) : target.melting ? 0.55f : 0;
  state.wetness = MoveTowards(state.wetness, wet, seconds / (wet > state.wetness ? WetSeconds : DrySeconds));
  // Rain that starts from 0 passes 0.3 after 27 of the ramp's 90 seconds, and the storm begins
  // then.
  state.storm = target.storm && !state.snowing && state.rain > 0.3f;
}

// Exact comparison relies on MoveTowards ending on its target. A new preview does not count as
// settled until Schedule has taken it over.
bool WorldWeather::Settled() const {
  return state.active && target.preview == preview && state.snowing == target.snow && state.rain == target.rain &&
         state.blizzard == target.blizzard && state.overcast == target.overcast;
}

// Two consecutive probes must agree, since a branch overhead is not a house.
void WorldWeather::ProbeCover(Vec3 focus) {
  const Roof roof = ProbeRoof(focus);
  const bool indoors = roof == Roof::Indoors;
  state.sheltered = roof == Roof::OpenSides;
  if (std::exchange(coverCandidate, indoors) == indoors) state.covered = indoors;
}

Vec2 WorldWeather::Wind(double now) const {
  // A full blizzard swings between 4 and 8 metres a second in waves of about 9 seconds. Half a
  // blizzard at a gust of 6, without a storm, gives 0.5 * 0.9 + 0.5 * 6 = 3.45.
  const float gust = BlizzardWind * (0.75f + 0.25f * float(std::sin(0.7 * now)));
  return windDirection * glm::mix(state.storm ? 2.4f : 0.9f, gust, state.blizzard);
}

// Changes in steps, so that the scene is seldom relit; but full light is always restored exactly.
void WorldWeather::UpdateLight() {
  // Full overcast leaves 0.62 of the sun and 0.82 of the ambient light; a full flash lifts the sun
  // back to 0.97.
  const float sun = 1 - 0.38f * state.overcast + 0.35f * state.flash,
              ambient = 1 - 0.18f * state.overcast + 0.55f * state.flash;
  const auto differs = [](float next, float last) {
    return std::abs(next - last) >= LightStep || (next == 1 && last != 1);
  };
  if (!differs(sun, sunScale) && !differs(ambient, ambientScale)) return;
  sunScale = sun;
  ambientScale = ambient;
  ++revision;
}

void WorldWeather::PushGlobals(WeatherQuality quality, double now) {
  Values& globals = drawing.globals;
  const float wet = PerfFlags::wetShade ? state.ShownWetness() : 0;
  const float bolt = lightning.BoltVisible(now) ? std::min(1.3f * state.flash, 1.0f) : 0;
  globals.Set(WetId, Vec4(wet, state.rain * state.cover, quality == WeatherQuality::Full, 0));
  globals.Set(SnowId, Vec4(state.snowCover * state.cover, 0, 0, 0));
  globals.Set(WetSkyId, Shade(sky * (1 - 0.3f * state.overcast) + state.flash * Vec3(0.5f, 0.55f, 0.7f)));
  globals.Set(StormId, Vec4(state.flash, bolt, lightning.boltDirection));
  globals.Set(BoltId, Vec4(lightning.boltSeed, lightning.boltTop, 0, 0));
}

void WorldWeather::Disable() {
  if (!state.active) return;
  // With the amounts cleared, UpdateLight below brings both factors back to 1. Emptying the
  // targets also drops the snow region, so that without server or preview the next schedule
  // replays the snow cover.
  state = {.zone = state.zone, .region = state.region, .kind = state.kind};
  state.wind = Wind(0);
  target = {};
  coverCandidate = false;
  nextSchedule = 0;
  lightning.Reset();
  voice.Stop();
  for (const PropertyId id : {SnowId, WetId, StormId}) drawing.globals.Set(id, Vec4(0));
  UpdateLight();
}

}  // namespace orvessa
