/*
 * Models items for icons out of simple solids. CarveItem finds the function for the item's form in
 * a table, gives a fresh Bench the item's colours and lets the function cut the model on it.
 * Paint, place and variation stay as last set and apply to the cuts that follow, so the order of
 * calls within a function matters. The viewer is on the side of negative z: what has the smaller z
 * lies in front.
 */
#include "icons/item_carvings.h"

#include <map>

#include "modelling/carver.h"

namespace modelling {
namespace {

constexpr uint32_t Cork = 0xa87848, Ink = 0x4a4038, Twine = 0x8a6a44, Page = 0xf0e6cc;

/// A carver with the two colours of an item, and cuts for things that are seen from one side only.
struct Bench : Carver {
  void Main(float brightness = 1) { Paint(look.color, brightness); }
  void Trim(float brightness = 1) { Paint(look.trim, brightness); }
  void Tilt(Vec3 degrees, Vec3 position = {}) {
    // The roll comes first, in the item's own plane, and the tipped result is what the viewer
    // sees. This suits flat things such as a letter. Like Lean, it replaces the former place and
    // does not add to it.
    place = {position, Turn({degrees.x, degrees.y, 0}) * Turn({0, 0, degrees.z})};
  }
  /// The roll comes last, as seen in the picture.
  void Lean(Vec3 degrees, Vec3 position = {}) {
    place = {position, Turn({0, 0, degrees.z}) * Turn({degrees.x, 0, 0}) * Turn({0, degrees.y, 0})};
  }

  /// A low pyramid from `peak` to an outline at depth `z`.
  void Boss(Vec3 peak, const std::vector<Vec2>& outline, float z = 0) {
    // One triangle for each edge of the outline; the modulo joins the last point to the first. The
    // outline may be notched, but the peak has to see each edge from inside, or triangles would
    // overlap.
    for (size_t i = 0; i < outline.size(); ++i) {
      Vec3 a(outline[i], z), b(outline[(i + 1) % outline.size()], z);
      // A triangle whose normal points away from the viewer is turned over, so outlines may run
      // either way round.
      if (glm::cross(a - peak, b - peak).z > 0) std::swap(a, b);
      Triangle(peak, a, b);
    }
  }
  /// A rod that bends towards `over`.
  void Bend(Vec3 from, Vec3 over, Vec3 to, float fromRadius, float toRadius, int pieces = 6) {
    // A quadratic Bézier curve. It is drawn towards `over` without reaching it: halfway along, the
    // point is a quarter `from`, half `over` and a quarter `to`.
    const auto at = [&](float t) { return glm::mix(glm::mix(from, over, t), glm::mix(over, to, t), t); };
    for (int i = 0; i < pieces; ++i) {
      const float a = float(i) / pieces, b = float(i + 1) / pieces;
      // Each piece runs a little past both of its ends, so that neighbours overlap and no gap
      // opens at the outside of the bend.
      Rod(at(a - 0.015f), at(b + 0.015f), Mix(fromRadius, toRadius, a), Mix(fromRadius, toRadius, b), 6);
    }
  }
  /// A ring, or an arc of one, that faces the viewer.
  void Hoop(Vec3 center, float radius, float thickness, float from = 0, float to = 360) {
    constexpr int Around = 5;
    // One piece for each full 25 degrees: 14 for a whole ring, 7 for a half. An arc has to span at
    // least 25 degrees, since the count is a divisor below.
    const int pieces = int(std::abs(to - from) / 25);
    Sheet(pieces, Around, [&](int i, int j) {
      const float along = glm::radians(Mix(from, to, float(i) / pieces)), round = j * 2 * Pi / Around;
      const float reach = radius + thickness * std::cos(round);
      return center + Vec3(reach * std::cos(along), reach * std::sin(along), thickness * std::sin(round));
    });
  }
  // The point is `height` below the center and the flat top 0.75 of it above, so the stone is 1.75
  // heights tall. The last ring has no width and closes the top.
  void Gem(Vec3 center, float width, float height, int sides = 6) {
    Lathe(center, {{-height, 0}, {height * 0.25f, width}, {height * 0.75f, width * 0.6f}, {height * 0.75f, 0}}, sides,
          12);
  }
  // Stands on `foot` and is widest at 68% of its height, from where it narrows to the tip.
  void Spike(Vec3 foot, float width, float height) {
    Lathe(foot, {{0, 0}, {height * 0.18f, width * 0.8f}, {height * 0.68f, width}, {height, 0}}, 6, 15);
  }
  void Leaf(Vec2 from, Vec2 to, float width, float z = 0) {
    // `side` is at right angles to the leaf, which is widest at 45% of its length. From {0, 0} to
    // {0, 1} with width 0.2 the side corners are {0.2, 0.45} and {-0.2, 0.45}. The ends must
    // differ, as a zero length has no direction.
    const Vec2 middle = glm::mix(from, to, 0.45f), side = glm::normalize(Vec2(to.y - from.y, from.x - to.x)) * width;
    Boss({middle, z - width * 0.6f}, {from, middle + side, to, middle - side}, z);
  }
  // Two discs, the smaller and brighter one in front. It leaves the bright trim as the paint, so
  // cuts made after it have to choose their own.
  void Seal(Vec3 center, float radius) {
    Trim();
    Rod(center + Vec3(0, 0, 0.05f), center - Vec3(0, 0, 0.05f), radius, radius * 0.85f, 9);
    Trim(1.5f);
    Rod(center, center - Vec3(0, 0, 0.09f), radius * 0.55f, radius * 0.4f, 5);
  }

