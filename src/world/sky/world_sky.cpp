/*
 * Works out how the sky looks from the sun's height, the overcast share and the climate zone, and
 * hands the results to the shaders as global values. Tick moves clouds and bodies, then calls
 * Evaluate when a step is due. Evaluate gathers its inputs in one Moment, which the Paint methods
 * read, and passes the light from LightOf to Publish. Configure has to supply the cloud texture
 * before clouds can appear. Results such as fogTint and zenithDay stay in members for callers that
 * read them between evaluations.
 */
#include "world/sky/world_sky.h"

#include "world/materials/world_shaders.h"
#include "world/sky/sky_pictures.h"
#include "world/weather/world_weather.h"

namespace orvessa {
namespace {

using Settings = GameGraphicsSettings;
using glm::mix, glm::smoothstep;

const PropertyId CloudShadowId("_OVCloudShadow"), SunDirId("_OVSunDir"), MoonDirId("_OVMoonDir"),
    SunColorId("_OVSunColor"), CloudLitId("_OVCloudLit"), CloudShadeId("_OVCloudShade"), CloudStyleId("_OVCloudStyle"),
    BandId("_OVSkyBand"), ParamsId("_OVSkyParams"), FogGlowId("_OVFogGlow"), FogGlowDirId("_OVFogGlowDir"),
    SunRaysId("_OVSunRays"), CloudTexId("_OVCloudTex");
constexpr std::string_view CloudKeyword = "_OV_CLOUDS";

constexpr double StepSeconds = 1;
// The two elevations are sines, like Moment::height: 0.26 is about 15 degrees and 0.17 about 10.
constexpr float ShadowScale = 1 / 180.0f, ShadowStrength = 0.45f, MinimumLightElevation = 0.26f,
                GoldenLightElevation = 0.17f;
constexpr float GoldenFogGlow = 0.7f, NoonAirHaze = 0.25f, GoldenAirHaze = 1;
constexpr float NightLightLevel = 0.9f, NightShadowHue = 0.45f, MoonHue = 0.42f;

constexpr Vec3 White{1};
constexpr Vec3 DayZenith{0.17f, 0.4f, 0.8f}, DuskZenith{0.2f, 0.3f, 0.6f}, NightZenith{0.022f, 0.035f, 0.09f},
    RainZenith{0.4f, 0.43f, 0.48f};
constexpr Vec3 DayBand{0.66f, 0.78f, 0.93f}, DuskBand{0.98f, 0.76f, 0.6f}, NightBand{0.06f, 0.08f, 0.15f},
    RainBand{0.62f, 0.65f, 0.7f};
// Factors on the scene's fog colour, not colours themselves, so the red above 1 brightens it.
constexpr Vec3 NightFog{0.2f, 0.24f, 0.38f}, DuskFog{1.12f, 0.86f, 0.74f};
constexpr Vec3 NoonSun{1, 0.95f, 0.86f}, LowSun{1, 0.55f, 0.3f}, GoldenSun{1.08f, 0.72f, 0.42f},
    MoonLight{0.62f, 0.72f, 1};
constexpr Vec3 DuskAmbient{0.9f, 0.93f, 1.15f}, NightAmbient{0.5f, 0.58f, 0.82f};
constexpr Vec3 DayCloudLit{0.98f, 0.98f, 1}, DayCloudShade{0.6f, 0.65f, 0.74f};
constexpr Vec3 DuskCloudLit{1, 0.72f, 0.52f}, DuskCloudShade{0.44f, 0.37f, 0.46f};
constexpr Vec3 NightCloudLit{0.3f, 0.33f, 0.45f}, NightCloudShade{0.1f, 0.11f, 0.17f};
constexpr Vec3 RainCloudLit{0.56f, 0.58f, 0.62f}, RainCloudShade{0.3f, 0.32f, 0.36f};
// One colour for each zone, from hot to cold.
constexpr std::array<Vec3, 5> ZoneZenith{
    {{0.13f, 0.35f, 0.8f}, {0.15f, 0.38f, 0.81f}, DayZenith, {0.22f, 0.43f, 0.76f}, {0.27f, 0.47f, 0.75f}}};
constexpr std::array<Vec3, 5> ZoneBand{
    {{0.82f, 0.78f, 0.7f}, {0.72f, 0.78f, 0.87f}, DayBand, {0.68f, 0.78f, 0.9f}, {0.74f, 0.82f, 0.93f}}};

struct SkyPicture {
  const char *property, *path;
  PictureOptions options;
  const char* warning;
};
// Without mip levels: at the seam where the textures wrap around the sky, a wrong one would be chosen.
constexpr PictureOptions Belt{.linear = true, .levels = false, .sampling = {.u = Wrap::Repeat}};
constexpr PictureOptions Globe{.levels = false, .sampling = Belt.sampling};
constexpr const char* NoBodies = "OVSky body textures missing; plain sun and moon used";
constexpr SkyPicture Cumulus{"_SkyTex", "Mobile/SkyClouds", shading::TiledData,
                             "OVSky cloud texture missing; plain sky used"};
constexpr SkyPicture Cirrus{"_SkyCirrus", "Mobile/SkyCirrus", shading::TiledData,
                            "OVSky cirrus texture missing; cumulus only"};
constexpr SkyPicture Horizon{"_SkyHorizon", "Mobile/SkyHorizon", Belt,
                             "OVSky horizon cloud texture missing; no clouds along the horizon"};
constexpr SkyPicture Bodies{"_SkyBodies", "Mobile/SkyBodies", Globe, NoBodies};
constexpr SkyPicture Giant{"_SkyGiant", "Mobile/SkyGiant", Globe, NoBodies};

// Returns null after a warning when the picture is missing; Configure uses that to switch off what
// depends on it.
Texture* Attach(Material& sky, const SkyPicture& picture) {
  Texture* texture = shading::BuiltInPicture(picture.path, picture.options);
  if (texture)
    sky.values.Set(PropertyId(picture.property), texture);
  else
    shading::WarnOnce(picture.warning);
  return texture;
}

// Compares each channel on its own; one that differs by 0.003 or more is enough to fail.
bool Close(Vec3 a, Vec3 b) { return glm::all(glm::lessThan(glm::abs(a - b), Vec3(0.003f))); }

}  // namespace

// Input of one evaluation.
struct WorldSky::Moment : Hour {
  // Needs both a known minute and the day-night setting. Otherwise the sun stands where the
  // scene's own light comes from.
  bool clockDriven;
  Vec3 sun, sunColor;
  float height;  // the sun's height, as a sine
  float risen;   // from 0 to 1 while it comes over the horizon
  float overcast, clear;
};

// The climate colours must start at real colours, because PaintAir moves them only a small part of
// the way in each evaluation.
WorldSky::WorldSky(Values& globals, const WorldWeather& weather)
    : globals(globals), weather(weather), zenithDay(DayZenith), climateZenith(DayZenith), climateBand(DayBand) {}

void PreloadSkyPictures() {
  for (const SkyPicture& picture : {Cumulus, Cirrus, Horizon, Bodies, Giant})
    shading::PrepareBuiltInPicture(picture.path, picture.options);
}

void WorldSky::Configure(Material* sky) {
  boundSky = sky;
  if (!sky) return;
  Texture* cumulus = Attach(*sky, Cumulus);
  globals.Set(CloudTexId, cumulus);
  hasCloudTexture = cumulus;
  Attach(*sky, Cirrus);
  Attach(*sky, Horizon);
  // Both textures are needed. If the first is missing, the second is not even tried.
  hasBodyTextures = Attach(*sky, Bodies) && Attach(*sky, Giant);
  // Makes the next Tick evaluate without waiting for the step, which also sets the cloud keyword
  // on the new material.
  configured = false;
}

void WorldSky::Tick(double now) {
  const bool withClouds = Settings::EffectiveClouds() && hasCloudTexture, dayNight = Settings::DayNight();
  clouds.Drift(globals, weather.State().wind, now);
  // This call and the shadows below use what the last evaluation left in forBodies and
  // shadowStrength, so new values reach them one Tick later.
  bodies.Place(globals, Settings::SkyBodies() && hasBodyTextures, forBodies, SecondsSince1970(weather.ServerTime()),
               now);
  const float shadows = withClouds && Settings::EffectiveCloudShadows() ? shadowStrength : 0;
  globals.Set(CloudShadowId, Vec4(shadows, ShadowScale, clouds.ShadowOffset()));
  // A flipped cloud or day-night setting is handled at once, while new weather or another preview
  // minute waits for the step.
  if (configured && now < nextStep && withClouds == cloudy && dayNight == cycle) return;

  nextStep = now + StepSeconds;
  if (boundSky) boundSky->Switch(CloudKeyword, withClouds);
  cloudy = withClouds;
  // Must be stored before Evaluate, which reads it to decide whether the clock drives the sky.
  cycle = dayNight;
  configured = true;
  Evaluate(now);
}

void WorldSky::Evaluate(double now) {
  const float minute = Minute();
  Moment m;
  m.clockDriven = minute >= 0 && cycle;
  m.sun = m.clockDriven ? SkyBodies::SunAt(minute, -baseLightForward, WorldClimate::Winter(weather.Now()))
                        : Unit(-baseLightForward);
  // Without a clock the height is at least 0.6, which gives day 1, golden 0 and night 0: plain
  // daylight, however low the scene's light stands.
  m.height = m.clockDriven ? m.sun.y : std::max(m.sun.y, 0.6f);
  m.risen = smoothstep(-0.03f, 0.05f, m.height);
  m.day = smoothstep(-0.06f, 0.22f, m.height);
  // Golden peaks with the sun on the horizon and ends at a height of 0.32 above or below it. At
  // height 0, golden is 1, day about 0.12, night about 0.02 and risen about 0.32.
  m.golden = std::max(1 - std::abs(m.height) / 0.32f, 0.0f);
  m.night = 1 - smoothstep(-0.24f, 0.02f, m.height);
  m.overcast = weather.State().overcast;
  // Even full overcast leaves 0.08, so what is scaled by this fades strongly but does not vanish.
  m.clear = 1 - 0.92f * m.overcast;
  // The climb from LowSun to NoonSun is complete at a height of about 0.38. GoldenSun takes at
  // most three quarters, and nothing under full overcast.
  m.sunColor = mix(mix(LowSun, NoonSun, std::clamp(2.6f * m.height, 0.0f, 1.0f)), GoldenSun,
                   m.golden * 0.75f * (1 - m.overcast));

  // Keeps only the Hour part of the Moment.
  hour = m;
  shownOvercast = m.overcast;
  forBodies = {m.sun, m.clockDriven ? minute : -1, m.clear, m.day};
  // No shadows at a height of 0.08 or below, nor under full overcast. From 0.3 upwards a clear sky
  // gives the full ShadowStrength.
  shadowStrength = (1 - m.overcast) * smoothstep(0.08f, 0.3f, m.height) * m.day * ShadowStrength;
  PaintAir(m);
  PaintClouds(m, now);
  PaintGlow(m);
  // When the clock does not drive the sky, the present rotation is kept, so that repeated
  // evaluations yield an equal light and Publish counts no change.
  Publish(m.clockDriven ? LightOf(m) : Light{.rotation = light.rotation});
}

void WorldSky::PaintAir(const Moment& m) {
  constexpr float ClimateStep = 0.05f;
  // Used as an index into the zone colours, so it must lie from 0 to 4.
  const int zone = int(weather.State().zone);
  // Each evaluation covers 5% of the remaining difference, so crossing into another zone causes no
  // jump: after 14 evaluations, some 14 seconds, about half of the difference is left.
  climateZenith = mix(climateZenith, ZoneZenith[zone], ClimateStep);
  climateBand = mix(climateBand, ZoneBand[zone], ClimateStep);
  // The floor of 0.3 keeps some dusk tint when day is already low: at height 0 the share is 0.3 *
  // 1 * 0.55, about 0.17.
  fogTint = mix(mix(NightFog, White, m.day), DuskFog, std::max(m.day, 0.3f) * m.golden * 0.55f);

  const Vec3 clearZenith = mix(mix(NightZenith, climateZenith, m.day), DuskZenith, m.golden * 0.45f);
  // Overcast covers at most 80% of the zenith, but all of the band below.
  zenithDay = mix(clearZenith, mix(NightZenith, RainZenith, m.day), m.overcast * 0.8f);
  const Vec3 clearBand = mix(mix(NightBand, climateBand, m.day), DuskBand, m.day * m.golden * 0.6f);
  const Vec3 band = mix(clearBand, mix(NightBand, RainBand * (0.3f + 0.7f * m.day), m.day), m.overcast);
  globals.Set(BandId, Shade(band, (1 - m.overcast) * m.golden * m.day));
  globals.Set(SunDirId, Vec4(m.sun, smoothstep(-0.1f, 0.05f, m.height) * m.clear));
  globals.Set(MoonDirId, Vec4(-m.sun, m.night * m.clear));
  globals.Set(SunColorId, Shade(m.sunColor));
  globals.Set(ParamsId, Vec4(m.night * 1.3f * m.clear, mix(0.8f + 0.2f * m.day, 1.0f, m.overcast),
                             SkyClouds::CloudSpeed, m.night));
}

void WorldSky::PaintClouds(const Moment& m, double now) {
  constexpr Vec4 RainStyle{1.25f, 0, 0, 0.08f};
  constexpr float RainEdge = -0.08f;
  const SkyClouds::Regime regime = clouds.CurrentRegime(weather.Now(), weather.State().region, weather.State().zone);
  // Rain clouds keep 22% of their brightness at night.
  const float dusk = m.day * m.golden, rainLight = 0.22f + 0.78f * m.day;
  const Vec3 lit = mix(mix(NightCloudLit, m.sunColor * DayCloudLit, m.day), DuskCloudLit, dusk);
  const Vec3 shade = mix(mix(NightCloudShade, DayCloudShade, m.day), DuskCloudShade, dusk);
  // The cloud threshold sways by 0.04 either way, with a full cycle of about 63 minutes, so that
  // the cover changes even in steady weather.
  const float edge = regime.threshold + 0.04f * float(std::sin(now / 600));
  globals.Set(CloudStyleId, mix(Vec4(regime.heavy, regime.cirrus, 0, regime.variation), RainStyle, m.overcast));
  globals.Set(CloudLitId, Shade(mix(lit, RainCloudLit * rainLight, m.overcast), mix(1.0f, rainLight, m.overcast)));
  globals.Set(CloudShadeId, Shade(mix(shade, RainCloudShade * rainLight, m.overcast), mix(edge, RainEdge, m.overcast)));
}

// Golden scales both effects, so they are gone once the height passes 0.32. Below the horizon the
// rays end at -0.03, while the fog glow lasts until -0.12.
void WorldSky::PaintGlow(const Moment& m) {
  const bool glows = m.clockDriven && Settings::EffectiveFogGlow();
  globals.Set(SunRaysId, Vec4(glows ? m.clear * m.risen * m.golden : 0, 0, 0, 0));
  if (!glows) return globals.Set(FogGlowId, Vec4(0));
  const float glow = smoothstep(-0.12f, 0.04f, m.height) * m.clear * GoldenFogGlow * m.golden;
  globals.Set(FogGlowId, Vec4(m.sunColor * glow, m.golden));
  globals.Set(FogGlowDirId, Vec4(m.sun, mix(NoonAirHaze, GoldenAirHaze, m.golden)));
}

WorldSky::Light WorldSky::LightOf(const Moment& m) const {
  // At night the light comes from the opposite side, and it never grazes the ground.
  Vec3 from = m.height >= 0 ? m.sun : -m.sun;
  // By day the light stays at 0.26 or higher. A risen golden sun may go down to 0.17, for longer
  // shadows.
  const float lowest = mix(MinimumLightElevation, GoldenLightElevation, m.risen * m.golden);
  // Keeps the compass direction and the length of 1: for a lowest of 0.26 the horizontal part is
  // scaled to about 0.966. That part cannot be zero here, as a unit vector this low is mostly
  // horizontal.
  if (from.y < lowest) from = Unit({from.x, 0, from.z}) * std::sqrt(1 - lowest * lowest) + Vec3(0, lowest, 0);

  const Vec3 shadowHue = mix(White, NightAmbient, NightShadowHue), moonHue = mix(White, MoonLight, MoonHue);
  // Dividing by the hue's luma makes the ambient level NightLightLevel, whatever the tint.
  const Vec3 nightAmbient = shadowHue * (NightLightLevel / Luma(shadowHue));
  const Vec3 moon = moonHue * mix(1.0f, 1 / Luma(moonHue), 0.5238095f);
  const Vec3 dayAmbient = mix(White, DuskAmbient, m.golden * (1 - 0.7f * m.overcast));
  return {.drives = true,
          .rotation = LookAlong(-from),
          .intensity = mix(NightLightLevel, 1.0f, m.risen) * (1 - 0.08f * m.risen * m.golden),
          .tint = mix(moon, m.sunColor, m.risen),
          .ambientTint = mix(nightAmbient, dayAmbient, m.risen)};
}

// Compares with the last published light, not the last computed one, so slow drift adds up until
// it counts. The dot product is taken without its sign because a quaternion and its negative are
// the same rotation; turns under about 0.16 degrees are ignored.
void WorldSky::Publish(const Light& next) {
  constexpr float SameTurn = 0.999999f;
  if (next.drives == light.drives && std::abs(glm::dot(next.rotation, light.rotation)) > SameTurn &&
      std::abs(next.intensity - light.intensity) <= 0.002f && Close(next.tint, light.tint) &&
      Close(next.ambientTint, light.ambientTint))
    return;
  light = next;
  ++revision;
}

// Puts back neutral daylight values and hands the light back to the scene. Clearing configured
// lets a later Tick start again at once.
void WorldSky::Disable() {
  configured = false;
  shadowStrength = 0;
  for (const PropertyId id : {CloudShadowId, FogGlowId, SunRaysId}) globals.Set(id, Vec4(0));
  fogTint = White;
  zenithDay = DayZenith;
  hour = {};
  clouds.Forget();
  Publish({.rotation = light.rotation});
}

// Compares with the copy taken by Evaluate, so a change of overcast makes this false until the
// next evaluation.
bool WorldSky::ShowsWeather() const { return shownOvercast == weather.State().overcast; }

// Mixes in a little tinted fog: 4% at night, rising to 10% in full day.
Vec3 WorldSky::Zenith(Vec3 fog) const { return mix(zenithDay, fog * fogTint, 0.1f * (0.4f + 0.6f * hour.day)); }

Vec3 WorldSky::BodyDirection(int body) const {
  return body == 0 ? SunDirection() : body == 1 ? bodies.GiantDirection() : bodies.IceMoonDirection();
}

}  // namespace orvessa
