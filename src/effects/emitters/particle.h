#pragma once

#include <cmath>

#include "effects/skills/effect_component.h"

namespace orvessa {

// Initial state of a particle. Its later state depends only on this and its age, so nothing needs to be stored between
// frames.
struct Particle {
  // Random numbers are drawn in a fixed order, so that the same seed always gives the same particle.
  static Particle Draw(const EffectData::Emitter& record, bool revolving, std::uint32_t& seed);

  Vec3 Displacement(Vec3 acceleration, float t) const {
    const auto along = [t](float speed, float drag) {
      return drag > 0 ? (1 - std::exp(-drag * t)) * speed / drag : speed * t;
    };
    return Vec3(along(velocity.x, loss.x), along(velocity.y, loss.y), along(velocity.z, loss.z)) +
           acceleration * (t * t / 2);
  }
  Vec3 CurrentVelocity(Vec3 acceleration, float t) const { return velocity * glm::exp(-loss * t) + acceleration * t; }

  float birth = 0, life = 0;
  int frame = 0;
  Vec3 location{}, velocity{}, loss{}, size{}, color{}, spin{}, spinRate{}, revolution{}, revolutionCenter{};

  int cycle = -1;  // the rebirth for which the next two members were set
  Vec3 spawnAnchor{};
  Quat spawnOrientation{};
  bool written = false;  // set while its vertices are not zero
};

struct ParticleVertex {
  Vec3 position;
  Vec4 color;
  Vec2 uv;
};

inline Vec3 Perpendicular(Vec3 v, Vec3 axis) { return v - axis * glm::dot(v, axis); }

// Distance that particles have revolved when their rate follows a curve.
class RevolutionTable {
 public:
  void Build(std::span<const EffectData::VectorKey> curve, float repeat);
  // Returns the revolutions in full turns.
  Vec3 Revolutions(const Particle& particle, float age) const;

 private:
  Vec3 RevolutionIntegral(float t) const;

  std::span<const EffectData::VectorKey> keys;
  std::vector<Vec3> integral;  // up to each key
  float repeats = 1;
};

}  // namespace orvessa
