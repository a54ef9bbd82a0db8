/*
 * Works out how much sun and sky the things of a tile block, by keeping the greatest height in a
 * grid seen along one direction. Shade feeds each facet into two such skylines, one towards the
 * sun and one straight up, and then asks them about points. All things must be added before
 * OnGround or Bake is called, as a thing added later casts no shadow on what was already asked.
 */
#include "land/shade.h"

#include <algorithm>

namespace modelling::land {
namespace {

constexpr float Nothing = -1000;

/// Points that fill a level disc of radius 1 evenly.
template <int Count>
const std::array<Vec3, Count>& Disc() {
  static const auto points = [] {
    constexpr float GoldenAngle = 2.39996f;
    std::array<Vec3, Count> all;
    // The square root gives every point the same share of the disc's area; without it they would
    // crowd in the middle.
    for (int i = 0; i < Count; ++i)
      all[i] = Vec3(std::cos(i * GoldenAngle), 0, std::sin(i * GoldenAngle)) * std::sqrt((i + 0.5f) / Count);
    return all;
  }();
  return points;
}

float Cross(Vec2 a, Vec2 b) { return a.x * b.y - a.y * b.x; }

}  // namespace

// The lean is how far a ray moves sideways for each metre it rises. Texels of 0.035 give a grid of
// 857 blocks a side, so blocks get memory only when something falls into them.
Skyline::Skyline(Vec3 direction, float texel)
    : lean(Vec2(direction.x, direction.z) / direction.y),
      texel(texel),
      blocksInRow(int(2 * Reach / texel) / BlockSide),
      blocks(blocksInRow * blocksInRow) {}

void Skyline::Add(Vec3 a, Vec3 b, Vec3 c) {
  const Vec2 p = TexelOf(a), q = TexelOf(b), r = TexelOf(c);
  const float area = Cross(q - p, r - p);
  // Seen edge-on, a triangle covers no texels, and its area could not serve as a divisor.
  if (std::abs(area) < 1e-3f) return;
  const glm::ivec2 low = glm::max(glm::ivec2(glm::min(p, glm::min(q, r))), 0);
  const glm::ivec2 high = glm::min(glm::ivec2(glm::max(p, glm::max(q, r))), blocksInRow * BlockSide - 1);
  for (int y = low.y; y <= high.y; ++y) {
    for (int x = low.x; x <= high.x; ++x) {
      const Vec2 at = Vec2(x, y) + 0.5f - p;
      // The shares of b and c at the middle of the texel. Dividing by the signed area makes them
      // positive inside whichever way the triangle winds.
      const float ofB = Cross(at, r - p) / area, ofC = Cross(q - p, at) / area;
      if (ofB < 0 || ofC < 0 || ofB + ofC > 1) continue;
      auto& block = blocks[y / BlockSide * blocksInRow + x / BlockSide];
      if (!block) (block = std::make_unique<std::array<float, BlockSide * BlockSide>>())->fill(Nothing);
      float& top = (*block)[y % BlockSide * BlockSide + x % BlockSide];
      top = std::max(top, a.y + (b.y - a.y) * ofB + (c.y - a.y) * ofC);
    }
  }
}

float Skyline::Over(Vec3 point) const {
  // Points beyond the grid take the texel at its border.
  const glm::ivec2 at = glm::clamp(glm::ivec2(TexelOf(point)), 0, blocksInRow * BlockSide - 1);
  const auto& block = blocks[at.y / BlockSide * blocksInRow + at.x / BlockSide];
  return (block ? (*block)[at.y % BlockSide * BlockSide + at.x % BlockSide] : Nothing) - point.y;
}

void Shade::Add(const Shape& shape, const Pose& place) {
  for (const Facet& facet : shape) {
    for (Skyline* skyline : {&sun, &sky})
      skyline->Add(place(facet.corners[0].position), place(facet.corners[1].position),
                   place(facet.corners[2].position));
  }
}

Shade::Amounts Shade::OnGround(Vec3 point, float blur) const {
  constexpr int SunSamples = 10, SkySamples = 16;
  constexpr float LeastHeight = 0.025f, SkyReach = 0.3f;
  Amounts taken{0, 0};
  // Each of the ten samples that meets something adds a tenth. The blur widens the disc, which
  // softens the edge of the shadow.
  for (const Vec3& offset : Disc<SunSamples>())
    taken.sun += (sun.Over(point + offset * blur) > LeastHeight) / float(SunSamples);
  for (const Vec3& offset : Disc<SkySamples>())
    taken.sky += Ease(0.03f, 0.3f, sky.Over(point + offset * (SkyReach + blur))) / SkySamples;
  return taken;
}

void Shade::Bake(Shape& shape, const Pose& place) const {
  constexpr float StepOff = 0.07f, LeastHeight = 0.12f;
  // Turns the sun into the shape's own space, where the normals are.
  const Vec3 ownSun = glm::conjugate(place.rotation) * TowardsSun;
  for (Facet& facet : shape) {
    const float lit = glm::dot(facet.normal, ownSun);
    // Facets turned from the sun have no sunlight to lose. For one that faces it almost directly,
    // taking the sun's part away would leave next to nothing to normalize.
    if (lit <= 0 || lit > 0.99f) continue;
    float shadow = 0;
    for (const Corner& corner : facet.corners) {
      // Asks halfway between middle and corner and a step off the surface, so that a facet is not
      // shaded by itself or by the neighbours at its edges.
      const Vec3 point =
          place(glm::mix(facet.Center(), corner.position, 0.5f)) + place.rotation * facet.normal * StepOff;
      shadow += (sun.Over(point) > LeastHeight) / 3.0f;
    }
    // Takes away the part of the normal that points to the sun: in full shadow the facet ends up
    // at right angles to it.
    facet.normal = glm::normalize(facet.normal - ownSun * lit * shadow);
  }
}

}  // namespace modelling::land