  // Has to be set before Main or Trim, which read their colours from it.
  orvessa::sample::ItemLook look;
};

// ---- Money and stones

void Coin(Bench& c) {
  c.Lean({-22, 0, 0});
  // A pile of four, each 0.18 thick at steps of 0.2. The thin gaps, the shift of every other coin
  // by 0.06 and its other shade keep them apart to the eye.
  for (int i = 0; i < 4; ++i) {
    c.Main(i % 2 ? 1 : 0.85f);
    c.Rod({0.55f + i % 2 * 0.06f, -0.6f + i * 0.2f, 0.7f}, {0.55f + i % 2 * 0.06f, -0.42f + i * 0.2f, 0.7f}, 0.62f,
          0.62f, 10);
  }
  c.Tilt({8, 22, 0}, {-0.25f, 0.05f, -0.5f});
  c.Trim();
  c.Rod({0, 0, 0.1f}, {0, 0, -0.04f}, 0.76f, 0.76f, 14);
  c.Main(1.1f);
  c.Hoop({0, 0, -0.04f}, 0.72f, 0.1f);
  // A four-pointed star: the corners lie in turn far out at 0.5 and close in at 0.13. Its edge is
  // just in front of the coin's face.
  c.Boss({0, 0, -0.25f},
         {{0, 0.5f},
          {0.13f, 0.13f},
          {0.5f, 0},
          {0.13f, -0.13f},
          {0, -0.5f},
          {-0.13f, -0.13f},
          {-0.5f, 0},
          {-0.13f, 0.13f}},
         -0.05f);
}

void CutGem(Bench& c) {
  c.Lean({-18, 0, 0});
  c.variation = 0.18f;
  c.Gem({}, 1, 0.95f, 8);
}

void Crystal(Bench& c) {
  c.variation = 0.14f;
  c.Lean({-10, 0, -6});
  c.Spike({0, -1, 0}, 0.42f, 2);
  c.Main(0.8f);
  // The side spikes are cut at the origin and moved by Lean, so each turns about its own foot.
  c.Lean({-10, 20, 36}, {-0.1f, -0.95f, -0.3f});
  c.Spike({}, 0.24f, 1.15f);
  c.Lean({-10, 40, -42}, {0.05f, -1, -0.4f});
  c.Spike({}, 0.22f, 0.95f);
}

void Geode(Bench& c) {
  c.Trim();
  c.Ball({0, -0.3f, 0.2f}, {0.95f, 0.6f, 0.6f}, 4, 7, 0.12f);
  c.Main();
  c.variation = 0.16f;
  // x is the angle, used for both yaw and roll, and y the height, from which the width follows:
  // {-38, 1.05} leans by -38 degrees and is 0.252 wide. The common foot is sunk in the rock.
  for (const Vec2& shard : {Vec2(4, 1.35f), Vec2(42, 1), Vec2(-38, 1.05f)}) {
    c.Lean({-25, shard.x, shard.x}, {0, -0.35f, -0.25f});
    c.Spike({}, 0.24f * shard.y, shard.y);
  }
}

void Ore(Bench& c) {
  c.variation = 0.15f;
  c.Lean({-20, 15, 25});
  c.Ball({-0.1f, 0.15f, 0.2f}, {0.95f, 0.62f, 0.6f}, 3, 6, 0.2f);
  c.Trim(1.25f);
  // A vein is a thin disc through the rock, a little larger than it, so that only its rim comes
  // out as a band.
  c.Ball({0.1f, 0.15f, 0.2f}, {0.2f, 0.72f, 0.72f}, 4, 6, 0.15f);
  c.Ball({-0.45f, 0.15f, 0.2f}, {0.12f, 0.54f, 0.6f}, 4, 6, 0.15f);
  // Back to the unturned place, so that the loose lump is positioned as seen in the picture.
  c.Lean({});
  c.Ball({0.62f, -0.5f, -0.5f}, {0.3f, 0.24f, 0.25f}, 3, 5, 0.15f);
}

void Pearl(Bench& c) {
  c.Trim();
  // Seven ribs fan out by up to 1.08 radians to either side. Each lies 0.03 behind its inner
  // neighbour, so that the overlapping ribs do not share a depth and the middle one is on top.
  for (int rib = -3; rib <= 3; ++rib) {
    const float angle = rib * 0.36f;
    c.Leaf({0, -0.5f}, Vec2(0, -0.5f) + 1.35f * Vec2(std::sin(angle) * 0.85f, std::cos(angle)), 0.26f,
           0.5f + std::abs(rib) * 0.03f);
  }
  c.Trim(1.3f);
  c.Lean({-20, 0, 0});
  c.Lathe({0, -0.75f, -0.1f}, {{0, 0.3f}, {0.25f, 0.9f, 0.6f}, {0.2f, 0}}, 9);
  c.Main();
  c.Ball({0, -0.17f, -0.25f}, Vec3(0.4f), 6, 10);
}

// ---- Supplies

/// Liquid up to the ring `level`, glass above it, and a cork.
void Bottle(Bench& c, const std::vector<Ring>& rings, size_t level) {
  // The ring at `level` belongs to both parts, so liquid and glass meet without a gap; `level` has
  // to be an index into `rings`. The caller sets the turn, and its paint becomes the liquid's.
  c.Lathe({}, {rings.begin(), rings.begin() + level + 1}, 10);
  c.Trim();
  c.Lathe({}, {rings.begin() + level, rings.end()}, 10);
  const Ring mouth = rings.back();
  c.Trim(1.3f);
  c.Rod({0, mouth.y, 0}, {0, mouth.y + 0.1f, 0}, mouth.width * 1.35f, mouth.width * 1.35f, 10);
  c.Paint(Cork);
  c.Rod({0, mouth.y + 0.1f, 0}, {0, mouth.y + 0.36f, 0}, mouth.width * 0.8f, mouth.width, 7);
  c.Paint(0xffffff);
  const Ring belly = rings[level];
  // A streak of light on the left, placed at the depth of the belly's front so that the glass does
  // not cover it.
  c.Leaf({-belly.width * 0.55f, belly.y - 0.08f}, {-belly.width * 0.62f, belly.y - 0.55f}, 0.05f, -belly.width);
}

void Flask(Bench& c) {
  c.Lean({-10, 0, 0});
  Bottle(c,
         {{-0.9f, 0},
          {-0.9f, 0.4f},
          {-0.6f, 0.7f},
          {-0.25f, 0.78f},
          {0.05f, 0.68f},
          {0.35f, 0.36f},
          {0.48f, 0.22f},
          {0.75f, 0.22f}},
         4);
}

void Vial(Bench& c) {
  c.Lean({-10, 0, -24});
  Bottle(c, {{-1.1f, 0}, {-0.95f, 0.28f}, {-0.7f, 0.38f}, {0.2f, 0.38f}, {0.45f, 0.38f}, {0.6f, 0.22f}, {0.75f, 0.22f}},
         3);
}

void Shot(Bench& c) {
  for (const Vec3& at : {Vec3(-0.4f, 0.15f, 0.5f), Vec3(0.35f, -0.12f, -0.3f)}) {
    c.Lean({-12, 0, -28}, at);
    // Needed in each round, as the case leaves the trim as the paint. The bullet begins at -0.3,
    // below the case's rim at -0.22, which hides its open end.
    c.Main(1.2f);
    c.Lathe({}, {{-0.3f, 0.3f}, {0.3f, 0.36f}, {0.9f, 0}}, 6);
    c.Trim();
    c.Lathe({}, {{-0.75f, 0}, {-0.7f, 0.28f}, {-0.4f, 0.38f}, {-0.22f, 0.38f}, {-0.22f, 0}}, 8);
  }
}

void PawToken(Bench& c) {
  c.Tilt({8, 16, 0});
  c.Trim();
  // The front is narrower than the back, which bevels the edge. The pads are centred just in front
  // of this face and bulge out of it.
  c.Rod({0, 0, 0.2f}, {0, 0, -0.05f}, 1.05f, 0.95f, 8);
  c.Main(1.2f);
  c.Ball({0, -0.27f, -0.1f}, {0.4f, 0.33f, 0.2f}, 4, 7);
  for (const Vec2& toe : {Vec2(-0.55f, 0.1f), Vec2(-0.22f, 0.43f), Vec2(0.22f, 0.43f), Vec2(0.55f, 0.1f)})
    c.Ball({toe, -0.1f}, {0.17f, 0.21f, 0.14f}, 4, 6);
}

void Loaf(Bench& c) {
  c.Lean({-20, 0, 18});
  c.Ball({}, {1, 0.5f, 0.55f}, 5, 10);
  c.Trim();
  // The cuts lie at -0.56, just outside the crust's 0.55. The outer two end lower, at about 0.33
  // instead of 0.38, to follow the loaf's round back.
  for (const float x : {-0.45f, 0.0f, 0.45f})
    c.Leaf({x - 0.14f, -0.05f}, {x + 0.14f, 0.38f - std::abs(x) * 0.12f}, 0.075f, -0.56f);
}

void Pot(Bench& c) {
  c.Lean({-26, 0, 0});
  c.Trim();
  c.Lathe({}, {{-0.7f, 0}, {-0.7f, 0.5f}, {-0.2f, 0.8f}, {0.2f, 0.62f}, {0.35f, 0.72f}, {0.35f, 0.58f}}, 10);
  c.Main(1.1f);
  // Starts below the rim and slightly wider than its inner edge, 0.6 against 0.58, so that no gap
  // shows around the filling.
  c.Lathe({}, {{0.33f, 0.6f}, {0.44f, 0}}, 10);
  c.Rod({-0.2f, 0.37f, -0.66f}, {-0.24f, -0.25f, -0.8f}, 0.14f, 0.08f, 5);
  c.Paint(Page);
  c.Rod({0.1f, 0.3f, 0}, {0.7f, 1.15f, 0.1f}, 0.09f, 0.05f, 5);
}

// ---- Plants and animals

void Fish(Bench& c) {
  c.Lean({0, 0, -24});
  c.Main(0.8f);
  c.Boss({0.85f, 0, -0.1f}, {{0.55f, 0}, {1.15f, 0.42f}, {1, 0}, {1.15f, -0.42f}});
  c.Leaf({-0.25f, 0.25f}, {0.3f, 0.58f}, 0.17f, 0.1f);
  c.Main();
  // Back and belly are two halves that meet on the line from {-1.1, 0} to {0.75, 0}, each in its
  // own colour. Keep those two points equal in both.
  c.Boss({-0.3f, 0, -0.3f}, {{-1.1f, 0}, {-0.7f, 0.3f}, {-0.2f, 0.4f}, {0.3f, 0.28f}, {0.75f, 0}});
  c.Trim();
  c.Boss({-0.3f, -0.02f, -0.3f}, {{-1.1f, 0}, {-0.7f, -0.27f}, {-0.2f, -0.36f}, {0.3f, -0.24f}, {0.75f, 0}});
  c.Paint(0x1c2a34);
  c.Ball({-0.74f, 0.09f, -0.2f}, Vec3(0.06f), 3, 6);
}

void Herb(Bench& c) {
  c.Lean({0, 0, -18});
  c.Trim();
  c.Rod({0, -1, 0}, {0, 0.5f, 0}, 0.05f, 0.035f, 5);
  c.Main();
  c.Leaf({0, 0.35f}, {0, 1.1f}, 0.19f, -0.06f);
  // Lower pairs reach farther out: 0.78 at the bottom, 0.555 at the top.
  for (const float y : {-0.6f, -0.2f, 0.15f})
    for (const float side : {-1.0f, 1.0f}) c.Leaf({0, y}, {side * (0.6f - y * 0.3f), y + 0.48f}, 0.17f, -0.06f);
}

void Sheaf(Bench& c) {
  c.Lean({0, 0, -25});
  for (int stalk = -3; stalk <= 3; ++stalk) {
    // Odd stalks are 0.15 shorter. In C++ -3 % 2 is -1, so the remainder is multiplied by the
    // stalk to lose its sign: -1 * -3 = 3, and 3 % 2 = 1. Stalk -3 thus ends at 0.9 - 0.27 - 0.15
    // = 0.48, just as stalk 3 does.
    const Vec3 top(stalk * 0.19f, 0.9f - std::abs(stalk) * 0.09f - stalk % 2 * stalk % 2 * 0.15f, 0);
    c.Main();
    // All stalks bend towards one point, which gathers them where the twine goes round.
    c.Bend({stalk * 0.1f, -1, 0}, {0, -0.3f, 0}, top, 0.06f, 0.035f, 4);
    c.Trim(1.2f);
    c.Ball(top, Vec3(0.14f), 3, 5);
  }
  c.Paint(Twine);
  c.Rod({0, -0.5f, 0}, {0, -0.3f, 0}, 0.27f, 0.27f);
}

/// Stretched in a frame.
void Pelt(Bench& c) {
  c.Tilt({6, 14, -6});
  c.Paint(Cork);
  for (const float side : {-1.0f, 1.0f}) {
    c.Rod({side * 0.8f, -1.1f, 0.1f}, {side * 0.8f, 1.1f, 0.1f}, 0.07f, 0.07f, 5);
    c.Rod({-1, side * 0.9f, 0.05f}, {1, side * 0.9f, 0.05f}, 0.07f, 0.07f, 5);
  }
  std::vector<Vec2> outline{{0.2f, 0.85f},  {0.32f, 0.62f},  {0.7f, 0.76f},   {0.76f, 0.56f}, {0.5f, 0.25f},
                            {0.55f, -0.2f}, {0.76f, -0.55f}, {0.68f, -0.76f}, {0.2f, -0.6f}};
  // Mirrors the right half. The count is taken before anything is added, so just the nine given
  // points are copied; going backwards keeps the outline one continuous loop, from {0.2, -0.6} on
  // to {-0.2, -0.6}.
  for (size_t i = outline.size(); i-- > 0;) outline.push_back(outline[i] * Vec2(-1, 1));
  c.Main(1.3f);
  c.Boss({0, 0, -0.18f}, outline, -0.05f);
  c.Trim(1.2f);
  c.Ball({0, 0.08f, -0.12f}, {0.24f, 0.66f, 0.1f}, 4, 6, 0.1f);
  c.Ball({0.04f, -0.88f, -0.12f}, {0.17f, 0.38f, 0.12f}, 4, 6, 0.1f);
}

void Claw(Bench& c) {
  c.Lean({0, 0, -40});
  c.Rod({0, -1.1f, 0}, {0, -0.6f, 0}, 0.17f, 0.24f, 6);
  c.Ball({0, -0.2f, 0}, {0.5f, 0.58f, 0.35f}, 4, 7);
  // Both fingers start inside the ball, so their blunt ends are hidden.
  c.Bend({-0.2f, 0, 0}, {-0.55f, 0.7f, 0}, {0.05f, 1.15f, 0}, 0.3f, 0.02f, 4);
  c.Trim();
  c.Bend({0.25f, 0.1f, 0}, {0.58f, 0.55f, 0}, {0.25f, 0.95f, 0}, 0.2f, 0.02f, 4);
}

void Tusk(Bench& c) {
  c.Bend({-0.7f, -0.7f, 0}, {0.9f, -0.55f, 0}, {0.6f, 1, 0}, 0.32f, 0.02f);
  c.Trim(1.6f);
  c.Rod({-0.85f, -0.71f, 0}, {-0.55f, -0.68f, 0}, 0.34f, 0.35f);
}

void Horn(Bench& c) {
  c.Bend({-0.55f, 0.55f, 0}, {-0.2f, -0.9f, 0}, {0.95f, -0.3f, 0}, 0.4f, 0.07f);
  c.Trim();
  c.Rod({-0.52f, 0.43f, 0}, {-0.58f, 0.66f, 0}, 0.42f, 0.48f, 8);
  c.Rod({0.8f, -0.38f, 0}, {1.08f, -0.23f, 0}, 0.13f, 0.1f);
  c.Paint(Twine);
  c.Bend({-0.2f, 0.5f, 0.2f}, {0.7f, 1, 0.2f}, {0.8f, -0.3f, 0.2f}, 0.035f, 0.035f);
}

void Feather(Bench& c) {
  c.Lean({0, 0, -40});
  c.Boss({0, 0.1f, -0.2f}, {{0, -0.75f},
                            {0.28f, -0.4f},
                            {0.3f, -0.12f},
                            {0.16f, -0.1f},
                            {0.35f, 0.1f},
                            {0.3f, 0.65f},
                            {-0.27f, 0.65f},
                            {-0.33f, 0.1f},
                            {-0.25f, -0.45f}});
  c.Trim();
  // The tip takes up the vane's upper edge at 0.65 and lies in front of it, with its lowest point
  // overlapping the vane.
  c.Boss({0, 0.75f, -0.15f}, {{0.3f, 0.65f}, {0.05f, 1.2f}, {-0.27f, 0.65f}, {0, 0.5f}}, -0.08f);
  c.Paint(Page, 0.7f);
  // In front of the vane's peak at -0.2, or the quill would vanish inside it.
  c.Rod({0, -1.2f, -0.22f}, {0, 0.6f, -0.22f}, 0.04f, 0.015f, 4);
}

void Hook(Bench& c) {
  c.Lean({0, 0, -15});
  c.Trim();
  c.Hoop({0.45f, 0.85f, 0}, 0.15f, 0.055f);
  c.Rod({0.45f, 0.72f, 0}, {0.45f, -0.4f, 0}, 0.065f, 0.065f, 5);
  // The lower half of a ring. Its right end meets the shank at x = 0.45, and its left end carries
  // the barb.
  c.Hoop({0, -0.4f, 0}, 0.45f, 0.065f, 180, 360);
  c.Leaf({-0.45f, -0.45f}, {-0.45f, 0.15f}, 0.13f);
  c.Main();
  // The bait is made of two bends that share a point and the radius 0.13 there, so they join
  // without a step.
  c.Bend({0.85f, 0.35f, 0}, {0, 0.4f, -0.4f}, {0.45f, -0.15f, -0.2f}, 0.08f, 0.13f);
  c.Bend({0.45f, -0.15f, -0.2f}, {0.9f, -0.7f, -0.2f}, {0.15f, -1.05f, -0.2f}, 0.13f, 0.07f);
}

// ---- Paper and wood

void Scroll(Bench& c) {
  c.Lean({0, 14, 35});
  c.Rod({-0.95f, 0, 0}, {0.95f, 0, 0}, 0.33f, 0.33f, 8);
  c.Paint(Cork);
  c.Rod({-1.18f, 0, 0}, {1.18f, 0, 0}, 0.12f, 0.12f, 6);
  c.Trim(0.8f);
  c.Rod({-0.14f, 0, 0}, {0.14f, 0, 0}, 0.36f, 0.36f, 8);
  for (const float x : {-0.28f, 0.2f}) c.Leaf({0, -0.1f}, {x, -0.85f}, 0.12f, -0.3f);
  c.Seal({0, 0, -0.4f}, 0.29f);
}

void Recipe(Bench& c) {
  c.Tilt({10, 12, -8});
  c.Box({}, {0.68f, 0.85f, 0.02f});
  c.Main(0.85f);
  for (const float y : {-0.85f, 0.85f}) c.Rod({-0.78f, y, -0.08f}, {0.78f, y, -0.08f}, 0.14f, 0.14f);
  c.Paint(Ink, 2);
  // Shift and half length change together, so all lines begin at x = -0.46 while the lower ones
  // end sooner: at 0.415, 0.355 and 0.295.
  for (const float y : {-0.15f, -0.35f, -0.55f}) c.Box({y * 0.15f, y, -0.03f}, {0.46f + y * 0.15f, 0.03f, 0.01f});
  c.Trim();
  c.Leaf({-0.4f, 0.15f}, {0.4f, 0.5f}, 0.2f, -0.04f);
}

void Letter(Bench& c) {
  c.Tilt({10, 10, 10});
  c.Main(0.85f);
  c.Boss({0, -0.05f, -0.08f}, {{-1, 0.66f}, {1, 0.66f}, {1, -0.66f}, {-1, -0.66f}});
  c.Main(1.1f);
  // The flap's edge at -0.12 is in front of the envelope's peak at -0.08, so the body never pokes
  // through. The seal sits near the flap's tip.
  c.Boss({0, 0.3f, -0.14f}, {{-1, 0.66f}, {1, 0.66f}, {0, -0.2f}}, -0.12f);
  c.Seal({0, -0.12f, -0.2f}, 0.25f);
}

void Book(Bench& c) {
  c.Lean({-14, -26, 0});
  for (const float z : {-0.2f, 0.2f}) c.Box({0, 0, z}, {0.68f, 0.9f, 0.04f});
  c.Rod({-0.66f, -0.9f, 0}, {-0.66f, 0.9f, 0}, 0.25f, 0.25f, 8);
  c.Paint(Page);
  // Fills the space between the covers exactly: their inner faces are at 0.16. The covers stand
  // out beyond the pages on the other sides.
  c.Box({}, {0.62f, 0.83f, 0.16f});
  c.Trim();
  c.Leaf({0.04f, -0.45f}, {0.04f, 0.5f}, 0.3f, -0.25f);
  for (const float y : {-0.6f, 0.6f}) c.Rod({-0.66f, y - 0.05f, 0}, {-0.66f, y + 0.05f, 0}, 0.28f, 0.28f, 8);
}

void Crate(Bench& c) {
  c.Lean({-24, 36, 0});
  c.Box({}, {0.75f, 0.55f, 0.65f});
  c.Trim();
  // The bands are 0.02 larger than the crate where they cross its faces. With equal sizes the
  // surfaces would coincide and the bands could be lost.
  c.Box({}, {0.09f, 0.57f, 0.67f});
  c.Box({}, {0.77f, 0.57f, 0.09f});
  c.Ball({0, 0.6f, 0}, {0.22f, 0.12f, 0.22f}, 3, 5);
}

void Banner(Bench& c) {
  c.Boss({0, 0.1f, -0.25f}, {{-0.65f, 0.85f}, {0.65f, 0.85f}, {0.65f, -1}, {0, -0.55f}, {-0.65f, -1}});
  c.Trim();
  c.Rod({-0.85f, 0.88f, -0.05f}, {0.85f, 0.88f, -0.05f}, 0.08f, 0.08f, 6);
  // Just in front of the cloth's peak at -0.25.
  c.Leaf({0, -0.3f}, {0, 0.6f}, 0.28f, -0.26f);
}

// ---- Worn items that would not be recognisable without a figure

void Glove(Bench& c) {
  c.Lean({-8, 0, -16});
  c.Lathe({}, {{-0.45f, 0.3f, 0.17f}, {-0.1f, 0.43f, 0.2f}, {0.3f, 0.42f, 0.15f}, {0.36f, 0}}, 8, 22);
  for (const Vec2& tip : {Vec2(-0.4f, 0.85f), Vec2(-0.13f, 0.98f), Vec2(0.15f, 0.92f), Vec2(0.42f, 0.72f)})
    c.Rod({tip.x * 0.7f, 0.2f, 0}, {tip, 0}, 0.115f, 0.09f, 6);
  c.Bend({-0.2f, -0.3f, 0}, {-0.6f, -0.1f, -0.05f}, {-0.72f, 0.3f, -0.05f}, 0.17f, 0.1f, 3);
  c.Main(0.8f);
  c.Lathe({}, {{-1.05f, 0}, {-1.05f, 0.5f, 0.3f}, {-0.5f, 0.32f, 0.2f}}, 8, 22);
  c.Trim(1.2f);
  // Covers the seam between the cuff, which ends at -0.5, and the hand, which begins at -0.45.
  c.Lathe({}, {{-0.58f, 0.38f, 0.26f}, {-0.42f, 0.35f, 0.24f}, {-0.42f, 0}}, 8, 22);
}

void Hood(Bench& c) {
  c.Lean({-6, 18, 0});
  c.Main(1.3f);
  c.Lathe({},
          {{-0.9f, 0.95f, 0.6f},
           {-0.45f, 0.48f},
           {-0.1f, 0.64f},
           {0.4f, 0.58f},
           {0.8f, 0.3f, 0.35f, 0.1f},
           {1.05f, 0, 0, 0.35f}},
          8);
  // Used twice, for the rim and for the dark face within it, so that the two always fit.
  const std::vector<Vec2> opening{{0, 0.62f},  {0.3f, 0.35f},    {0.38f, -0.05f},
                                  {0, -0.45f}, {-0.38f, -0.05f}, {-0.3f, 0.35f}};
  c.Main(2.2f);
  for (size_t i = 0; i < opening.size(); ++i)
    c.Rod({opening[i], -0.66f}, {opening[(i + 1) % opening.size()], -0.66f}, 0.075f, 0.075f, 5);
  // Almost black, so that the flat face looks like a hollow.
  c.Main(0.08f);
  c.Boss({0, 0, -0.67f}, opening, -0.66f);
  c.Trim();
  c.Ball({0, -0.5f, -0.72f}, Vec3(0.13f), 3, 6);
}

// ---- Metal

void Key(Bench& c) {
  c.Lean({0, 0, 45});
  c.Hoop({0, 0.75f, 0}, 0.36f, 0.12f);
  c.Rod({0, 0.4f, 0}, {0, -1.15f, 0}, 0.1f, 0.1f, 6);
  c.Rod({0, 0.3f, 0}, {0, 0.18f, 0}, 0.17f, 0.17f, 6);
  for (const float y : {-0.98f, -0.68f}) c.Box({0.24f, y, 0}, {0.2f, 0.085f, 0.06f});
}

void FingerRing(Bench& c) {
  c.Lean({-12, 24, -18});
  c.Trim();
  c.Hoop({0, -0.25f, 0}, 0.6f, 0.14f);
  // The setting stands on the top of the ring and widens upwards; the gem's point at 0.28 is sunk
  // in it.
  c.Rod({0, 0.35f, 0}, {0, 0.58f, 0}, 0.2f, 0.34f, 6);
  c.Main(1.2f);
  c.variation = 0.18f;
  c.Gem({0, 0.68f, 0}, 0.4f, 0.4f);
}

void Necklace(Bench& c) {
  c.Trim();
  // Thirteen beads on an oval, from -1.98 to 1.98 radians, with bead 0 lowest and the top left
  // open. The gem's flat top reaches into the lowest bead.
  for (int bead = -6; bead <= 6; ++bead)
    c.Ball({0.75f * std::sin(bead * 0.33f), 0.65f - 0.85f * std::cos(bead * 0.33f), 0}, Vec3(0.11f), 3, 6);
  c.Main(1.2f);
  c.variation = 0.18f;
  c.Gem({0, -0.65f, -0.1f}, 0.38f, 0.55f);
}

void Earring(Bench& c) {
  c.Lean({0, 0, 14});
  c.Trim();
  // Leaves 70 degrees open at the lower left. The ball covers the end at -90 degrees and also
  // hides the tip of the drop.
  c.Hoop({0, 0.7f, 0}, 0.3f, 0.06f, -90, 200);
  c.Ball({0, 0.3f, 0}, Vec3(0.14f), 4, 6);
  c.Main(1.2f);
  c.variation = 0.18f;
  c.Lathe({}, {{-1.05f, 0}, {-0.55f, 0.42f}, {0.25f, 0}}, 6, 12);
}

void Belt(Bench& c) {
  c.Lean({-24, 0, 8});
  // Twelve steps of 30 degrees close the loop; j picks the lower or the upper edge, at -0.21 or
  // 0.21.
  c.Sheet(12, 1, [](int i, int j) { return Ring{j * 0.42f - 0.21f, 1, 0.75f}.PointAt(i * Pi / 6); }, c.color * 0.45f);
  c.Trim();
  // Each round adds one upright and one crossbar of the buckle, in front of the band, whose front
  // is at 0.75.
  for (const float side : {-1.0f, 1.0f}) {
    c.Box({side * 0.27f, 0, -0.78f}, {0.06f, 0.32f, 0.05f});
    c.Box({0, side * 0.27f, -0.78f}, {0.3f, 0.06f, 0.05f});
  }
  c.Box({0.1f, 0, -0.8f}, {0.17f, 0.04f, 0.04f});
}

}  // namespace

// An unknown form gives an empty shape, which makes PosedItem fall back on the worn model. The
// table is built once, on the first call, and a new form needs an entry in it.
Shape CarveItem(const orvessa::sample::ItemLook& look) {
  static const std::map<std::string_view, void (*)(Bench&)> forms{
      {"banner", Banner}, {"belt", Belt},         {"book", Book},       {"claw", Claw},       {"coin", Coin},
      {"crate", Crate},   {"crystal", Crystal},   {"earring", Earring}, {"feather", Feather}, {"fish", Fish},
      {"flask", Flask},   {"gem", CutGem},        {"geode", Geode},     {"glove", Glove},     {"herb", Herb},
      {"hood", Hood},     {"hook", Hook},         {"horn", Horn},       {"key", Key},         {"letter", Letter},
      {"loaf", Loaf},     {"necklace", Necklace}, {"ore", Ore},         {"paw", PawToken},    {"pearl", Pearl},
      {"pelt", Pelt},     {"pot", Pot},           {"recipe", Recipe},   {"ring", FingerRing}, {"scroll", Scroll},
      {"sheaf", Sheaf},   {"shot", Shot},         {"tusk", Tusk},       {"vial", Vial}};
  const auto form = forms.find(look.form);
  if (form == forms.end()) return {};
  // New for each item, since paint, place and variation would otherwise carry over from the last
  // one. The look comes before Main, which reads it.
  Bench bench;
  bench.look = look;
  bench.Main();
  form->second(bench);
  return bench.shape;
}

}  // namespace modelling
