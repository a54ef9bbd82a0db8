/*
 * Draws the random start state of a particle from its emitter record, and computes how far it has
 * revolved at a given age. Draw and its shape helper share one seed by reference, so the order of
 * the draws decides the values. For revolution, Build sums the rate curve up to each key, and
 * Revolutions later reads those sums instead of stepping through time.
 */
#include "effects/emitters/particle.h"

#include <algorithm>
#include <numbers>

namespace orvessa {
namespace {

Vec3 PlaceInShape(const EffectData::Emitter& record, std::uint32_t& seed) {
  switch (record.shape) {
    case EffectData::ShapeBox: return record.location.Sample(seed);
    case EffectData::ShapeSphere: {
      // A uniform height with a uniform angle spreads directions evenly over the sphere, because
      // bands of equal height have equal area.
      const float height = 2 * EffectData::Random(seed) - 1;
      const float angle = 2 * std::numbers::pi_v<float> * EffectData::Random(seed);
      const float ring = std::sqrt(std::max(0.f, 1 - height * height));
      return record.radius.Sample(seed) * Vec3(ring * std::cos(angle), ring * std::sin(angle), height);
    }
    case EffectData::ShapePolar: {
      const Vec3 polar = record.polar.Sample(seed);
      const float round = glm::radians(polar.x), down = glm::radians(polar.y);
      return polar.z * Vec3(std::sin(down) * std::cos(round), std::sin(down) * std::sin(round), std::cos(down));
    }
    default: return {};
  }
}

}  // namespace

Particle Particle::Draw(const EffectData::Emitter& record, bool revolving, std::uint32_t& seed) {
  Particle particle;
  particle.location = record.offset + PlaceInShape(record, seed);
  particle.size = record.size.Sample(seed);
  // The whole size is drawn even if only x is kept, so this flag does not shift the later draws.
  if (record.uniformSize) particle.size = Vec3(particle.size.x);
  particle.life = record.life.Sample(seed);
  particle.velocity = record.velocity.Sample(seed);
  particle.loss = record.loss.Sample(seed);
  particle.color = record.colorMultiplier.Sample(seed);
  particle.spin = record.spinStart.Sample(seed);
  particle.spinRate = record.spinRate.Sample(seed);
  particle.frame = int(EffectData::Random(seed) * float(record.atlasX * record.atlasY));
  if (revolving) {
    particle.revolution = record.revolutionRate.Sample(seed);
    particle.revolutionCenter = record.revolutionCenter.Sample(seed);
  }
  return particle;
}

void RevolutionTable::Build(std::span<const EffectData::VectorKey> curve, float repeat) {
  keys = curve;
  // A repeat of 0 runs the curve once in a life, and 2 runs it three times.
  repeats = std::max(1.f, repeat + 1);
  integral.clear();
  if (keys.empty()) return;
  // The rate before the first key is that key's value. Values 1 and 3 at times 0 and 1 give the
  // sums 0 and 2.
  integral.push_back(keys[0].value * keys[0].time);
  for (std::size_t k = 1; k < keys.size(); ++k)
    integral.push_back(integral.back() + (keys[k - 1].value + keys[k].value) * ((keys[k].time - keys[k - 1].time) / 2));
}

// The caller must make sure that there are keys. Past the last key its value is held.
Vec3 RevolutionTable::RevolutionIntegral(float t) const {
  if (t <= keys[0].time) return keys[0].value * t;
  for (std::size_t k = 0; k + 1 < keys.size(); ++k) {
    const EffectData::VectorKey &from = keys[k], &to = keys[k + 1];
    if (t > to.time) continue;
    const float share = to.time > from.time ? (t - from.time) / (to.time - from.time) : 1;
    const Vec3 rate = from.value + (to.value - from.value) * share;
    return integral[k] + (from.value + rate) * ((t - from.time) / 2);
  }
  return integral.back() + keys.back().value * (t - keys.back().time);
}

Vec3 RevolutionTable::Revolutions(const Particle& particle, float age) const {
  if (keys.empty()) return particle.revolution * age;
  // With 2 repeats, a life of 4 and an age of 3, runs is 1.5: one whole curve and half of the
  // next. Dividing by repeats and multiplying by life turns curve time back into age.
  const float runs = repeats * age / particle.life, whole = std::floor(runs);
  return particle.revolution * (RevolutionIntegral(runs - whole) + RevolutionIntegral(1) * whole) / repeats *
         particle.life;
}

}  // namespace orvessa
