/*
 * Mixes the sky's horizon, band and zenith colours into a softer gradient at three heights, adds
 * twilight, night and lightning, and works out a glow around the sun. It keeps no state:
 * everything comes from global values and goes back into others. WorldDistanceFog writes the
 * horizon and zenith used here, so it has to run earlier in the frame.
 */
#include "world/sky/world_air.h"

#include <algorithm>

namespace orvessa {
namespace {

using glm::mix, glm::smoothstep;

const PropertyId HorizonId("_OVSkyHorizon"), ZenithId("_OVSkyZenith"), BandId("_OVSkyBand"), SunId("_OVSunDir"),
    ParamsId("_OVSkyParams"), FogGlowId("_OVFogGlow"), FogGlowDirId("_OVFogGlowDir"), MoonId("_OVMoonDir"),
    StormId("_OVStorm");
const PropertyId AirHorizonId("_AirHorizon"), AirMiddleId("_AirMiddle"), AirZenithId("_AirZenith"),
    AirGlowId("_AirGlow"), AirSunId("_AirSun");

// Colours of the sky at three heights, in linear light.
struct Air {
  void Add(const Air& other, float share) {
    horizon += other.horizon * share;
    middle += other.middle * share;
    zenith += other.zenith * share;
  }

  Vec3 horizon, middle, zenith;
};

constexpr Air Twilight{{0.16f, 0.15f, 0.19f}, {0.07f, 0.13f, 0.2f}, {0.008f, 0.025f, 0.04f}};
constexpr Air Night{{0.004f, 0.022f, 0.042f}, {0.007f, 0.018f, 0.04f}, {0.003f, 0.008f, 0.022f}};
constexpr Air Flash{{0.25f, 0.27f, 0.36f}, {0.3f, 0.32f, 0.45f}, {0.2f, 0.22f, 0.32f}};
constexpr Vec3 SoftMiddle{0.8f, 0.88f, 0.76f}, SoftZenith{0.8f, 1, 0.68f};
constexpr Vec3 DayGlow{0.92f, 0.62f, 0.3f}, Afterglow{0.85f, 0.33f, 0.14f};

}  // namespace

void PaintWorldAir(Values& globals) {
  const Vec4 horizon = globals.Vector(HorizonId), sun = globals.Vector(SunId), params = globals.Vector(ParamsId);
  const Vec4 fogGlow = globals.Vector(FogGlowId);
  const Vec3 band = globals.Vector(BandId);
  // The fourth components carry separate numbers beside the directions and colours; that of the
  // horizon is the share of being under water, set by WorldDistanceFog.
  const float sunshine = sun.w, night = params.w, underwater = horizon.w;
  const float high = sunshine * smoothstep(0.48f, 0.68f, sun.y);
  // Twilight is full while sun.y lies between -0.02 and 0, and fades out towards -0.3 and 0.2. At
  // 0.1 it is one half.
  const float twilight = smoothstep(-0.3f, -0.02f, sun.y) * (1 - smoothstep(0.0f, 0.2f, sun.y));
  // The lower bound on `night` keeps the division finite by day.
  const float clear = std::min(sunshine + globals.Vector(MoonId).w / std::max(night, 0.001f), 1.0f);

  Air air{mix(Vec3(horizon), band, 0.65f * high),
          mix(band, Vec3(globals.Vector(ZenithId)), 0.35f * high) * mix(Vec3(1), SoftMiddle, sunshine),
          mix(Vec3(globals.Vector(ZenithId)), band, 0.2f) * mix(Vec3(1), SoftZenith, sunshine)};
  // These colours are added, not mixed in, so they brighten whatever is there. Without a clear sky
  // twilight still keeps 40% of its strength.
  air.Add(Twilight, twilight * mix(0.4f, 1.0f, clear));
  air.Add(Night, night);
  air.Add(Flash, globals.Vector(StormId).x);

  // The glow lies lower than the sun, and stays a while above the place where it has set.
  const Vec3 glow = mix(DayGlow, Afterglow, twilight) + 0.3f * Vec3(fogGlow) * globals.Vector(FogGlowDirId).w;
  // In full sunshine the glow falls from 0.75 with a low sun to 0.13 with a high one. The twilight
  // term keeps it alive when no sunshine is left.
  const float glowing = clear * std::max(sunshine * (0.75f - 0.62f * high), 0.85f * twilight);
  // Under water the horizon returns to the colour that the fog has set, and the glow and the
  // fourth components of the two upper colours go to 0.
  globals.Set(AirHorizonId, Vec4(mix(air.horizon, Vec3(horizon), underwater), night));
  globals.Set(AirMiddleId, Vec4(air.middle, 1 - underwater));
  globals.Set(AirZenithId, Vec4(air.zenith, 1 - underwater));
  globals.Set(AirGlowId, Vec4(glow, glowing * (1 - underwater)));
  globals.Set(AirSunId, Vec4(Unit({sun.x, 0.6f * std::max(sun.y, 0.0f), sun.z}), twilight));
}

}  // namespace orvessa
