/*
 * Carves the houses, towers, walls, gate, windmill and lighthouse of a town out of simple faces.
 * The carver's place, colour and surface are shared state: whatever is cut next uses them, so the
 * order of the steps matters. Walls are drawn in a plane of their own, with x to the right, y up
 * and z outwards, and the place then turns that plane to each side. A house draws its variety from
 * dice seeded by the caller, so the same seed gives the same house.
 */
#include "land/buildings.h"

#include "sample_world/props.h"

namespace modelling::land {
namespace {

constexpr Vec3 LitPane{1.3f, 0.56f, 0.16f};
constexpr uint32_t DarkPane = 0x2c3a40, Frame = 0x6e5642;
constexpr float Foundation = 3.2f;

// Any light above zero makes the pane glow and scales its colour; zero gives a dark, matt one. The
// surface goes back to matt at the end, or the next pieces cut would glow as well.
void Pane(Carver& c, Vec3 center, Vec2 half, float light) {
  c.surface = light > 0 ? Surface::Glowing : Surface::Matt;
  c.color = light > 0 ? LitPane * light : Rgb(DarkPane);
  Panel(c, center, half);
  c.surface = Surface::Matt;
}

/// A timber-framed house. A street holds dozens, so only the faces that can be seen are cut.
class HouseBuilder {
 public:
  HouseBuilder(Vec3 size, uint32_t seed, bool warehouse)
      : c(seed),
        dice(seed * 991 + 3),
        size(size),
        warehouse(warehouse),
        floors(int(std::lround(size.y / FloorHeight))) {
    // A colour listed more than once is drawn more often: 0xe2d6bc has three chances in seven. The
    // draws come in a fixed order, so one added or moved changes the rest of the house for the
    // same seed.
    plaster = Pick({0xd9c7a6, 0xe2d6bc, 0xc9bfaa, 0xe2d6bc, 0xc9bfaa, 0xd9c7a6, 0xe2d6bc});
    roof = Pick({0x84483a, Slate, Tile, Slate, Tile, 0x9c6350});
    shutters = Pick({0x2f5558, 0x84483a, 0x5c6b45, 0x4a6a86, 0, 0});
    gableInFront = warehouse || dice() < 0.7f;
    c.variation = 0.02f;
  }

  Shape Build() {
    for (int side = 0; side < 4; ++side) {
      const bool across = side % 2 == 0;
      const float half = (across ? size.x : size.z) / 2;
      // The right-hand step applies first: the wall plane moves out by half the depth along z,
      // then swings round the middle of the house.
      c.place = At({}, 90.0f * side) * At({0, 0, (across ? size.z : size.x) / 2});
      Facade(half, side);
      // The gables stand on sides 0 and 2 when the front has one, otherwise on 1 and 3.
      if (across == gableInFront) Gable(half);
    }
    const Vec2 half = RoofHalf();
    for (const float yaw : {0.0f, 180.0f}) {
      // RoofSide slopes towards its own +x, so a ridge running from front to back needs no extra
      // turn, and one along the street needs 90 degrees more.
      c.place = At({}, yaw + (gableInFront ? 0 : 90));
      RoofSide(half);
    }
    c.Paint(Stone);
    c.place = At(ChimneyTop());
    c.Box({0, -1.4f, 0}, {0.32f, 1.4f, 0.32f});
    c.Box({}, {0.4f, 0.08f, 0.4f});
    return c.shape;
  }

  Vec3 ChimneyTop() const {
    const Vec2 half = RoofHalf();
    return At({}, gableInFront ? 180 : 270)({half.x * 0.45f, Ridge(half.x) + 0.7f, half.y * 0.3f});
  }

 private:
  static constexpr float Foot = 0.55f, FloorHeight = 2.7f, Eaves = 0.5f, Steepness = 1.04f;

  // Relies on dice() staying below 1; a 1 would index past the last colour.
  uint32_t Pick(std::initializer_list<uint32_t> colors) { return colors.begin()[int(dice() * colors.size())]; }
  Vec2 RoofHalf() const { return (gableInFront ? Vec2(size.x, size.z) : Vec2(size.z, size.x)) / 2.0f; }
  float Top() const { return Foot + floors * FloorHeight; }
  // The argument is half the width under the slopes. With two floors and a half of 4, Top is 0.55
  // + 5.4 = 5.95 and the ridge 5.95 + 4.16 = 10.11.
  float Ridge(float half) const { return Top() + half * Steepness; }

