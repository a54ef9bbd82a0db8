/*
 * Shapes beam particles as ribbons. BeamSection lays out the fixed uv and indices, ResampleBeam
 * draws an end point and noise for one life, and WriteBeam traces a path from these and widens it
 * into sheets. ConfigureBeam has to come first, because it sizes the arrays that the others index
 * by particle. BeamSection and WriteBeam must agree on the vertex order: sheet, then path point,
 * then the two edges.
 */
#include "effects/emitters/emitter_beam.h"

#include <algorithm>
#include <numbers>

namespace orvessa {
namespace {

using EffectData::Beam;

constexpr float AtRest = 1e-6f, Degenerate = 1e-8f;  // squared lengths

// At least 2, because positions along the path are divided by the count minus one; at most what a
// Path holds.
int Bounded(int points) { return std::clamp(points, 2, EmitterBeam::MaximumBeamPoints); }
// Taking the larger count means lowPoints never exceeds points.
int Points(const Beam& beam) { return Bounded(std::max(beam.lowPoints, beam.highPoints)); }
int Sheets(const Beam& beam) { return std::max(1, beam.sheets); }
float Squared(Vec3 v) { return glm::dot(v, v); }

// Evaluates the curve; overwrites `control`.
Vec3 Bezier(std::span<Vec3> control, float t) {
  // Each pass blends neighbours and leaves one point fewer. Points 0, 1, 0 at t = 0.5 become 0.5,
  // 0.5 and then 0.5.
  for (std::size_t left = control.size() - 1; left > 0; --left) {
    for (std::size_t j = 0; j < left; ++j) control[j] += (control[j + 1] - control[j]) * t;
  }
  return control[0];
}

// Picks an end in proportion to its weight; `ends` must not be empty. With weights 1 and 3, a draw
// of 0.5 gives 2, which passes the first and lands in the second.
const EffectData::BeamEnd& Choose(const std::vector<EffectData::BeamEnd>& ends, float draw) {
  float total = 0;
  for (const auto& end : ends) total += end.weight;
  // Without positive weights the choice is even; min covers a draw of 1.
  if (total <= 0) return ends[std::min(ends.size() - 1, std::size_t(draw * float(ends.size())))];
  float left = draw * total;
  for (const auto& end : ends) {
    if (left < end.weight) return end;
    left -= end.weight;
  }
  // Reached when rounding or a draw of 1 uses up all the weights.
  return ends.back();
}

}  // namespace

int EmitterBeam::VertexCount(const Beam& beam) { return 2 * Points(beam) * Sheets(beam); }

EffectData::Section EmitterBeam::BeamSection(const Beam& beam) {
  const int count = Points(beam);
  std::vector<float> uv;
  std::vector<std::int32_t> indices;
  for (int sheet = 0; sheet < Sheets(beam); ++sheet) {
    for (int n = 0; n < count; ++n) {
      const float u = float(n) / float(count - 1) * beam.uScale;
      uv.insert(uv.end(), {u, 0, u, beam.vScale});
      const int m = 2 * (sheet * count + n);
      // Joins a point to the next one of the same sheet with two triangles, at first 0 2 1 and 1 2
      // 3. The last point has no next, so sheets stay separate.
      if (n + 1 < count) indices.insert(indices.end(), {m, m + 2, m + 1, m + 1, m + 2, m + 3});
    }
  }
  return {.positions = std::vector<float>(3 * VertexCount(beam)), .uv = std::move(uv), .indices = std::move(indices)};
}

void EmitterBeam::ConfigureBeam(const Beam& record, int capacity, std::uint32_t seed) {
  beam = &record;
  points = Points(record);
  lowPoints = Bounded(record.lowPoints);
  beamSeed = seed | 1;
  ends.resize(capacity);
  lowNoise.resize(capacity * lowPoints);
  highNoise.resize(capacity * points);
}

// The result is an offset from the particle, except with EndAbsolute, where WriteBeam takes it as
// a position. With EndAtDistance, a particle at rest shoots along x.
Vec3 EmitterBeam::DrawEnd(const Particle& particle, std::uint32_t& seed) const {
  if (beam->endMode == Beam::EndAtVelocity) return particle.velocity;
  if (beam->endMode == Beam::EndAtDistance)
    return (Squared(particle.velocity) > AtRest ? Unit(particle.velocity) : Vec3(1, 0, 0)) *
           beam->distance.Sample(seed);
  if (beam->ends.empty()) return {};
  const EffectData::BeamEnd& chosen = Choose(beam->ends, EffectData::Random(seed));
  return chosen.offset.Sample(seed);
}

void EmitterBeam::ResampleBeam(int index, const Particle& particle) {
  // The seed depends only on emitter, particle and life, so a life gets the same shape whenever it
  // is sampled.
  std::uint32_t seed =
      beamSeed ^ (std::uint32_t(index) + 1) * 2654435761u ^ (std::uint32_t(particle.cycle) + 1) * 2246822519u;
  // The mix can come out as 0, which is replaced by 1.
  seed = std::max(seed, 1u);
  ends[index] = DrawEnd(particle, seed);
  const bool noisyEnd =
      beam->noiseEnd || (beam->endMode == Beam::EndAtVelocity && Squared(particle.velocity) <= AtRest);
  for (int k = 0; k < lowPoints; ++k) {
    // The ribbon stays attached to the particle, and to its end point unless the end may be noisy.
    const bool pinned = k == 0 || (k == lowPoints - 1 && !noisyEnd);
    lowNoise[index * lowPoints + k] = pinned ? Vec3(0) : beam->lowNoise.Sample(seed);
  }
  for (int k = 0; k < points; ++k) {
    // Path points that fall on a low point get no fine noise. With 3 low points and 5 in all,
    // these are 0, 2 and 4.
    const bool onLowPoint = k * (lowPoints - 1) % (points - 1) == 0;
    highNoise[index * points + k] = onLowPoint ? Vec3(0) : beam->highNoise.Sample(seed);
  }
}

void EmitterBeam::TraceCurve(Vec3 start, Vec3 end, float age, Path& path) const {
  std::array<Vec3, Beam::MaximumBezierPoints + 2> control{start};
  const std::size_t inner = std::min(beam->bezier.size(), Beam::MaximumBezierPoints);
  for (std::size_t k = 0; k < inner; ++k) {
    const EffectData::BezierPoint& point = beam->bezier[k];
    // Frequency counts swings per unit of age: 0.5 at age 0.5 is a quarter swing, so the sine is
    // 1.
    const float swing = std::sin(2 * std::numbers::pi_v<float> * point.frequency * age);
    control[k + 1] = start + (end - start) * point.ratio + point.pivot + point.oscillation * swing;
  }
  control[inner + 1] = end;
  for (int q = 0; q < points; ++q) {
    // Bezier overwrites its input, so each path point needs a fresh copy.
    auto scratch = control;
    path[q] = Bezier(std::span(scratch).first(inner + 2), float(q) / float(points - 1));
  }
}

void EmitterBeam::TraceNoise(int index, Vec3 start, Vec3 end, Path& path) const {
  const auto knot = [&](int k) {
    return start + (end - start) * (float(k) / float(lowPoints - 1)) + lowNoise[index * lowPoints + k];
  };
  for (int q = 0; q < points; ++q) {
    // With 3 low points and 5 in all, q = 3 gives 1.5, halfway between knots 1 and 2.
    const float along = float((lowPoints - 1) * q) / float(points - 1);
    // The last point would start a segment beyond the end; it becomes the full end of the last
    // segment instead.
    const int before = std::min(lowPoints - 2, int(along));
    path[q] = glm::mix(knot(before), knot(before + 1), along - float(before));
  }
}

void EmitterBeam::WriteBeam(int index, const Placement& at, std::span<ParticleVertex> vertices) const {
  const Vec3 end = beam->endMode == Beam::EndAbsolute ? ends[index] : at.start + ends[index];
  Path path;
  beam->bezier.empty() ? TraceNoise(index, at.start, end, path) : TraceCurve(at.start, end, at.age, path);
  // Fine noise is added in the record's units, before the axes are converted and frame, scale and
  // shift apply.
  for (int q = 0; q < points; ++q)
    path[q] = at.shift + at.frame * EffectData::Position(path[q] + highNoise[index * points + q]) * at.scale;

  const Vec3 up = at.frame * Vec3(0, 1, 0), right = at.frame * Vec3(1, 0, 0);
  for (int q = 0; q < points; ++q) {
    // Uses the neighbours on both sides, or the point itself where the path ends.
    const Vec3 tangent = path[std::min(q + 1, points - 1)] - path[std::max(q - 1, 0)];
    const Vec3 along = glm::length(tangent) > 1e-6f ? glm::normalize(tangent) : up;
    const bool fanned = beam->sheets != 0;
    // A record with 0 sheets gets one ribbon turned to the camera; otherwise the sheets are fixed
    // by the frame.
    Vec3 base = fanned ? Perpendicular(up, along) : glm::cross(along, at.facing[2]);
    // The path runs along the reference direction here, so another axis has to give the width.
    if (Squared(base) < Degenerate) base = fanned ? Perpendicular(right, along) : at.facing[0];
    for (int sheet = 0; sheet < Sheets(*beam); ++sheet) {
      // Half a turn is enough, since a sheet extends to both sides: 3 sheets stand at 0, 60 and
      // 120 degrees.
      const Vec3 side = Unit(sheet == 0 ? base : TurnAbout(along, 180.f * float(sheet) / float(beam->sheets)) * base);
      vertices[2 * (sheet * points + q)].position = path[q] - side * at.halfWidth;
      vertices[2 * (sheet * points + q) + 1].position = path[q] + side * at.halfWidth;
    }
  }
}

}  // namespace orvessa
