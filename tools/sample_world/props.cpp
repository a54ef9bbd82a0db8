/*
 * Carves the props of the sample world: lamp post, market stall with its awning picture, barrel,
 * paving and ship. Each shape is built by one carver whose paint, surface, variation and place
 * last until they are changed, so the order of the steps matters. The lantern is shared by lamp
 * post and ship; it is carved around the carver's current place and puts that place back
 * afterwards.
 */
#include "sample_world/props.h"

namespace modelling {
namespace {

// Leaves the carver textured, white and without variation, so it has to be the last part of a
// shape.
void CarveAwning(Carver& c) {
  constexpr int Stripes = 8;
  constexpr float HalfWidth = 1.6f;
  c.surface = Surface::Textured;
  c.color = Vec3(1);
  c.variation = 0;
  // Across the width u runs from 0 to 4. The picture holds two stripes, so this gives 8 stripes,
  // each 0.4 wide.
  c.map = [](Vec3 p) { return Vec2((p.x / HalfWidth + 1) * Stripes / 4, (p.z - p.y) / 6); };
  // From the tips of the valance up to the back; the cloth sags between its poles.
  constexpr Vec2 Section[] = {{1.06f, 2.08f}, {1.05f, 2.22f}, {0.1f, 2.44f}, {-0.95f, 2.82f}};
  c.Sheet(
      2 * Stripes, 3,
      [&](int i, int j) {
        // There are two columns to a stripe, so the odd ones lie in the middle of a stripe.
        // Lowering them by 0.12 on the front edge gives each stripe a pointed tip.
        return Vec3(HalfWidth * (float(i) / Stripes - 1), Section[j].y - (j == 0 && i % 2 ? 0.12f : 0), Section[j].x);
      },
      Vec3(0.9f));
}

void CarveHull(Carver& c) {
  constexpr int Frames = 12;
  // `rise` runs from the keel to the rail.
  const auto onHull = [](float side, int frame, float rise) {
    // `side` also reverses the direction along the hull, so the sheets of both sides wind the same
    // way and face outwards. The beam is full amidships and closes to 0 at both ends.
    const float along = side * (2.0f * frame / Frames - 1),
                beam = std::sqrt(Saturate(1 - std::pow(std::abs(along), 2.6f)));
    // The rail is 1.5 high amidships, 2.4 at the stern and 2.8 at the bow, which lies towards +x.
    const float rail = 1.5f + 0.9f * Square(along) + 0.4f * std::max(along, 0.0f);
    return Vec3(along * Mix(6, 7.2f, rise), Mix(-0.6f, rail, rise), side * beam * Mix(0.9f, 2.1f, std::sqrt(rise)));
  };
  constexpr float Strakes[] = {0, 0.45f, 0.74f, 0.84f, 1};
  for (const float side : {-1.0f, 1.0f}) {
    for (int strake = 0; strake < 4; ++strake) {
      c.Paint(strake == 2 ? 0xb89a68 : 0x5d4433);
      c.Sheet(Frames, 1, [&](int i, int j) { return onHull(side, i, Strakes[strake + j]); }, Rgb(0x6b5039));
    }
  }
  c.Paint(0x8a6a4b);
  // The deck spans the hull at the top of the pale strake, by mirroring one side, and so lies
  // below the rail.
  c.Sheet(Frames, 1, [&](int i, int j) { return onHull(1, i, Strakes[3]) * Vec3(1, 1, j ? -1 : 1); });
  c.Paint(0x6b5039);
  c.Box({-4.4f, 2.1f, 0}, {1.2f, 0.7f, 1.1f});
}

void CarveMast(Carver& c, float x, float height) {
  c.Paint(0x6b5039);
  c.Rod({x, 1, 0}, {x, height, 0}, 0.16f, 0.07f, 6);
  for (const float share : {0.48f, 0.78f}) {
    // The yards stand at a slant to the hull, and the upper one is shorter: 0.72 of `arm` against
    // 1.02 for the lower.
    const Vec3 middle(x + 0.2f, height * share, 0), arm = Vec3(1.5f, 0, 2.2f) * (1.5f - share);
    c.Paint(0x6b5039);
    c.Rod(middle - arm, middle + arm, 0.06f, 0.06f, 5);
    c.Paint(0xe0d3b8);
    // The sails are furled: two rolls on each yard, thick at the mast and thin towards the ends.
    for (const float side : {-0.92f, 0.92f})
      c.Rod(middle - Vec3(0, 0.22f, 0), middle + arm * side - Vec3(0, 0.1f, 0), 0.24f, 0.1f, 6);
  }
  c.Paint(0x4a3f35);
  for (const float side : {-1.9f, 1.9f}) {
    for (const float aft : {-0.4f, -1.2f}) c.Rod({x, height * 0.92f, 0}, {x + aft, 1.5f, side}, 0.022f, 0.022f, 3);
  }
  c.Paint(0xb4533c);
  c.Sheet(
      3, 1,
      [&](int i, int j) {
        // The pennant streams towards the stern and narrows from 0.39 at the mast to a point at i
        // = 3, with a small zigzag sideways.
        return Vec3(x - 0.55f * i, height - 0.2f - 0.05f * i + (j - 0.5f) * 0.13f * (3 - i), 0.1f * (i % 2));
      },
      c.color);
}

}  // namespace

void CarveLantern(Carver& c, float radius) {
  const Pose place = c.place;
  // From here on all measures are in multiples of the radius, with the flame at the origin.
  c.place = place * At({}, 0, radius);
  c.Paint(Iron);
  c.Lathe({}, {{0.9f, 0}, {0.9f, 1.12f}, {1.02f, 1.12f}, {1.55f, 0.36f}, {1.75f, 0.3f}, {1.85f, 0}}, 6, 30);
  c.Lathe({}, {{-1.28f, 0}, {-1.28f, 0.86f}, {-1.08f, 0.86f}, {-1.08f, 0}}, 6, 30);
  for (int i = 0; i < 6; ++i) {
    // Half a step of 60 degrees puts the bars at 30, 90 and so on, over the edges of the six-sided
    // body, which is turned by 30 degrees.
    const float angle = (i + 0.5f) * Pi / 3;
    c.Rod(Ring{-1.1f, 0.74f}.PointAt(angle), Ring{0.92f, 0.94f}.PointAt(angle), 0.075f, 0.075f, 4);
  }
  // The panes are brightest at the height of the flame.
  const size_t first = c.shape.size();
  c.surface = Surface::Glowing;
  c.color = FlameColor;
  c.Lathe({}, {{-1.08f, 0.7f}, {-0.2f, 0.79f}, {0.9f, 0.9f}}, 6, 30);
  for (size_t i = first; i < c.shape.size(); ++i) {
    for (Corner& corner : c.shape[i].corners) {
      // The rings of the panes lie at -1.08, -0.2 and 0.9 radii, so only the middle one is within
      // half a radius and keeps its full colour.
      if (std::abs(corner.position.y - place.position.y) > radius / 2) corner.color *= Vec3(0.55f, 0.36f, 0.2f);
    }
  }
  c.surface = Surface::Matt;
  c.place = place;
}

Shape LampPost() {
  Carver c;
  c.Paint(Iron);
  c.Lathe({},
          {{0, 0.16f},
           {0.2f, 0.14f},
           {0.36f, 0.06f},
           {0.9f, 0.05f},
           {0.94f, 0.07f},
           {0.98f, 0.045f},
           {3.08f, 0.035f},
           {3.2f, 0}},
          7);
  c.Beam({0, 3, 0}, {0.58f, 3.04f, 0}, 0.022f, 0.022f);
  c.Beam({0, 2.7f, 0}, {0.3f, 3.02f, 0}, 0.014f, 0.014f);
  // The hook starts inside the lantern's cap, whose tip is 1.85 * 0.155 = 0.29 above the flame.
  c.Rod(LampPostFlame + Vec3(0, 0.26f, 0), LampPostFlame + Vec3(0, 0.38f, 0), 0.012f, 0.012f, 4);
  c.place = At(LampPostFlame);
  CarveLantern(c, 0.155f);
  return c.shape;
}

Shape Stall() {
  Carver c(5);
  c.variation = 0.08f;
  c.Paint(0x7a5b40);
  for (int plank = -4; plank <= 4; ++plank) c.Box({plank * 0.3f, 0.47f, 0}, {0.145f, 0.47f, 0.42f});
  c.Paint(0x8c6b4a);
  c.Box({0, 0.97f, 0}, {1.45f, 0.04f, 0.52f});
  c.Paint(0x5e4632);
  for (const float x : {-1.45f, 1.45f}) {
    c.Beam({x, 0, 0.8f}, {x, 2.25f, 0.8f}, 0.045f, 0.045f);
    // The back poles are taller, to meet the cloth that climbs from front to back.
    c.Beam({x, 0, -0.8f}, {x, 2.74f, -0.8f}, 0.045f, 0.045f);
  }
  float x = -1.05f;
  for (const uint32_t fruit : {0xc4683a, 0xd2a445, 0x86964a, 0xa8453f}) {
    c.Paint(0x9b7a52);
    c.Box({x, 1.06f, 0.12f}, {0.3f, 0.06f, 0.29f});
    c.Paint(fruit);
    for (int i = 0; i < 9; ++i) {
      // Three rows of three, with the middle fruit raised to make a heap.
      c.Ball({x + (i % 3 - 1) * 0.19f, i == 4 ? 1.23f : 1.16f, 0.12f + (i / 3 - 1) * 0.17f}, Vec3(0.088f), 4, 6);
    }
    x += 0.7f;
  }
  CarveAwning(c);
  return c.shape;
}

std::shared_ptr<const Raster> AwningTexture() {
  constexpr int Size = 64;
  Dice dice(8);
  std::vector<uint8_t> pixels;
  for (int y = 0; y < Size; ++y) {
    for (int x = 0; x < Size; ++x) {
      const bool seam = x % (Size / 2) == 3 || x % (Size / 2) == Size / 2 - 4;
      // A seam swaps the two colours, so each stripe has a thin line of the other near both of its
      // edges. The checkered darkening looks like a weave.
      const Vec3 thread = Rgb((x < Size / 2) != seam ? 0xb4533c : 0xe3d7be) * (dice(0.94f, 1) - 0.05f * ((x + y) % 2));
      for (int i = 0; i < 3; ++i) pixels.push_back(uint8_t(std::lround(255 * ToShown(thread[i]))));
      pixels.push_back(255);
    }
  }
  return std::make_shared<const Raster>(Size, Size, pixels);
}

Shape Barrel() {
  Carver c(6);
  c.variation = 0.08f;
  c.Paint(0x7c5a3c);
  c.Lathe({}, {{0, 0.27f}, {0.28f, 0.33f}, {0.56f, 0.33f}, {0.84f, 0.27f}, {0.84f, 0.24f}, {0.8f, 0.24f}, {0.8f, 0}},
          10);
  c.Paint(0x4a443e);
  // The hoops follow the bulge of the staves and stand out by about 0.008; at height 0.16 the wood
  // is 0.304 wide and the hoop 0.312.
  c.Lathe({}, {{0.16f, 0.312f}, {0.21f, 0.323f}}, 10);
  c.Lathe({}, {{0.63f, 0.323f}, {0.68f, 0.312f}}, 10);
  return c.shape;
}

Shape Paving(int columns, int rows, uint32_t seed) {
  constexpr float HalfJoint = 0.028f, JointDepth = 0.012f;
  Carver c(seed);
  Dice dice(seed + 1);
  c.variation = 0.07f;
  const auto level = [&](Vec2 from, Vec2 to, float y) {
    c.Quad({from.x, y, from.y}, {from.x, y, to.y}, {to.x, y, to.y}, {to.x, y, from.y});
  };
  for (int row = 0; row < rows; ++row) {
    // Every second row is shifted by half a slab, so the joints are staggered and the left and
    // right edges are stepped.
    const Vec2 start = Vec2(row % 2 * 0.5f - columns / 2.0f, row - rows / 2.0f) * SlabWidth;
    c.Paint(0x756c5c);
    // One dark strip lies under the whole row, slightly lower, and shows through the gaps between
    // the slabs as joints.
    level(start, start + Vec2(columns, 1) * SlabWidth, -JointDepth);
    for (int column = 0; column < columns; ++column) {
      const Vec2 corner = start + Vec2(column * SlabWidth, 0);
      // Squaring favours small numbers, so more slabs are close to the first colour.
      c.color = glm::mix(Rgb(0xa2967f), Rgb(0x989488), Square(dice()));
      level(corner + HalfJoint, corner + SlabWidth - HalfJoint, 0);
    }
  }
  return c.shape;
}

Shape Ship() {
  Carver c(7);
  CarveHull(c);
  CarveMast(c, -2.4f, 11);
  CarveMast(c, 2.2f, 12.5f);
  c.Paint(0x6b5039);
  const Vec3 bowsprit(10.5f, 4.2f, 0);
  c.Rod({6.4f, 2.4f, 0}, bowsprit, 0.12f, 0.05f, 5);
  c.Paint(0x4a3f35);
  // The ropes are tied a little below the mast tops, at 11.6 of 12.5 and 10.2 of 11; a change of
  // mast height has to be repeated here.
  c.Rod({2.2f, 11.6f, 0}, bowsprit, 0.022f, 0.022f, 3);
  c.Rod({2.2f, 11.6f, 0}, {-2.4f, 10.2f, 0}, 0.022f, 0.022f, 3);
  c.Rod({-7, 2.4f, 0}, {-2.4f, 10.2f, 0}, 0.022f, 0.022f, 3);
  // Moves everything carved afterwards to the stern, so the lantern comes last.
  c.place = At({-6.9f, 2.9f, 0});
  CarveLantern(c, 0.2f);
  return c.shape;
}

}  // namespace modelling
