/*
 * Computes where the sun, its companion, a passing giant and an ice moon stand, and hands the last
 * three to the shaders as global values. Place first advances the bodies' own clock and then
 * derives the positions from it. Giant and moon draw their path and size from dice seeded with the
 * number of the pass or night, so they keep them from frame to frame without storing them.
 * BodiesStatus describes the state that the latest Place left behind.
 */
#include "world/sky/sky_bodies.h"

#include <numbers>

#include "protocol/localization.h"
#include "runtime/culture.h"
#include "runtime/numbers.h"
#include "world/sky/air_layer.h"
#include "world/weather/weather_dice.h"

namespace orvessa {
namespace {

const PropertyId BodiesId("_OVBodies"), StarId("_OVStar"), CompanionId("_OVCompanion"),
    CompanionDirId("_OVCompanionDir"), GiantId("_OVGiant"), GiantAxisId("_OVGiantAxis"),
    GiantEquatorId("_OVGiantEquator"), MoonId("_OVIceMoon"), MoonLightId("_OVIceMoonLight");

constexpr float Pi = std::numbers::pi_v<float>;
constexpr Vec3 Up{0, 1, 0};
constexpr float SunriseMinute = 360, DayMinutes = 1080, DayLength = 1440, PathTiltDegrees = 35, WinterTiltDegrees = 15;
constexpr float StarRadius = 0.18353434f;  // the tangent of its halo's 10.4 degrees
constexpr float CompanionPeriod = 300, CompanionRadius = 0.42f, CompanionOrbit = 2.5f;
constexpr float GiantSpin = 600, GiantRadiusDegrees = 12;
constexpr float MoonRiseMinute = 1425, MoonNightMinutes = 390, IceMoonRadiusDegrees = 13, MoonDeepestPhase = 1.75f;
constexpr double GameDaySeconds = 14'400;
constexpr int LunarMonthNights = 8;

// Rounds down below zero too, so -0.5 belongs to number -1 and not to 0.
std::int64_t Whole(double value) { return TruncateTo<std::int64_t>(std::floor(value)); }

// Salt and factor differ for giant and moon, so that equal numbers do not give both the same
// rolls.
SkyDice DiceOf(std::int64_t number, std::uint32_t salt, std::uint32_t factor) {
  return {std::uint32_t(number >> 32) ^ salt ^ std::uint32_t(number) * factor};
}

// A half circle over the sky, entered and left `below` radians under the horizon.
struct Arc {
  Arc(float azimuth, float peakDegrees, float progress, float below) {
    // Progress 0.5 gives Pi / 2 whatever `below` is, so the peak falls in the middle. Values
    // outside 0 to 1 rest at the ends.
    const float peak = glm::radians(peakDegrees), along = std::clamp(progress, 0.0f, 1.0f) * (Pi + 2 * below) - below;
    const Vec3 rising(std::sin(azimuth), 0, std::cos(azimuth));
    // The horizontal part is at right angles to `rising`, so both vectors are perpendicular and of
    // unit length, and so is every direction mixed from them.
    const Vec3 top = std::cos(peak) * Vec3(rising.z, 0, -rising.x) + std::sin(peak) * Up;
    direction = std::cos(along) * rising + std::sin(along) * top;
    motion = std::cos(along) * top - std::sin(along) * rising;
  }

