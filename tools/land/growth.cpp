/*
 * Carves trees, bushes, rocks and tufts of grass from a seed, with no state kept between calls.
 * GrowTree sends a spruce to stacked cones and every other kind to a crown of balls on a trunk;
 * both give wood and crown as separate shapes. Less detail means fewer tiers or balls with fewer
 * sides, while the seed picks the same foliage colour at each level, so that a tree keeps its hue
 * when its detail changes. Trees come one unit high, whereas bushes and rocks are carved to a
 * given size.
 */
#include "land/growth.h"

#include "modelling/carver.h"

namespace modelling::land {
namespace {

using orvessa::sample::ThingKind;

constexpr uint32_t Snow = 0xe8eef4;

/// Whitens the facets that face upwards.
void SnowOn(Shape& shape, float leastUp) {
  for (Facet& facet : shape) {
    for (Corner& corner : facet.corners) corner.color = facet.normal.y > leastUp ? Rgb(Snow) * 0.92f : corner.color;
  }
}

Tree SpruceTree(uint32_t seed, Detail detail, bool snowy) {
  constexpr uint32_t Needles[] = {0x4c6650, 0x3f5850, 0x4c6650, 0x55624e};
  const int tiers = detail == Detail::Far ? 3 : 5, sides = detail == Detail::Far ? 5 : 7;
  Carver wood(seed), crown(seed);
  wood.Paint(0x5e4632);
  wood.Lathe({}, {{-0.05f, 0.032f}, {0.3f, 0.018f}}, detail == Detail::Near ? 6 : 3);
  crown.variation = 0.07f;
  for (int tier = 0; tier < tiers; ++tier) {
    const float share = float(tier) / tiers, y = 0.19f + 0.72f * share, radius = 0.215f * (1 - 0.82f * share);
    // With five tiers a cone is 0.32 high, but the last one starts at y = 0.766 and is cut to
    // 0.234, so that the tip ends at exactly 1.
    const float height = std::min(1 - y, 1.6f / tiers), turn = 40.0f * (tier + seed % 9);
    crown.Paint(Needles[seed % 4], 0.7f);
    if (detail == Detail::Near || tier == 0) crown.Lathe({0, y, 0}, {{0.03f, 0}, {0, radius}}, sides, turn);
    crown.Paint(Needles[seed % 4], 0.82f + 0.33f * share);
    // The snow line lies on the cone itself, at a fifth of its height and four fifths of its
    // radius, so snow changes the colours but not the outline. Without it the line is the rim, and
    // the band below has no height.
    const Ring snowLine = snowy && detail != Detail::Far ? Ring{height * 0.2f, radius * 0.8f} : Ring{0, radius};
    crown.Lathe({0, y, 0}, {{0, radius}, snowLine}, sides, turn);
    // At the far level a snowy cone is white as a whole, except the lowest.
    if (snowy && (detail != Detail::Far || tier > 0)) crown.Paint(Snow, 0.85f);
    crown.Lathe({0, y, 0}, {snowLine, {height, 0}}, sides, turn);
  }
  return {wood.shape, crown.shape};
}

Tree LeafyTree(uint32_t seed, Detail detail, bool birch) {
  constexpr uint32_t Leaves[] = {0x7e8a48, 0x6c7840, 0x7e8a48, 0x66843f},
                     BirchLeaves[] = {0xa3a85a, 0x86964a, 0xc9a661, 0xa3a85a};
  // Centre and radius.
  constexpr Vec4 Crowns[] = {{0, 0.75f, 0, 0.23f},           {0.18f, 0.6f, 0.05f, 0.17f},
                             {-0.17f, 0.62f, -0.06f, 0.18f}, {-0.02f, 0.6f, 0.18f, 0.16f},
                             {0.05f, 0.59f, -0.18f, 0.16f},  {0.05f, 0.89f, 0.02f, 0.14f}};
  Carver wood(seed), crown(seed);
  const Vec3 fork(0.02f, 0.36f, 0), shape = birch ? Vec3(0.62f, 1, 0.62f) : Vec3(1);
  // Wood and crown share one scale, or the branches of the slim birch would miss the balls they
  // lead to.
  wood.place.scale = crown.place.scale = shape;
  wood.Paint(birch ? 0xc9ccc6 : 0x5e4a3a);
  wood.variation = birch ? 0.2f : 0.05f;
  wood.Lathe({}, {{-0.05f, 0.05f}, {0.05f, 0.034f}, {0.36f, 0.026f, -1, 0, 0.02f}, {0.6f, 0.012f}},
             detail == Detail::Near ? 6 : 3);
  if (detail == Detail::Near) {
    for (const int branch : {1, 2, 3}) wood.Rod(fork - Vec3(0, 0.03f, 0), Crowns[branch], 0.018f, 0.01f, 4);
  }
  crown.variation = 0.07f;
  const int level = int(detail), count = std::array{1, 4, 6}[level];
  for (int i = 0; i < count; ++i) {
    const Vec4 ball = detail == Detail::Far ? Vec4(0, 0.68f, 0, 0.34f) : Crowns[i];
    // Higher balls are brighter: the factor is 0.88 at a height of 0.59 and 1.07 at 0.89.
    crown.Paint((birch ? BirchLeaves : Leaves)[seed % 4], 0.5f + 0.64f * ball.y);
    crown.Ball(ball, Vec3(1, birch ? 0.95f : 0.78f, 1) * ball.w, std::array{4, 4, 5}[level], std::array{5, 6, 8}[level],
               0.1f);
  }
  return {wood.shape, crown.shape};
}

}  // namespace

Tree GrowTree(ThingKind kind, uint32_t seed, Detail detail, bool snowy) {
  return kind == ThingKind::Spruce ? SpruceTree(seed, detail, snowy)
                                   : LeafyTree(seed, detail, kind == ThingKind::Birch);
}

Shape Bush(Vec3 size, uint32_t seed) {
  Carver c(seed);
  c.variation = 0.08f;
  c.Paint(seed % 3 ? 0x5c6b45 : 0x6c7840);
  c.Ball({0, size.y * 0.3f, 0}, size * Vec3(0.42f, 0.55f, 0.42f), 4, 6, 0.12f);
  c.Ball({size.x * 0.33f, size.y * 0.15f, 0}, size * Vec3(0.3f, 0.4f, 0.3f), 3, 5, 0.12f);
  return c.shape;
}

Shape Rock(Vec3 size, uint32_t seed, bool snowy) {
  Carver c(seed);
  c.variation = 0.08f;
  c.Paint(seed % 2 ? 0x77736a : 0x8b867b);
  // Spans from half the height below the ground to 0.9 above it, so that no gap opens under the
  // rock on a slope.
  c.Ball({0, size.y * 0.2f, 0}, size * Vec3(0.5f, 0.7f, 0.42f), 4, 5, 0.2f);
  if (snowy) SnowOn(c.shape, 0.6f);
  return c.shape;
}

Shape Tuft(uint32_t seed, bool inWood) {
  Carver c(seed);
  Dice dice(seed + 1);
  c.Paint(inWood ? 0x6c7840 : 0x7e8a48, dice(0.85f, 1.15f));
  for (int blade = 0; blade < 3; ++blade) {
    // The side is the outward direction turned by a right angle, so the blade shows its width to
    // whoever looks at the tuft's middle.
    const Vec3 out = Ring{0, 1}.PointAt(blade * 2.1f + dice()), side = Vec3(out.z, 0, -out.x) * 0.06f;
    const Vec3 tip = out * dice(0.12f, 0.3f) + Vec3(0, dice(0.28f, 0.55f), 0);
    c.Triangle(-side, side, tip);
    c.Triangle(side, -side, tip);
  }
  // Blades are lit as the ground is: by their own sides half of them would be black.
  for (Facet& facet : c.shape) facet.normal = glm::normalize(facet.normal * 0.25f + Vec3(0, 1, 0));
  // Comes after the normals were turned upwards, so that the blossom keeps its own.
  if (dice() < (inWood ? 0.1f : 0.3f)) {
    constexpr uint32_t Blossoms[] = {0xf1ebdf, 0xe8cf6a, 0xf1ebdf, 0xc3a8ec, 0xb4533c};
    c.Paint(inWood ? 0xb4533c : Blossoms[seed % 5]);
    c.Ball({0.03f, inWood ? 0.14f : 0.4f, 0}, inWood ? Vec3(0.13f, 0.07f, 0.13f) : Vec3(0.07f, 0.045f, 0.07f), 2, 4);
  }
  return c.shape;
}

}  // namespace modelling::land
