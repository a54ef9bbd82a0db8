/*
 * Reads an effect component from JSON text, checks it against fixed limits, and evaluates the key
 * curves that its emitters carry. ParseComponent parses the text and lets Valid judge each
 * emitter's timing, motion, look and beam, so a component it returns has passed all four checks.
 * Valid also alters the record, dropping empty beams and cutting revolution keys short, so its
 * argument must be the copy that is kept. Curve relies on keys in ascending time, which the
 * validation enforces.
 */
#include "effects/skills/effect_component.h"

#include <algorithm>

#include "runtime/json.h"
#include "runtime/text.h"

namespace orvessa::SourceSkillEffectData {
namespace {

constexpr int MaximumEmitters = 64, MaximumCapacity = 10000, MaximumAtlasSide = 64, MaximumKeys = 256;
constexpr int MaximumBeamPoints = 256, MaximumSheets = 8, MaximumBeamEnds = 64;

bool Within(std::int64_t value, int least, int most) { return value >= least && value <= most; }

bool Finite(float value) { return std::isfinite(value); }
bool Finite(const Vector& value) { return IsFinite(value); }
bool Finite(const Rgba& value) { return IsFinite(Vec3(value)) && Finite(value.w); }

template <class Result, class V>
Result ValueAt(std::span<const Key<V>> keys, float t) {
  if (keys.empty()) return Result(1);
  for (std::size_t i = 1; i < keys.size(); ++i) {
    if (t > keys[i].time) continue;
    const float length = keys[i].time - keys[i - 1].time;
    const float share = length > 0 ? std::clamp((t - keys[i - 1].time) / length, 0.f, 1.f) : 0;
    return keys[i - 1].value + (keys[i].value - keys[i - 1].value) * share;
  }
  return keys.back().value;
}

// Returns the number of valid keys before the first bad one.
template <class V>
std::size_t GoodKeys(const std::vector<Key<V>>& keys) {
  float before = 0;
  const auto good = [&](const Key<V>& key) {
    // The exchange returns the previous time while storing this one, so times may repeat but not
    // fall, and the initial 0 rules out negative ones.
    return key.time >= std::exchange(before, key.time) && key.time <= 1 && Finite(key.value);
  };
  return std::ranges::find_if_not(keys, good) - keys.begin();
}

template <class V>
bool ValidCurve(const std::optional<std::vector<Key<V>>>& keys) {
  // A missing list fails, while an empty one passes and evaluates to 1.
  return keys && keys->size() <= MaximumKeys && GoodKeys(*keys) == keys->size();
}

bool ValidTiming(const Emitter& e) {
  return Within(e.capacity, 1, MaximumCapacity) && e.life.Valid() && e.life.min > 0 && e.life.max <= MaximumLife &&
         e.delay.Valid() && e.delay.min >= 0 && Finite(e.rate) && e.rate >= 0;
}

bool ValidMotion(const Emitter& e) {
  const auto ranges = {e.size, e.location, e.velocity, e.loss, e.polar, e.spinRate, e.spinStart};
  return std::ranges::all_of(ranges, &Range3::Valid) && e.radius.Valid() && Finite(e.offset) &&
         Finite(e.acceleration) && Finite(e.projectionNormal) && Finite(e.actorSpin) && e.revolutionRate.Finite() &&
         e.revolutionCenter.Finite() && Finite(e.revolutionRepeat) && e.revolutionRepeat >= 0 &&
         e.revolutionScale.size() <= MaximumKeys;
}

bool ValidLook(const Emitter& e) {
  return e.colorMultiplier.Valid() && Finite(e.opacity) && Finite(e.actorScale) &&
         Within(e.atlasX, 1, MaximumAtlasSide) && Within(e.atlasY, 1, MaximumAtlasSide) &&
         Within(e.drawStyle, StyleSolid, StyleBrighten) && ValidCurve(e.scale) && ValidCurve(e.color);
}

}  // namespace

float Curve(std::span<const ScalarKey> keys, float t) { return ValueAt<float>(keys, t); }
Vec4 Curve(std::span<const ColorKey> keys, float t) { return ValueAt<Vec4>(keys, t); }

bool ValidBeam(const Beam& beam) {
  const auto validEnd = [](const BeamEnd& end) { return end.offset.Finite() && Finite(end.weight) && end.weight >= 0; };
  const auto validPoint = [](const BezierPoint& point) {
    return Finite(point.ratio) && Finite(point.frequency) && Finite(point.pivot) && Finite(point.oscillation);
  };
  return Within(beam.endMode, 0, Beam::EndAbsolute) && Within(beam.lowPoints, 1, MaximumBeamPoints) &&
         Within(beam.highPoints, 1, MaximumBeamPoints) && Within(beam.sheets, 0, MaximumSheets) &&
         beam.distance.Finite() && beam.lowNoise.Finite() && beam.highNoise.Finite() && Finite(beam.uScale) &&
         Finite(beam.vScale) && beam.ends.size() <= MaximumBeamEnds &&
         beam.bezier.size() <= Beam::MaximumBezierPoints && std::ranges::all_of(beam.ends, validEnd) &&
         std::ranges::all_of(beam.bezier, validPoint);
}

bool Valid(Component& component) {
  if (!Within(std::ssize(component.emitters), 1, MaximumEmitters)) return false;
  for (Emitter& e : component.emitters) {
    // Must come before the checks, since ValidBeam demands at least one point of each kind and
    // would reject the whole component.
    if (e.beam && e.beam->lowPoints == 0 && e.beam->highPoints == 0) e.beam.reset();
    if (!ValidTiming(e) || !ValidMotion(e) || !ValidLook(e) || (e.beam && !ValidBeam(*e.beam))) return false;
    // Bad keys here shorten the list, unlike those of scale and color, which fail the component.
    e.revolutionScale.resize(GoodKeys(e.revolutionScale));
  }
  return true;
}

std::optional<Component> ParseComponent(std::string_view text) {
  try {
    Component component = FromJson<Component>(SkipMark(text));
    if (Valid(component)) return component;
  } catch (const DataError&) {
    // Treated like an invalid file.
  }
  return {};
}

}  // namespace orvessa::SourceSkillEffectData
