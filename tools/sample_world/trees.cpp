/*
 * Builds two kinds of tree in a space where a tree is about 1 high, and lets the carver's scale
 * stretch it to the height asked for. Each function sets the seed and the scale first, then lays
 * down the wood, then the leaves, and hands back the carver's shape.
 */
#include "sample_world/trees.h"

#include "modelling/carver.h"

namespace modelling {

Shape Spruce(float height, uint32_t seed, uint32_t needles) {
  Carver c(seed);
  c.place.scale = Vec3(height);
  c.Paint(0x5c4636);
  c.Rod({}, {0, 0.3f, 0}, 0.03f, 0.022f, 6);
  c.variation = 0.07f;
  for (int tier = 0; tier < 4; ++tier) {
    const float radius = 0.235f - tier * 0.048f;
    c.Paint(needles, 0.82f + 0.1f * tier);
    // The top tier starts at 0.13 + 3 * 0.185 = 0.685 and rises by 0.315, so the tip is at exactly
    // 1.
    c.Lathe({0, 0.13f + tier * 0.185f, 0}, {{0.02f, 0}, {0, radius}, {0.16f, radius * 0.44f}, {0.315f, 0}}, 8,
            40.0f * (tier + seed % 9));
  }
  return c.shape;
}

Shape BroadTree(float height, uint32_t seed, uint32_t leaves) {
  Carver c(seed);
  c.place.scale = Vec3(height);
  c.Paint(0x5e4a3a);
  const Vec3 fork(0.02f, 0.34f, 0);
  c.Rod({}, fork + Vec3(0, 0.02f, 0), 0.042f, 0.028f);
  c.Rod(fork, {0.16f, 0.54f, 0.03f}, 0.022f, 0.012f, 5);
  c.Rod(fork, {-0.13f, 0.56f, -0.04f}, 0.022f, 0.012f, 5);
  c.variation = 0.07f;
  // Centre and radius.
  constexpr Vec4 Crowns[] = {{0, 0.74f, 0, 0.23f},         {0.18f, 0.6f, 0.05f, 0.17f},  {-0.18f, 0.63f, 0.02f, 0.175f},
                             {0.03f, 0.6f, -0.17f, 0.17f}, {0.02f, 0.62f, 0.17f, 0.16f}, {0.05f, 0.88f, 0.02f, 0.14f}};
  for (const Vec4& crown : Crowns) {
    c.Paint(leaves, 0.45f + 0.64f * crown.y);
    c.Ball(crown, Vec3(1, 0.78f, 1) * crown.w, 6, 9, 0.09f);
  }
  return c.shape;
}

}  // namespace modelling