  /// A bar that stands out of the wall: its face and both flanks.
  void Bar(Vec2 from, Vec2 to, float half, float out = 0.08f, uint32_t color = Timber) {
    // The side vector points to the right of the way along the bar, which keeps all three faces
    // turned outwards. The two ends must differ, as a zero length cannot be normalized.
    const Vec2 along = glm::normalize(to - from), side = Vec2(along.y, -along.x) * half;
    c.Paint(color);
    c.Quad({from - side, out}, {from + side, out}, {to + side, out}, {to - side, out});
    c.Quad({from + side, out}, {from + side, 0}, {to + side, 0}, {to + side, out});
    c.Quad({from - side, 0}, {from - side, out}, {to - side, out}, {to - side, 0});
  }

  void Facade(float half, int side) {
    c.Paint(Stone, 0.8f);
    // Reaches from 0 down to -3.2, so the ground may fall that far along the wall before the lower
    // edge shows.
    Panel(c, {0, -Foundation / 2, 0.1f}, {half + 0.1f, Foundation / 2});
    c.Paint(Stone);
    Panel(c, {0, Foot / 2, 0.1f}, {half + 0.1f, Foot / 2});
    c.Quad({-half - 0.1f, Foot, 0.1f}, {half + 0.1f, Foot, 0.1f}, {half, Foot + 0.05f, 0}, {-half, Foot + 0.05f, 0});
    for (const float end : {-1.0f, 1.0f}) Bar({end * (half - 0.02f), Foot}, {end * (half - 0.02f), Top()}, 0.12f, 0.1f);

    // As many bays of 2.1 or more as fit, yet no fewer than two: a wall 8 wide gets 3 of 2.67, one
    // 3 wide gets 2 of 1.5.
    const int bays = std::max(2, int(half * 2 / 2.1f));
    const float bay = half * 2 / bays;
    for (int floor = 0; floor < floors; ++floor) {
      const float y = Foot + floor * FloorHeight;
      Bar({-half, y + FloorHeight}, {half, y + FloorHeight}, 0.1f, 0.12f);
      for (int i = 0; i < bays; ++i) {
        const float x = (i + 0.5f) * bay - half;
        c.Paint(plaster, floor == 0 ? 0.92f : 1);
        Panel(c, {x, y + FloorHeight / 2, 0}, {bay / 2, FloorHeight / 2});
        if (floor > 0 && i > 0) Bar({x - bay / 2, y}, {x - bay / 2, y + FloorHeight}, 0.06f);
        // Bays behind the door keep their plaster but get no window. Of 3 bays a house frees the
        // middle one and a warehouse all three; of 4, both free the middle two.
        const bool doorway = side == 0 && floor == 0 && std::abs(x) < (warehouse ? bay * 1.1f : bay * 0.6f);
        if (doorway) continue;
        if (side == 0 || (i + floor + side) % 2 == 0) {
          Window({x, y + 1.5f}, side == 0);
        } else if (floor > 0) {
          const float lean = x < 0 ? bay / 2 : -bay / 2;
          Bar({x - lean, y}, {x + lean, y + FloorHeight}, 0.06f, 0.06f);
        }
      }
    }
    if (side == 0) Door(warehouse ? 1.5f : 0.58f, warehouse ? 3 : 2.4f);
    if (side == 0 && dice() < 0.45f) Sign(half - 0.9f);
  }

  void Gable(float half) {
    // At 0.6 of the way up, the gable is 0.4 as wide as at its foot, which is why the collar beam
    // ends at 0.4 of the half width. Change one and the other has to follow.
    const float top = Top(), ridge = Ridge(half), collar = Mix(top, ridge, 0.6f);
    c.Paint(plaster);
    c.Triangle({-half, top, 0}, {half, top, 0}, {0, ridge, 0});
    Bar({-half * 0.4f, collar}, {half * 0.4f, collar}, 0.07f, 0.1f);
    Bar({0, collar}, {0, ridge - 0.1f}, 0.06f);
    for (const float s : {-1.0f, 1.0f}) {
      Bar({s * half * 0.36f, top}, {s * half * 0.36f, collar}, 0.06f);
      c.Beam({s * (half + Eaves), top - Eaves * Steepness - 0.06f, Eaves}, {0, ridge - 0.06f, Eaves}, 0.06f, 0.13f);
    }
    Window({0, top + 1.1f}, false);
  }

