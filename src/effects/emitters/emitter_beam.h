#pragma once

#include <array>

#include "effects/emitters/effect_geometry.h"
#include "effects/emitters/particle.h"

namespace orvessa {

// Draws the particles of an emitter as ribbons from the particle to an end point, bent by noise or by an oscillating
// curve.
class EmitterBeam {
 public:
  static constexpr int MaximumBeamPoints = 64;

  struct Placement {
    Vec3 start;  // in the units of the record
    Quat frame;
    Vec3 shift;
    float scale, halfWidth, age;
    Mat3 facing;  // axes of the camera
  };

  static int VertexCount(const EffectData::Beam& beam);
  static EffectData::Section BeamSection(const EffectData::Beam& beam);

  // `record` must outlive the beam's use.
  void ConfigureBeam(const EffectData::Beam& record, int capacity, std::uint32_t seed);
  // The shape for one life of a particle.
  void ResampleBeam(int index, const Particle& particle);
  // Writes only the positions of the vertices.
  void WriteBeam(int index, const Placement& at, std::span<ParticleVertex> vertices) const;

 private:
  using Path = std::array<Vec3, MaximumBeamPoints>;

  Vec3 DrawEnd(const Particle& particle, std::uint32_t& seed) const;
  void TraceCurve(Vec3 start, Vec3 end, float age, Path& path) const;
  void TraceNoise(int index, Vec3 start, Vec3 end, Path& path) const;

  const EffectData::Beam* beam = nullptr;
  int points = 0, lowPoints = 0;
  std::uint32_t beamSeed = 1;
  std::vector<Vec3> ends, lowNoise, highNoise;  // particle after particle
};

}  // namespace orvessa