  Vec3 direction, motion;
};

}  // namespace

Vec3 SkyBodies::SunAt(float minute, Vec3 heading, float winter) {
  minute = float(Repeat(minute, DayLength));
  // The 1080 minutes from 6:00 to midnight take the upper half of the circle, the other 360 the
  // lower half. Minute 900 gives 540 / 1080 = 0.5, the highest point; minute 180 gives 1.5, the
  // lowest.
  const float along =
      Pi * (minute < SunriseMinute ? 1 + minute / SunriseMinute : (minute - SunriseMinute) / DayMinutes);
  heading.y = 0;
  // A heading that is nearly vertical leaves no horizontal direction to normalize, so the z axis
  // stands in.
  heading = glm::dot(heading, heading) < 0.0001f ? Vec3(0, 0, 1) : Unit(heading);
  // The tilt is taken from the zenith: the highest point stands at 55 degrees with winter 0 and at
  // 40 with winter 1.
  const float tilt = glm::radians(PathTiltDegrees + WinterTiltDegrees * winter);
  return std::cos(along) * glm::cross(Up, heading) + std::sin(along) * (std::cos(tilt) * Up + std::sin(tilt) * heading);
}

double SkyBodies::GiantPassStart(std::int64_t pass) {
  // The start is random within the pass's own period, but early enough for the pass to end before
  // the next period. PlaceGiant therefore needs to look at one pass only.
  SkyDice dice{std::uint32_t(pass) * 0x9E3779B9u ^ 0x0051ED27u};
  return double(pass) * GiantPassPeriod + dice.Next() * (GiantPassPeriod - GiantPassSeconds);
}

void SkyBodies::Place(Values& globals, bool show, const Sky& sky, double utcSeconds, double now) {
  // Adds only what exceeds normal speed: at speed 3, a frame of 0.1 s adds 0.2 s. A long pause
  // counts as half a second, and a clock that steps back adds nothing. This runs before the test
  // of `show`, so the offset keeps growing while the bodies are hidden.
  if (last >= 0) bodyOffset += std::clamp(now - last, 0.0, 0.5) * (bodySpeed - 1);
  last = now;
  shown = show;
  if (!shown) return globals.Set(BodiesId, Vec4(0, 0, 1, 1));
  seconds = utcSeconds + bodyOffset;
  // Wrapped to an hour in double precision, since a float cannot hold a large count of seconds
  // with its fractions.
  globals.Set(BodiesId, Vec4(Repeat(seconds, 3600), 1, sky.clear, sky.day));
  globals.Set(StarId, Vec4(StarRadius, 0.85256267f, 0.35f, 1));
  PlaceCompanion(globals, sky.sun);
  PlaceGiant(globals);
  PlaceMoon(globals, sky.minute);
}

void SkyBodies::PlaceCompanion(Values& globals, Vec3 sun) const {
  constexpr Vec2 Long{0.90475166f, 0.42593947f}, Short{-Long.y, Long.x};  // the axes of its ellipse
  const float turn = 2 * Pi * float(Repeat(seconds / CompanionPeriod));
  // Measured in star radii: up to 2.5 along the long axis and 0.28 · 2.5 = 0.7 along the short
  // one.
  const Vec2 offset = CompanionOrbit * (std::cos(turn) * Long + 0.28f * std::sin(turn) * Short);
  // With the sun at the zenith the cross product vanishes, and the x axis replaces it.
  const Vec3 across = glm::cross(Up, sun), right = glm::dot(across, across) > 0.000001f ? Unit(across) : Vec3(1, 0, 0);
  globals.Set(CompanionId, Vec4(offset, std::sin(turn), CompanionRadius));
  globals.Set(CompanionDirId, Vec4(Unit(sun + (offset.x * right + offset.y * glm::cross(sun, right)) * StarRadius), 0));
}

void SkyBodies::PlaceGiant(Values& globals) {
  // In a preview the passes follow each other without a pause. Otherwise progress is negative
  // before the pass begins and exceeds 1 once it is over.
  const std::int64_t pass = Whole(seconds / (previewGiant ? GiantPassSeconds : GiantPassPeriod));
  giantProgress =
      float(previewGiant ? Repeat(seconds / GiantPassSeconds) : (seconds - GiantPassStart(pass)) / GiantPassSeconds);
  // The shift changes path and look but not the time, which depends on `pass` alone. The order of
  // the rolls matters: one more in between would change all that follow.
  SkyDice dice = DiceOf(pass + giantShift, 0x6A09E667, 0x85EBCA77);
  const float azimuth = 2 * Pi * dice.Next(), peak = 15 + 55 * dice.Next();
  const float lean = 0.26f + 0.34f * dice.Next(), roll = -0.45f + 0.9f * dice.Next();
  const float size = std::tan(glm::radians((0.85f + 0.3f * dice.Next()) * GiantRadiusDegrees));

  giant = Arc(azimuth, peak, giantProgress, 0.15f).direction;
  // The peak is at most 70 degrees, which keeps the giant away from the zenith, where this cross
  // product would be zero.
  const Vec3 side = Unit(glm::cross(Up, giant)), north = glm::cross(giant, side);
  const Vec3 axis = Unit(std::sin(roll) * side + std::cos(roll) * (std::cos(lean) * north - std::sin(lean) * giant));
  globals.Set(GiantId, Vec4(giant, GiantUp() ? size : 0));
  globals.Set(GiantAxisId, Vec4(axis, Repeat(seconds / GiantSpin)));
  globals.Set(GiantEquatorId, Vec4(Unit(glm::cross(axis, giant)), 0));
}

void SkyBodies::PlaceMoon(Values& globals, float minute) {
  // A negative minute means no moon: progress 1 counts as set. Minute 15 wraps to 30 minutes after
  // the rise, a progress of 30 / 390.
  const double sinceRise = minute < 0 ? 0 : Repeat(minute - MoonRiseMinute, DayLength);
  const float progress = minute < 0 ? 1 : float(sinceRise / MoonNightMinutes);
  moonUp = progress < 1;
  // Subtracting the time since moonrise keeps the number constant through the night, past midnight
  // too, as long as both clocks run alike. Adding 0.5 makes Whole round to the nearest.
  const std::int64_t night = Whole(seconds / GameDaySeconds - sinceRise / DayLength + 0.5) + nightShift;
  SkyDice dice = DiceOf(night, 0x3C6EF372, 0xC2B2AE35);
  const float azimuth = 2 * Pi * dice.Next(), peak = 22 + 40 * dice.Next();
  const float size = std::tan(glm::radians((0.9f + 0.2f * dice.Next()) * IceMoonRadiusDegrees));

  const Arc arc(azimuth, peak, progress, 0.12f);
  moon = arc.direction;
  moonPhase = float(Repeat(double(night) / LunarMonthNights));
  // Swings from 0 to 1.75 radians at mid-month and back, with the sign changed for the second half
  // so that the other side is lit. The lit part falls from 1 to about 0.41, so the moon does not
  // go dark.
  const float turned = (1 - std::cos(2 * Pi * moonPhase)) * MoonDeepestPhase / 2 * (moonPhase < 0.5f ? 1 : -1);
  moonLit = (std::cos(turned) + 1) / 2;
  globals.Set(MoonId, Vec4(moon, moonUp ? size : 0));
  // With `turned` at 0 the light points from the moon to the viewer, which shows a full disc; the
  // sine term swings it along the path.
  globals.Set(MoonLightId, Vec4(std::sin(turned) * arc.motion - std::cos(turned) * moon, moonLit));
}

std::string SkyBodies::BodiesStatus() const {
  if (!shown) return {};
  const std::string moonLine =
      L::F("{0}, освещена {1} %, {2}", moonUp ? L::T("Луна видна") : L::T("Луна за горизонтом (ночью 23:45–06:15)"),
           RoundTo<int>(moonLit * 100), moonPhase < 0.5f ? L::T("убывает") : L::T("растёт"));
  if (GiantUp()) {
    const int percent = RoundTo<int>(giantProgress * 100);
    return moonLine + "\n" +
           (previewGiant ? L::F("Гигант проходит: {0} % (показ)", percent) : L::F("Гигант проходит: {0} %", percent));
  }
  // A pass that is over adds 1 and so selects the next one. The hours are those of the bodies'
  // clock and differ from real ones at another bodySpeed.
  const double start = GiantPassStart(Whole(seconds / GiantPassPeriod) + (giantProgress >= 1));
  return moonLine + "\n" +
         L::F("Гигант появится через {0} ч", Culture::Invariant().Number((start - seconds) / 3600, "0.0"));
}

}  // namespace orvessa
