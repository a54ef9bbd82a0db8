/*
 * Picks a cloud regime for each half hour and region, and scrolls the cloud textures with the
 * wind. CurrentRegime turns the time into a slot number, rolls that slot and the next from seeded
 * dice, mixes the two near the end of the slot, and eases the shown regime towards the result.
 * Drift works independently of this: it advances six texture offsets and writes five of them to
 * the global shader values, while the sixth is read through ShadowOffset.
 */
#include "world/sky/sky_clouds.h"

#include "runtime/numbers.h"
#include "world/weather/weather_dice.h"

namespace orvessa {
namespace {

const PropertyId DriftId("_OVCloudDrift"), Drift2Id("_OVCloudDrift2"), WindId("_OVCloudWind"),
    HorizonId("_OVHorizonDrift");
constexpr double RegimeMinutes = 30;
constexpr float RegimeBlend = 0.35f;  // the last share of a slot, in which it turns into the next
constexpr Vec2 CalmDirection{0.94f, 0.35f};

// The columns of the odds follow RegimeNames, and each row adds up to 1, which the selection in
// RegimeAt relies on.
constexpr int Kinds = SkyClouds::RegimeNames.size();
// One row for each zone, from hot to cold.
constexpr std::array<std::array<float, Kinds>, 5> RegimeOdds{{{0.25f, 0.05f, 0.20f, 0.08f, 0.07f, 0.35f, 0},
                                                              {0.30f, 0.12f, 0.15f, 0.12f, 0.13f, 0.15f, 0.03f},
                                                              {0.28f, 0.20f, 0.13f, 0.11f, 0.12f, 0.08f, 0.08f},
                                                              {0.20f, 0.25f, 0.10f, 0.10f, 0.12f, 0.05f, 0.18f},
                                                              {0.15f, 0.22f, 0.12f, 0.06f, 0.10f, 0.05f, 0.30f}}};

}  // namespace

SkyClouds::Regime SkyClouds::RegimeOf(int kind, Vec4 luck) {
  luck = glm::clamp(luck, 0.0f, 1.0f);
  const float a = luck.x, b = luck.y, c = luck.z, d = luck.w;
  switch (kind) {
    case 0: return {0.6f + 0.09f * a, 0.8f + 0.2f * b, 0.35f * c, 0.15f + 0.1f * d, kind};
    case 1: return {0.2f + 0.1f * a, 1 + 0.25f * b, 0.2f * c, 0.2f + 0.1f * d, kind};
    case 2: return {0.72f + 0.05f * a, 0.8f, 0.75f + 0.25f * b, 0.2f, kind};
    case 3: return {0.6f + 0.08f * a, 0.9f, 0.5f + 0.3f * b, 0.25f, kind};
    case 4: return {0.4f + 0.15f * a, 1, 0.45f + 0.3f * b, 0.2f, kind};
    case 5: return {0.8f + 0.06f * a, 0.8f, 0.1f + 0.25f * b, 0.08f, kind};
    default: return {0.02f + 0.08f * a, 1.15f + 0.15f * b, 0, 0.15f + 0.1f * d, kind};
  }
}

SkyClouds::Regime SkyClouds::RegimeAt(std::int64_t slot, int region, ClimateZone zone) {
  // The slot, with both halves of its 64 bits, and the region form the whole seed, so the same
  // half hour can be rolled again at any time with the same result.
  SkyDice dice{std::uint32_t(region) * 0x85EBCA77u ^ std::uint32_t(slot) ^ std::uint32_t(slot >> 32) * 0x9E3779B9u};
  const auto& odds = RegimeOdds[int(zone)];
  int kind = 0;
  // Walks along the row until the remaining luck fits into a share. In the first row 0.45 becomes
  // 0.20, then 0.15, which is below the third share of 0.20, so the kind is 2. The bound on `kind`
  // catches luck left over through rounding.
  for (float luck = dice.Next(); kind < Kinds - 1 && luck >= odds[kind]; ++kind) luck -= odds[kind];
  // Braces evaluate their numbers from left to right, unlike the arguments of a call, so the order
  // of the rolls is fixed.
  return RegimeOf(kind, Vec4{dice.Next(), dice.Next(), dice.Next(), dice.Next()});
}

// A kind cannot be mixed, so it stays that of `a` up to and including the middle.
SkyClouds::Regime SkyClouds::Lerp(const Regime& a, const Regime& b, float t) {
  t = std::clamp(t, 0.0f, 1.0f);
  return {std::lerp(a.threshold, b.threshold, t), std::lerp(a.heavy, b.heavy, t), std::lerp(a.cirrus, b.cirrus, t),
          std::lerp(a.variation, b.variation, t), t > 0.5f ? b.kind : a.kind};
}

void SkyClouds::Drift(Values& globals, Vec2 wind, double now) {
  // The first call moves nothing. Later steps are limited to half a second, so the clouds do not
  // leap after a pause or run backwards with the clock.
  const double step = lastDrift < 0 ? 0 : std::clamp(now - lastDrift, 0.0, 0.5) * CloudSpeed;
  lastDrift = now;
  const glm::dvec2 along = glm::dot(wind, wind) > 0.0001f ? glm::normalize(wind) : CalmDirection,
                   across(-along.y, along.x);
  // Only the fraction matters for a repeating texture, and keeping it below 1 preserves precision
  // in long sessions.
  const auto move = [&](glm::dvec2& offset, glm::dvec2 speed) { offset = glm::fract(offset - step * speed); };
  move(deck, along);
  move(billow, 2.2 * along + 0.5 * across);
  move(high, {0.45, 0.08});
  move(weather, 0.14 * along);
  move(shadow, 10.0 * along);
  move(belts, {-0.25, -0.45});
  globals.Set(DriftId, Vec4(deck, billow));
  globals.Set(Drift2Id, Vec4(high, weather));
  globals.Set(WindId, Vec4(along, 0, 0));
  globals.Set(HorizonId, Vec4(belts, 0, 0));
}

SkyClouds::Regime SkyClouds::CurrentRegime(UtcTicks utc, int region, ClimateZone zone) {
  const bool pinned = previewRegime >= 0;
  const double slots = SecondsSince1970(utc) / 60 / RegimeMinutes;
  const auto slot = TruncateTo<std::int64_t>(std::floor(slots));
  // The change fills the last 10.5 minutes of a slot. It is complete just as the next slot begins,
  // so there is no jump at the border.
  const float blend = glm::smoothstep(1 - RegimeBlend, 1.0f, float(slots - double(slot)));
  const Regime target = pinned ? RegimeOf(previewRegime, Vec4(0.5f))
                               : Lerp(RegimeAt(slot, region, zone), RegimeAt(slot + 1, region, zone), blend);
  regimeKind = target.kind;
  // Each call covers 7% of the remaining way, or half of it for a pinned kind. After Forget there
  // is nothing to start from, and the target is taken as it is.
  shown = shown ? Lerp(*shown, target, pinned ? 0.5f : 0.07f) : target;
  return *shown;
}

}  // namespace orvessa