  void Window(Vec2 at, bool onStreet) {
    c.Paint(Frame);
    Panel(c, {at, 0.04f}, {0.46f, 0.63f});
    const float light = dice() < 0.36f ? dice(0.7f, 1.1f) : 0;
    for (const float x : {-0.2f, 0.2f}) {
      Pane(c, {at + Vec2(x, 0.35f), 0.07f}, {0.175f, 0.2f}, light * 0.85f);
      Pane(c, {at + Vec2(x, -0.225f), 0.07f}, {0.175f, 0.325f}, light);
    }
    Bar(at + Vec2(-0.55f, -0.64f), at + Vec2(0.55f, -0.64f), 0.05f, 0.17f, Frame);
    if (!onStreet) return;
    for (const float x : {-0.66f, 0.66f}) {
      if (shutters) Bar(at + Vec2(x, -0.58f), at + Vec2(x, 0.6f), 0.18f, 0.06f, shutters);
    }
    if (dice() > 0.3f) return;
    c.Paint(Plank);
    c.Box({at + Vec2(0, -0.72f), 0.24f}, {0.48f, 0.1f, 0.13f});
    const uint32_t blossom = Pick({0xa8453f, 0xd2a445, 0xdc8f9a});
    for (int i = -2; i <= 2; ++i) {
      c.Paint(i % 2 ? blossom : 0x5c6b45);
      c.Ball({at + Vec2(i * 0.19f, -0.55f), 0.26f}, Vec3(0.16f, 0.15f, 0.16f), 2, 4);
    }
  }

  /// The store room visible behind the door that the server moves, built like a stage set.
  void StoreRoom(float half, float height) {
    // The depth is only painted: floor, walls and ceiling are slanted shapes that narrow to a back
    // wall 1.9 wide. Pieces further in front get a slightly larger z, so that they do not share a
    // plane. The opening has to be larger than the back wall, as 1.5 by 3 is.
    constexpr float Back = 0.95f, FarFloor = 0.7f, FarTop = 2.6f, Sill = 0.16f, Z = 0.03f;
    c.Paint(0x2a211e);
    c.Quad({-half, height, Z}, {-Back, FarTop, Z}, {Back, FarTop, Z}, {half, height, Z});
    c.Paint(0x4a3024);
    c.Quad({-half, Sill, Z}, {-Back, FarFloor, Z}, {-Back, FarTop, Z}, {-half, height, Z});
    c.Quad({Back, FarFloor, Z}, {half, Sill, Z}, {half, height, Z}, {Back, FarTop, Z});
    c.Paint(0x6e5642);
    Panel(c, {0, (FarFloor + FarTop) / 2, Z}, {Back, (FarTop - FarFloor) / 2});
    c.Paint(0x7a5b40);
    c.Quad({-half, Sill, Z}, {half, Sill, Z}, {Back, FarFloor, Z}, {-Back, FarFloor, Z});
    for (const float shelf : {1.25f, 1.8f}) {
      for (float x = -0.75f; x < 0.8f; x += 0.25f) {
        const Vec2 size(dice(0.07f, 0.11f), dice(0.08f, 0.19f));
        c.Paint(Pick({0x9a5540, 0x2f5558, 0xc9a661, 0x8a6a4b, 0x5c6b45, 0xc9bfaa}), 0.8f);
        Panel(c, {x, shelf + size.y, 0.04f}, size);
      }
      c.Paint(0x8a6a4b);
      Panel(c, {0, shelf - 0.025f, 0.045f}, {0.9f, 0.025f});
    }
    for (const Vec3& crate : {Vec3(-0.95f, 0.62f, 0.3f), Vec3(-0.42f, 0.72f, 0.2f), Vec3(1, 0.6f, 0.28f)}) {
      c.Paint(0x9b7a52);
      Panel(c, {crate.x, crate.y, 0.06f}, {crate.z, crate.z});
      c.Paint(0x6b5039);
      for (const float side : {-1.0f, 1.0f})
        Panel(c, {crate.x, crate.y + side * crate.z * 0.85f, 0.065f}, {crate.z, 0.035f});
    }
    c.Paint(Iron);
    Panel(c, {0.45f, 2.62f, 0.05f}, {0.012f, 0.16f});
    Pane(c, {0.45f, 2.38f, 0.05f}, {0.08f, 0.1f}, 1);
  }

  void Door(float half, float height) {
    constexpr float Post = 0.06f;
    c.Paint(0x3a2a20);
    if (warehouse) {
      for (const float side : {-1.0f, 1.0f})
        c.Box({side * (half + Post), height / 2, 0.05f}, {Post, height / 2 + 2 * Post, 0.09f});
      c.Box({0, height + Post, 0.05f}, {half, Post, 0.09f});
      StoreRoom(half, height);
    } else {
      c.Box({0, height / 2, 0.05f}, {half + 2 * Post, height / 2 + 2 * Post, 0.09f});
    }
    // With a half of 0.58, 4.14 is cut to 4 planks, each 0.29 wide less a gap of 0.024. A
    // warehouse has none, as its opening shows the store room.
    const int planks = warehouse ? 0 : int(half / 0.14f);
    for (int i = 0; i < planks; ++i) {
      c.Paint(shutters ? shutters : 0x5e4632, dice(0.76f, 1));
      Panel(c, {((2 * i + 1.0f) / planks - 1) * half, height / 2, 0.17f}, {half / planks - 0.012f, height / 2});
    }
    c.Paint(roof);
    c.Beam({0, height + 0.6f, 0}, {0, height + 0.25f, 0.8f}, half + 0.35f, 0.04f);
    c.Paint(Stone);
    // The top lies at -0.4 + 0.56 = 0.16, the Sill where the store room's floor begins.
    c.Box({0, -0.4f, 0.3f}, {half + 0.3f, 0.56f, 0.3f});
  }

  void Sign(float x) {
    c.Paint(Iron);
    c.Beam({x, 3.5f, 0}, {x, 3.5f, 1.25f}, 0.025f, 0.025f);
    c.Paint(Pick({0x2f5558, 0x84483a, 0x34506a}));
    c.Box({x, 3.1f, 0.8f}, {0.03f, 0.33f, 0.38f});
    c.Paint(0xd2a445);
    c.Rod({x - 0.05f, 3.1f, 0.8f}, {x + 0.05f, 3.1f, 0.8f}, 0.19f, 0.19f, 6);
  }

  void RoofSide(Vec2 half) {
    constexpr int Rows = 9;
    const Vec3 eave(half.x + Eaves, Top() - Eaves * Steepness, 0), crest(0, Ridge(half.x) + 0.04f, 0);
    const Vec3 lift(0.08f, 0.1f, 0), along(0, 0, half.y + Eaves);
    const auto band = [&](Vec3 low, Vec3 high) { c.Quad(low + along, low - along, high - along, high + along); };
    for (int row = 0; row < Rows; ++row) {
      const Vec3 low = glm::mix(eave, crest, float(row) / Rows);
      c.Paint(roof, 0.84f + 0.025f * row + dice(0, 0.12f));
      // Only the lower edge is lifted, so each row overhangs the one below; the darker band after
      // it closes the step.
      band(low + lift, glm::mix(eave, crest, (row + 1.0f) / Rows));
      c.Paint(roof, 0.66f);
      band(low, low + lift);
    }
    c.Paint(Timber, 0.85f);
    // Crest and eave are swapped, which turns this face downwards as the underside.
    band(crest - Vec3(0, 0.04f, 0), eave);
  }

  Carver c;
  Dice dice;
  const Vec3 size;
  const bool warehouse;
  const int floors;
  uint32_t plaster, roof, shutters;  // shutters 0: none
  bool gableInFront;
};

/// Courses between `from` and `to`, each a little turned against the one below.
void RoundMasonry(Carver& c, float from, float to, float lowRadius, float highRadius, int sides) {
  std::vector<Ring> rings;
  const int courses = std::max(1, int((to - from) / 0.9f));
  for (int i = 0; i <= courses; ++i)
    rings.push_back({Mix(from, to, float(i) / courses), Mix(lowRadius, highRadius, float(i) / courses)});
  c.Lathe({}, rings, sides, 180.0f / sides);
}

void Spire(Carver& c, float y, float radius, float height, int sides, uint32_t color) {
  c.Paint(color);
  c.Lathe({0, y, 0},
          {{0, 0}, {0, radius}, {height * 0.22f, radius * 0.66f}, {height * 0.55f, radius * 0.34f}, {height, 0}}, sides,
          180.0f / sides);
  c.Paint(Iron);
  c.Rod({0, y + height - 0.2f, 0}, {0, y + height + 1.3f, 0}, 0.04f, 0.03f, 3);
}

void Pennant(Carver& c, float y) {
  c.Paint(0xb4533c);
  // The height shrinks with 3 - i, from 0.48 at the mast to nothing at the tip, and every other
  // column is set 0.12 forward as a ripple.
  c.Sheet(
      3, 1, [&](int i, int j) { return Vec3(-0.5f * i, y + (j - 0.5f) * 0.16f * (3 - i), 0.12f * (i % 2)); }, c.color);
}

}  // namespace

void Panel(Carver& c, Vec3 center, Vec2 half) {
  c.Quad(center + Vec3(-half, 0), center + Vec3(half.x, -half.y, 0), center + Vec3(half, 0),
         center + Vec3(-half.x, half.y, 0));
}

void Masonry(Carver& c, Vec3 low, Vec2 size, Vec2 stone) {
  // Stones vary by this much whatever the caller had set; the old value goes back at the end.
  const float variation = std::exchange(c.variation, 0.14f);
  const int courses = std::max(1, int(std::lround(size.y / stone.y)));
  const float height = size.y / courses;
  for (int course = 0; course < courses; ++course) {
    // Odd courses start half a stone to the left, and both ends are cut to the wall. With stones 2
    // wide on a wall of 5, even courses run 2, 2, 1 and odd ones 1, 2, 2.
    for (float x = course % 2 * -stone.x / 2; x < size.x; x += stone.x) {
      const float left = std::max(x, 0.0f), right = std::min(x + stone.x, size.x);
      Panel(c, low + Vec3((left + right) / 2, (course + 0.5f) * height, 0), {(right - left) / 2, height / 2});
    }
  }
  c.variation = variation;
}

// Makes the same first draws as TownHouse for this size and seed, so it finds the same gable and
// chimney. It answers for ordinary houses; a warehouse always has its gable in front.
Vec3 ChimneyTop(Vec3 size, uint32_t seed) { return HouseBuilder(size, seed, false).ChimneyTop(); }

Shape TownHouse(Vec3 size, uint32_t seed, bool warehouse) { return HouseBuilder(size, seed, warehouse).Build(); }

Shape BellTower(Vec3 size) {
  Carver c(3);
  const float half = size.x / 2, loft = size.y * 0.66f, eaves = size.y * 0.84f;
  for (int side = 0; side < 4; ++side) {
    c.place = At({}, 90.0f * side);
    c.Paint(PaleStone);
    Masonry(c, {-half, -1, half}, {size.x, loft + 1}, {2, 1});
    c.Paint(Linen);
    c.Box({half - 0.45f, (loft + eaves) / 2, half - 0.45f}, {0.45f, (eaves - loft) / 2, 0.45f});
    c.Rod({0, loft - 1.9f, half}, {0, loft - 1.9f, half + 0.1f}, 1.25f, 1.25f, 12);
    c.Paint(Iron);
    c.Beam({0, loft - 1.9f, half + 0.14f}, {-0.55f, loft - 2.35f, half + 0.14f}, 0.03f, 0.06f);
    c.Beam({0, loft - 1.9f, half + 0.14f}, {0.1f, loft - 0.9f, half + 0.14f}, 0.04f, 0.03f);
  }
  c.Paint(Stone);
  c.Box({0, loft, 0}, {half + 0.3f, 0.2f, half + 0.3f});
  c.Paint(0xb08a3a);
  c.Lathe({0, loft + 1.3f, 0}, {{0, 0}, {0, 1.1f}, {0.5f, 0.75f}, {1.5f, 0.55f}, {1.9f, 0.1f}, {3, 0.1f}}, 8);
  // The radius of a spire runs to its corners, so with four sides the half width is multiplied by
  // the root of two. The tip ends at 1.18 * size.y, above the given height.
  Spire(c, eaves, (half + 0.7f) * 1.414f, size.y * 0.34f, 4, Slate);
  return c.shape;
}

Shape Wall(Vec3 size, uint32_t seed, bool battlements) {
  Carver c(seed);
  const float depth = battlements ? Foundation : 0.1f;
  c.Paint(Stone);
  for (int side = 0; side < 4; ++side) {
    const Vec2 half = (side % 2 ? Vec2(size.z, size.x) : Vec2(size.x, size.z)) / 2.0f;
    c.place = At({}, 90.0f * side);
    Masonry(c, {-half.x, -depth, half.y}, {2 * half.x, size.y + depth},
            battlements ? Vec2(2.4f, 1) : Vec2(1.2f, 0.45f));
  }
  c.place = {};
  c.Paint(PaleStone);
  c.Box({0, size.y, 0}, {size.x / 2, 0.09f, size.z / 2 + 0.08f});
  c.Paint(Stone);
  // Five merlons, a fifth of the length apart: on a wall 18 long they are 2 wide with gaps of 1.6.
  for (int i = -2; battlements && i <= 2; ++i)
    c.Box({i * size.x / 5, size.y + 0.5f, 0}, {size.x / 18, 0.42f, size.z / 2});
  return c.shape;
}

Shape WallTower(Vec3 size, uint32_t seed) {
  constexpr int Sides = 10;
  Carver c(seed);
  const float radius = size.x / 2, gallery = size.y - 1.7f;
  c.variation = 0.14f;
  c.Paint(Stone);
  RoundMasonry(c, -Foundation, gallery, radius * 1.08f, radius * 0.94f, Sides);
  c.variation = 0.03f;
  c.Paint(Timber);
  // The 18 is 180 / Sides, the same turn as in RoundMasonry and Spire. With another number of
  // sides it has to change too, or the edges no longer line up.
  c.Lathe({}, {{gallery - 0.5f, radius * 0.94f}, {gallery, radius * 1.14f}, {gallery + 0.2f, radius * 1.14f}}, Sides,
          18);
  c.Paint(0xd9c7a6);
  c.Lathe({}, {{gallery + 0.2f, radius * 1.12f}, {size.y, radius * 1.12f}}, Sides, 18);
  Spire(c, size.y, radius * 1.38f, 4.4f, Sides, Tile);
  Pennant(c, size.y + 5.4f);
  for (int side = 0; side < Sides; side += 2) {
    c.place = At({}, 36.0f * side);
    // The corners of the ten-sided gallery are at 1.12 of the radius, but its flat faces only at
    // 1.12 * cos 18° = 1.065, so 1.08 sets the pane just in front. Sides 0, 4 and 8 are lit, 2 and
    // 6 dark.
    Pane(c, {0, gallery + 0.9f, radius * 1.08f}, {0.22f, 0.36f}, side % 4 == 0);
  }
  return c.shape;
}

Shape GateArch(Vec3 size) {
  constexpr int Stones = 9;
  Carver c(4);
  const float half = size.x / 2, spring = 2.6f, depth = size.z / 2;
  // Runs from the left foot at i = 0 over the top to the right foot at i = 9. The second argument
  // widens the arch for the outer edge of the stones, which climbs to about 5.6; size.y has to be
  // more than that.
  const auto curve = [&](int i, float grown) {
    return Vec2(-std::cos(i * Pi / Stones) * (half + grown), spring + std::sin(i * Pi / Stones) * (2.3f + grown));
  };
  c.variation = 0.12f;
  for (const float yaw : {0.0f, 180.0f}) {
    c.place = At({}, yaw);
    for (int i = 0; i < Stones; ++i) {
      const Vec2 a = curve(i, 0), b = curve(i + 1, 0), outerA = curve(i, 0.7f), outerB = curve(i + 1, 0.7f);
      c.Paint(PaleStone);
      c.Quad({a, depth}, {b, depth}, {outerB, depth}, {outerA, depth});
      c.Paint(Stone);
      c.Quad({outerA, depth}, {outerB, depth}, {outerB.x, size.y, depth}, {outerA.x, size.y, depth});
      // The inner face goes only to the middle of the gate, where it meets that of the other yaw.
      c.Quad({a, 0}, {b, 0}, {b, depth}, {a, depth});
    }
    c.Paint(Tile);
    c.Beam({0, size.y - 0.2f, depth + 0.6f}, {0, size.y + 1.5f, 0}, half + 0.8f, 0.08f);
    c.Paint(0x2f5558);
    Panel(c, {0, size.y - 1.05f, depth + 0.1f}, {0.6f, 0.75f});
    c.Triangle({-0.6f, size.y - 1.8f, depth + 0.1f}, {0, size.y - 2.3f, depth + 0.1f},
               {0.6f, size.y - 1.8f, depth + 0.1f});
    c.Paint(0xf2b867);
    c.Rod({0, size.y - 1.3f, depth}, {0, size.y - 1.3f, depth + 0.16f}, 0.3f, 0.3f, 6);
  }
  return c.shape;
}

Shape Windmill(Vec3 size) {
  Carver c(8);
  const float radius = size.x / 2, cap = size.y * 0.78f;
  c.Paint(Stone);
  RoundMasonry(c, -Foundation, 1.5f, radius, radius, 8);
  c.Paint(Linen);
  RoundMasonry(c, 1.5f, cap, radius, radius * 0.66f, 8);
  Spire(c, cap, radius * 0.86f, size.y - cap, 8, 0x84483a);
  c.Paint(Timber);
  c.Box({0, 1.1f, radius * 0.9f}, {0.6f, 1.2f, 0.2f});
  c.Rod({0, cap, 0}, {0, cap, radius + 0.3f}, 0.25f, 0.2f, 5);
  Pane(c, {0, 5, radius * 0.84f}, {0.3f, 0.45f}, 1);
  for (int sail = 0; sail < 4; ++sail) {
    c.place = {{0, cap, radius + 0.1f}, Turn({0, 0, 28.0f + 90 * sail})};
    c.Paint(Timber);
    c.Beam({}, {0, 7.2f, 0}, 0.09f, 0.09f);
    c.Paint(Linen);
    // The cloth hangs on one side of the beam, 1.5 wide, and ends at 1.5 + 1.4 * 4 = 7.1, just
    // short of the beam's 7.2.
    c.Sheet(1, 4, [](int i, int j) { return Vec3(0.1f + 1.5f * i, 1.5f + 1.4f * j, -0.25f * i); }, c.color);
  }
  return c.shape;
}

Shape Lighthouse(Vec3 size) {
  constexpr int Sides = 10, Bands = 5;
  Carver c(9);
  const float radius = size.x / 2, gallery = size.y * 0.8f;
  const auto radiusAt = [&](float share) { return radius * Mix(1, 0.58f, share); };
  c.Paint(Stone);
  RoundMasonry(c, -Foundation, 1, radius * 1.04f, radius, Sides);
  for (int band = 0; band < Bands; ++band) {
    const float from = float(band) / Bands, to = (band + 1.0f) / Bands;
    c.Paint(band % 2 ? 0xb4533c : 0xf1ebdf);
    // Each band begins at the radius where the last one ended, so no step shows. With size.y 20
    // the gallery is at 16 and band 0 runs from 1 to 4.
    RoundMasonry(c, Mix(1, gallery, from), Mix(1, gallery, to), radiusAt(from), radiusAt(to), Sides);
    if (band % 2 == 0 && band > 0)
      Pane(c, {0, Mix(1, gallery, from) + 1.5f, radiusAt(from) * 0.94f}, {0.25f, 0.45f}, 1);
  }
  c.Paint(Iron);
  c.Lathe({0, gallery, 0}, {{-0.7f, radiusAt(1)}, {0, radius * 0.85f}, {0.25f, radius * 0.85f}, {0.25f, 0}}, Sides, 18);
  c.Paint(Timber);
  c.Box({0, 1.1f, radius * 0.92f}, {0.6f, 1.2f, 0.2f});
  c.place = At({0, gallery + 2.2f, 0});
  CarveLantern(c, 1.55f);
  return c.shape;
}

}  // namespace modelling::land
