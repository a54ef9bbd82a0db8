/*
 * Turns the things and floors of the world into painted meshes. MeshesOf converts a thing's size
 * to metres and picks a shape by its kind; what it does not handle goes to SmallThing, which
 * throws for a kind without a shape. MeshOf does the same for floors and may combine several
 * carvings, as for a platform. The Carve functions add to a Carver they are given, whose place,
 * colour and variation stay set from one step to the next, so their order matters. Flames, halos,
 * water and the statue's parts are separate meshes, since they take named materials instead of
 * painted colours.
 */
#include "land/things.h"

#include <stdexcept>

#include "land/buildings.h"
#include "land/growth.h"
#include "sample_world/props.h"

namespace modelling::land {
namespace {

using enum sample::ThingKind;

constexpr float Metre = sample::UnitsInModelMetre;

/// Upright pictures that cross, so that one of them always faces the camera a little.
Shape Crossed(Vec3 center, Vec2 half, int count) {
  Shape shape;
  // Half a turn is enough, as a panel turned by 180 degrees would lie in its own plane again.
  // Three panels stand at 0, 60 and 120 degrees.
  for (int i = 0; i < count; ++i) Put(shape, PicturePanel(At(center, 180.0f * i / count), half));
  return shape;
}

SceneMesh Halo(Vec3 center, float radius) { return {"Halo", {Named("Halo", Crossed(center, Vec2(radius), 3))}}; }

Shape StripedStall(uint32_t seed) {
  constexpr uint32_t Stripes[] = {0xb4533c, 0x2f7478, 0xb4533c, 0xb08a3a};
  Shape shape = modelling::Stall();
  for (Facet& facet : shape) {
    if (facet.surface != Surface::Textured) continue;
    // The whole facet takes the stripe at its mean u, so no stripe ends within a facet. A stripe
    // is half a unit of u wide: 0.3 is coloured, 0.7 is linen, 1.2 is coloured again.
    const float across = (facet.corners[0].uv.x + facet.corners[1].uv.x + facet.corners[2].uv.x) / 3;
    for (Corner& corner : facet.corners) corner.color = Rgb(int(across * 2) % 2 ? Linen : Stripes[seed % 4]);
    // From here on the facet is painted, not textured, so it can join the rest of the stall in one
    // mesh.
    facet.surface = Surface::Matt;
  }
  return shape;
}

Shape Basin(float radius, float height, uint32_t filling) {
  Carver c(2);
  c.variation = 0.1f;
  c.Paint(Stone);
  // The profile runs up the outside from a metre below the ground, over the rim, and down the
  // inside to the filling.
  c.Lathe({},
          {{-1, radius},
           {height - 0.1f, radius},
           {height, radius - 0.05f},
           {height, radius - 0.3f},
           {height - 0.25f, radius - 0.3f}},
          10);
  c.Paint(filling);
  c.Lathe({}, {{height - 0.25f, radius - 0.3f}, {height - 0.25f, 0}}, 10);
  return c.shape;
}

std::vector<SceneMesh> FountainMeshes(Vec3 size) {
  Carver c(3), water, veil;
  // Replaces the carver's empty shape, so it has to come before the column is added. The filling
  // of this basin lies at 0.45, under the water at 0.58.
  c.shape = Basin(size.x / 2, 0.7f, 0x2f5558);
  c.Paint(PaleStone);
  c.Lathe({},
          {{0.4f, 0.7f},
           {0.9f, 0.4f},
           {1.7f, 0.28f},
           {2.05f, 1.15f},
           {2.15f, 1.15f},
           {2.1f, 0.2f},
           {2.9f, 0.14f},
           {3, 0.3f}},
          8);
  c.place = At({0, 3.4f, 0});
  CarveLantern(c, 0.3f);
  // All of the pool has the same picture coordinates; its surface has no pattern of its own here.
  water.map = [](Vec3) { return Vec2(0.25f, 0); };
  water.Lathe({}, {{0.58f, size.x / 2 - 0.3f}, {0.58f, 0}}, 10);
  veil.map = [](Vec3 p) { return Vec2(p.x + p.z, p.y * 0.5f); };
  for (int jet = 0; jet < 8; ++jet) {
    veil.place = At({}, 45.0f * jet);
    // The sheets leave the upper bowl at its rim, 2.15 high and 1.15 out, and fall in a parabola
    // through 1.975 and 1.45 to 0.575, just below the water, so that no lower edge shows.
    veil.Sheet(1, 3, [](int i, int j) { return Vec3((i - 0.5f) * 0.16f, 2.15f - 0.175f * j * j, 1.15f + 0.2f * j); });
  }
  return {PaintedMesh("Fountain", c.shape),
          {"Fountain_water", {Named("pool_fountain", water.shape), Named("Waterfall", veil.shape)}},
          Halo({0, 3.4f, 0}, 1.2f)};
}

void CarveScreenFrame(Carver& c, Vec3 size) {
  const float half = size.x / 2;
  c.Paint(PaleStone);
  c.Box({0, 0.2f, 0}, {half, 0.9f, size.z / 2});
  c.Paint(Timber);
  for (const float x : {-half + 0.3f, half - 0.3f}) c.Rod({x, 1, 0}, {x, size.y + 0.8f, 0}, 0.28f, 0.18f, 7);
  c.Rod({-half - 0.3f, size.y - 0.2f, 0}, {half + 0.3f, size.y - 0.2f, 0}, 0.15f, 0.15f, 6);
  // The canvas hangs right behind the film, so that the camera cannot get between them.
  c.Paint(Linen);
  // The front is where the canvas ends: it is 0.08 thick and centred 0.04 behind, so it fills the
  // depth from 0.58 to 0.66.
  const float bottom = 1.6f, top = size.y - 0.37f, front = 0.66f;
  c.Box({0, (bottom + top) / 2, front - 0.04f}, {half - 0.6f, (top - bottom) / 2, 0.04f});
}

void CarveBench(Carver& c, Vec3 size) {
  c.Paint(Plank);
  c.Box({0, 0.42f, 0}, {size.x / 2, 0.035f, 0.24f});
  c.Box({0, 0.78f, -0.26f}, {size.x / 2, 0.1f, 0.025f});
  c.Paint(Timber);
  for (const float x : {-0.4f * size.x, 0.4f * size.x}) {
    c.Box({x, 0.15f, 0}, {0.05f, 0.24f, 0.2f});
    c.Box({x, 0.42f, -0.3f}, {0.04f, 0.46f, 0.03f});
  }
}

void CarveCrate(Carver& c, const Pose& place) {
  c.place = place;
  c.Paint(0x9b7a52);
  c.Box({0, 0.35f, 0}, Vec3(0.35f));
  c.Paint(Plank, 0.85f);
  // The bands stand out 0.025 beyond the sides of the crate, which keeps their faces from lying in
  // the same plane.
  for (const float y : {0.04f, 0.67f}) c.Box({0, y, 0}, {0.375f, 0.05f, 0.375f});
  c.Beam({-0.3f, 0.05f, 0}, {0.3f, 0.65f, 0}, 0.368f, 0.045f);
}

void CarveCart(Carver& c) {
  c.Paint(Plank);
  c.Box({0, 0.85f, 0}, {0.65f, 0.22f, 1.05f});
  for (const float side : {-1.0f, 1.0f}) {
    c.Paint(Timber);
    // A wheel is a short, thick rod. Its axle is as high as its radius, so it just touches the
    // ground.
    c.Rod({side * 0.7f, 0.55f, -0.15f}, {side * 0.8f, 0.55f, -0.15f}, 0.55f, 0.55f, 10);
    // The shafts slope down to the ground in front, as on a cart without a horse.
    c.Beam({side * 0.5f, 0.7f, 0.8f}, {side * 0.42f, 0.05f, 2.1f}, 0.04f, 0.04f);
    c.Paint(0xb3a98f);
    c.Ball({side * 0.22f, 1.2f, side * 0.4f}, {0.36f, 0.28f, 0.5f}, 4, 6, 0.1f);
  }
}

void CarveBunting(Carver& c, Vec3 size) {
  constexpr uint32_t Flags[] = {0xb4533c, Linen, 0x2f7478, 0xd2a445};
  // About one flag for every 0.75 metres: a width of 3 gives four. Below 0.75 there are none, and
  // the loops that divide by the count do not run.
  const int count = int(size.x / 0.75f);
  const auto at = [&](float i) {
    // The cord hangs in a parabola, at full height at both ends and one metre lower in the middle,
    // since 4 * 0.5 * 0.5 = 1.
    return Vec3((i / count - 0.5f) * size.x, size.y - 4 * i / count * (1 - i / count), 0);
  };
  for (int i = 0; i < count; ++i) {
    c.Paint(0x4a3f35);
    c.Sheet(1, 1, [&](int u, int v) { return at(i + u) + Vec3(0, 0.03f * v, 0); }, c.color);
    c.Paint(Flags[i % 4]);
    const Vec3 tip = at(i + 0.5f) + Vec3(0, -0.55f, 0.15f * Wave(i * 0.37f));
    // Flags are seen from both sides, so each is drawn twice with opposite winding.
    c.Triangle(at(i + 0.18f), tip, at(i + 0.82f));
    c.Triangle(at(i + 0.82f), tip, at(i + 0.18f));
  }
}

void CarveBoat(Carver& c, Vec3 size) {
  for (const float side : {-1.0f, 1.0f}) {
    c.Paint(0x2f5558);
    // Gives one side of the hull, with i from stem to stern and j from the bottom to the rim. The
    // width shrinks to nothing at both ends, where the rim also rises by 0.25. The side flips x
    // and z together, which is half a turn and not a mirror image, so the facets still face
    // outwards.
    const auto hull = [&](int i, int j) {
      const float along = side * (i / 3.0f - 1);
      return Vec3(along * size.x * (0.42f + 0.08f * j), j ? 0.45f + 0.25f * Square(along) : -0.2f,
                  side * (1 - Square(along)) * (0.4f + 0.35f * j));
    };
    c.Sheet(6, 1, hull, Rgb(Plank));
    c.Paint(Plank);
    c.Box({side * 0.7f, 0.3f, 0}, {0.14f, 0.03f, 0.58f});
    // The floor follows the bottom line, widened to 1.35 times: 0.54 at the middle, where the hull
    // is about 0.55 wide at that height.
    c.Sheet(6, 1, [&](int i, int j) { return Vec3(hull(i, 0).x, 0.08f, j ? 0 : hull(i, 0).z * 1.35f); });
  }
}

void CarveFence(Carver& c, Vec3 size) {
  c.Paint(0x7a6b5a);
  // Posts stand at the left end and in the middle but not at the right end, so that pieces set end
  // to end do not double them. A post ends at size.y and goes as far into the ground as its height
  // exceeds 0.6.
  for (const float x : {-0.5f, 0.0f}) c.Box({x * size.x, 0.3f, 0}, {0.06f, size.y - 0.3f, 0.06f});
  for (const float y : {0.42f, 0.88f}) c.Beam({-size.x / 2, y, 0.07f}, {size.x / 2, y + 0.03f, 0.07f}, 0.02f, 0.06f);
}

void CarveSignpost(Carver& c, Vec3 size) {
  c.Paint(Timber);
  // Starts 0.4 below the ground and ends at size.y.
  c.Box({0, size.y / 2 - 0.2f, 0}, {0.07f, size.y / 2 + 0.2f, 0.07f});
  c.Paint(0xab8560);
  for (const float side : {-1.0f, 1.0f}) {
    const Vec3 root(0, size.y - 0.45f + 0.18f * side, 0.09f);
    c.Beam(root, root + Vec3(side * 0.85f, 0.04f, 0), 0.02f, 0.13f);
  }
}

void CarveTent(Carver& c, Vec3 size, uint32_t seed) {
  const Vec3 half = size / 2.0f;
  // Carves one slope, one gable and one pole, then the same again after half a turn.
  for (const float yaw : {0.0f, 180.0f}) {
    c.place = At({}, yaw);
    c.Paint(seed % 2 ? 0x84483a : 0xb3a98f);
    c.Sheet(3, 2, [&](int i, int j) {
      // The middle row of the cloth is drawn in by 0.15, so the slopes sag between ridge and
      // ground.
      return Vec3(half.x * (1 - j / 2.0f) - 0.15f * (j == 1), size.y * j / 2, half.z * (1 - i / 1.5f));
    });
    c.Triangle({-half.x, 0, half.z}, {half.x, 0, half.z}, {0, size.y, half.z});
    c.Paint(Timber);
    c.Rod({0, 0, half.z + 0.1f}, {0, size.y + 0.4f, half.z + 0.1f}, 0.05f, 0.04f, 4);
  }
  // Back to the unturned place: after the loop the carver still faces backwards, and the lit
  // entrance would end up on the wrong gable.
  c.place = {};
  c.surface = Surface::Glowing;
  c.color = Vec3(0.8f, 0.36f, 0.1f);
  // Lies 0.04 in front of the gable, so that the two do not flicker through each other.
  c.Triangle({-0.6f, 0, half.z + 0.04f}, {0.6f, 0, half.z + 0.04f}, {0, size.y * 0.72f, half.z + 0.04f});
}

std::vector<SceneMesh> CampfireMeshes() {
  Carver c(4);
  for (int i = 0; i < 9; ++i) {
    c.Paint(0x5e5b55);
    c.Ball(Ring{0.05f, 0.75f}.PointAt(i * 2 * Pi / 9), Vec3(0.24f, 0.18f, 0.24f), 3, 5, 0.2f);
    c.Paint(0x3a2a20);
    // The odd turns add four logs, which lean together at a point 0.45 above the ground.
    if (i % 2) c.Rod(Ring{0, 0.55f}.PointAt(i * 0.8f), {0, 0.45f, 0}, 0.08f, 0.06f, 5);
  }
  return {PaintedMesh("Campfire", c.shape),
          {"Campfire_flames", {Named("Flame", Crossed({0, 0.75f, 0}, {0.55f, 0.7f}, 3))}},
          Halo({0, 0.7f, 0}, 2)};
}

/// A hooded warden. His parts come without pictures, and get theirs from the client by their names.
std::vector<SceneMesh> StatueMeshes(Vec3 size) {
  Carver plinth, body, light;
  plinth.Paint(Stone);
  plinth.Box({0, 0.1f, 0}, {size.x / 2, 0.3f, size.z / 2});
  plinth.Box({0, 0.8f, 0}, {size.x * 0.38f, 0.4f, size.z * 0.38f});
  // The picture coordinates come from the position alone, so that the client's picture runs on
  // from part to part and repeats every 2.5 metres.
  body.map = light.map = [](Vec3 p) { return Vec2(p.x + p.z, p.y) * 0.4f; };
  body.Lathe(
      {0, 1.2f, 0},
      {{0, 0.8f, 0.65f}, {2, 0.55f, 0.42f}, {3, 0.68f, 0.42f}, {3.3f, 0.25f}, {3.7f, 0.38f}, {4.1f, 0.28f}, {4.35f, 0}},
      9);
  for (const float side : {-1.0f, 1.0f}) body.Rod({side * 0.6f, 4.1f, 0}, {side * 0.18f, 3.4f, 0.95f}, 0.22f, 0.14f, 6);
  light.Ball({0, 3.95f, 1}, {0.26f, 0.5f, 0.26f}, 2, 5);
  Shape crown;
  for (int ray = 0; ray < 7; ++ray)
    Put(crown, PicturePanel(At({0, 5.2f, 0}, ray * 360.0f / 7) * At({0, 0.25f, 0.36f}), {0.17f, 0.3f}));
  return {PaintedMesh("Warden_plinth", plinth.shape),
          {"Warden_body", {Named("Bare", body.shape)}},
          {"Warden_crown", {Named("Bare", crown)}},
          {"Warden_light", {Named("Bare", light.shape)}}};
}

std::vector<SceneMesh> SmallThing(const sample::Thing& thing, Vec3 size) {
  Carver c(thing.seed);
  c.variation = 0.07f;
  // Takes the shape as it is at the call, so it has to be called after the carving.
  const auto named = [&](const char* name) { return std::vector{PaintedMesh(name, c.shape)}; };
  switch (thing.kind) {
    case ScreenFrame: CarveScreenFrame(c, size); return named("Screen_frame");
    case Bench: CarveBench(c, size); return named("Bench");
    case Barrels:
      for (const Vec3& at : {Vec3(-0.33f, 0, 0.1f), Vec3(0.33f, 0, -0.12f)})
        Put(c.shape, Barrel(), At(at, 0, 1 - at.x * 0.25f));
      return named("Barrels");
    case Crates:
      // The third crate is smaller and stands on the other two, which are 0.7 high.
      for (const Pose& at : {At({-0.38f, 0, 0}, 5), At({0.4f, 0, 0.1f}, -12), At({-0.1f, 0.71f, 0}, 28, 0.85f)})
        CarveCrate(c, at);
      return named("Crates");
    case Cart: CarveCart(c); return named("Cart");
    case Bunting: CarveBunting(c, size); return named("Bunting");
    case Bollard:
      c.Paint(Timber);
      c.Lathe({}, {{0, 0.17f}, {0.42f, 0.14f}, {0.46f, 0.21f}, {0.6f, 0.2f}, {0.64f, 0}}, 7);
      return named("Bollard");
    case Boat: CarveBoat(c, size); return named("Boat");
    case Fence: CarveFence(c, size); return named("Fence");
    case Haystack:
      c.Paint(0xc9a661);
      c.Lathe({},
              {{-0.5f, size.x / 2}, {size.y * 0.35f, size.x * 0.52f}, {size.y * 0.75f, size.x * 0.33f}, {size.y, 0}},
              9);
      return named("Haystack");
    case Signpost: CarveSignpost(c, size); return named("Signpost");
    case StandingStone:
      c.Paint(0x77736a);
      c.Lathe({},
              {{-0.5f, size.x / 2, size.z / 2},
               {size.y * 0.6f, size.x * 0.46f, size.z * 0.4f, 0, 0.1f},
               {size.y * 0.92f, size.x * 0.28f, size.z * 0.3f},
               {size.y, 0, 0, 0, -0.2f}},
              6, 30);
      return named("Standing_stone");
    case Tent: CarveTent(c, size, thing.seed); return named("Tent");
    // Reached by a kind that neither this switch nor the one in MeshesOf names.
    default: throw std::invalid_argument("A thing has no shape");
  }
}

// The deck runs from z = 0 to twice the half depth, not around the origin. Platforms depend on
// this when CarveLookout stands its posts on it.
void CarvePier(Carver& c, Vec2 half, float height) {
  constexpr float PlankWidth = 0.5f, Bay = 4;
  c.variation = 0.14f;
  // The margin of 0.1 stops a rounding error from adding a plank past the end: a length of 2 gives
  // four planks. The gap of 0.03 before each plank shows the dark beam below.
  for (float z = 0; z < 2 * half.y - 0.1f; z += PlankWidth) {
    c.Paint(0x7a6b5a);
    c.Quad({-half.x, 0, z + 0.03f}, {-half.x, 0, z + PlankWidth}, {half.x, 0, z + PlankWidth}, {half.x, 0, z + 0.03f});
  }
  c.Paint(0x3a2a20);
  c.Box({0, -0.2f, half.y}, {half.x + 0.03f, 0.16f, half.y});
  c.Paint(Timber);
  for (float z = 0.3f; z < 2 * half.y; z += Bay) {
    for (const float x : {-half.x, half.x}) c.Rod({x, -height, z}, {x, 0.45f, z}, 0.2f, 0.17f, 6);
  }
}

/// Three arches over the river and the towpath.
void CarveBridge(Carver& c, Vec2 half) {
  constexpr int Arches = 3, Stones = 12;
  constexpr float Footing = 14, Spring = -7.2f, Rise = 5.9f, Pillar = 1.3f;
  // With half.x = 16 a span is 32 / 3.2 = 10 and an arch has a radius of 3.7, which leaves 1.3 for
  // the pillar on either side.
  const float span = 2 * half.x / (Arches + 0.2f), radius = span / 2 - Pillar;
  c.variation = 0.12f;
  c.Paint(PaleStone);
  // Masonry builds an upright wall, so it is tipped over to become the roadway, a little above the
  // level of the floor.
  c.place = {{0, 0.02f, half.y}, Turn({-90, 0, 0})};
  Masonry(c, {-half.x, -half.y, 0}, half * 2.0f, {1.3f, 0.9f});
  // Each pass carves one face and half the depth of the vaults; the second, after half a turn,
  // completes them.
  for (const float yaw : {0.0f, 180.0f}) {
    c.place = At({0, 0, half.y}, yaw);
    c.Paint(Stone);
    for (int pillar = 0; pillar <= Arches; ++pillar) {
      // The two end pillars are 2.5 times as wide, but only outwards. Towards the water they keep
      // the normal width, so the outer arches open as far as the middle one.
      const float x = (pillar - Arches / 2.0f) * span, width = pillar % Arches ? Pillar : 2.5f * Pillar;
      const float left = x - (pillar == 0 ? width : Pillar), right = x + (pillar == Arches ? width : Pillar);
      Masonry(c, {left, -Footing, half.y}, {right - left, Footing});
    }
    for (int arch = 0; arch < Arches; ++arch) {
      const auto curve = [&](int i, float grown) {
        // The angle stops at both ends, so the steps before 0 and after 12 stay at the same x and
        // drop to the footing. They give the straight legs below the arch, whose crown is at -7.2
        // + 5.9 = -1.3.
        const float angle = std::clamp(i, 0, Stones) * Pi / Stones;
        return Vec2((arch - 1) * span - std::cos(angle) * (radius + grown),
                    i < 0 || i > Stones ? -Footing : Spring + std::sin(angle) * (Rise + grown));
      };
      for (int i = -1; i <= Stones; ++i) {
        const Vec2 a = curve(i, 0), b = curve(i + 1, 0);
        c.Paint(Stone);
        // First the underside of the vault, then the wall between the arch and the roadway.
        c.Quad({a, 0}, {b, 0}, {b, half.y}, {a, half.y});
        c.Quad({a, half.y}, {b, half.y}, {b.x, 0, half.y}, {a.x, 0, half.y});
        c.Paint(PaleStone);
        const float out = half.y + 0.1f;
        // The ring of pale stones, 0.8 wide and 0.1 in front of the wall. It leaves out the
        // straight legs.
        if (i >= 0 && i < Stones) c.Quad({a, out}, {b, out}, {curve(i + 1, 0.8f), out}, {curve(i, 0.8f), out});
      }
    }
  }
}

void CarveSteps(Carver& c, const sample::Floor& floor, Vec2 half) {
  const int steps = floor.StepCount();
  // Half the depth of a step, as Box takes half sizes: six steps over a depth of 6 have centres at
  // 0.5, 1.5 and so on, and meet without gaps.
  const float tread = half.y / steps;
  c.variation = 0.08f;
  for (int step = 0; step < steps; ++step) {
    // The height is that of the floor at the middle of the step, relative to floor.z, so the steps
    // follow the slope that ZAt describes.
    const float share = (step + 0.5f) / steps,
                y = float(floor.ZAt(Mix(floor.minY, floor.maxY, share)) - floor.z) / Metre;
    c.Paint(Stone);
    // A block ten metres tall with its top at y, so that nothing is open below the step.
    c.Box({0, y - 5, 2 * half.y * share}, {half.x, 5, tread});
  }
}

/// Carves the parts that turn a platform into a tower.
void CarveLookout(Carver& c, Vec2 half) {
  constexpr float Height = 3.6f;
  for (int side = 0; side < 4; ++side) {
    // Turns about the middle of the deck, which lies at half.y. Each turn adds one corner post and
    // one beam.
    c.place = At({0, 0, half.y}, 90.0f * side);
    c.Paint(Timber);
    c.Box({half.x - 0.3f, Height / 2, half.y - 0.3f}, {0.16f, Height / 2, 0.16f});
    c.Beam({-half.x, Height - 0.2f, half.y - 0.3f}, {half.x, Height - 0.2f, half.y - 0.3f}, 0.12f, 0.16f);
  }
  c.Paint(Slate);
  // Four sides turned by 45 degrees make a square roof with its edges along the platform's.
  c.Lathe({0, Height, 0}, {{0, 0}, {0, half.x * 1.7f}, {0.5f, half.x * 1.45f}}, 4, 45);
  c.Paint(0xe8eef4);
  c.Lathe({0, Height, 0}, {{0.5f, half.x * 1.45f}, {2.2f, half.x * 0.6f}, {5, 0}}, 4, 45);
  // Also undoes the last turn of the loop before the lantern is hung under the roof.
  c.place = At({0, Height - 0.8f, half.y});
  CarveLantern(c, 0.4f);
}

/// Carves a quay, whose top is paved with the streets.
void CarveQuay(Carver& c, Vec2 half) {
  constexpr float Height = 7.5f, Wet = 3.3f;
  // Builds the front and the two flanks; the side at z = 0 gets no wall.
  for (int side = -1; side <= 1; ++side) {
    // On the flanks length and distance change places: the wall is as long as the quay is deep.
    const Vec2 face = side ? Vec2(half.y, half.x) : half;
    c.place = At({0, 0, half.y}, 90.0f * side);
    c.Paint(Stone);
    Masonry(c, {-face.x, -Wet, face.y}, {2 * face.x, Wet}, {2.6f, 1.1f});
    c.Paint(0x55624e);
    // Below the waterline the wall is green, with stones twice as large.
    Masonry(c, {-face.x, -Height, face.y}, {2 * face.x, Height - Wet}, {5.2f, 2.1f});
  }
}

}  // namespace

ScenePrimitive Named(std::string material, Shape shape) {
  return {std::move(shape), {.name = std::move(material), .color = Finish::Color::Plain}};
}

Shape PicturePanel(const Pose& place, Vec2 half, Vec2 repeats) {
  Carver c;
  c.place = place;
  // Maps the panel from -half to half onto 0 to repeats, so its middle has half of them.
  c.map = [=](Vec3 p) { return (Vec2(p) / half + 1.0f) / 2.0f * repeats; };
  Panel(c, {}, half);
  return c.shape;
}

std::vector<SceneMesh> MeshesOf(const sample::Thing& thing) {
  const Vec3 size = Vec3(thing.width, thing.height, thing.depth) / Metre;
  // The thing must stand on one of the tiles, because the result of TileAt is used without a test.
  const bool snowy = sample::TileAt(thing.x, thing.y)->climate == sample::Climate::Cold;
  Shape shape;
  switch (thing.kind) {
    case House:
    case Warehouse: return {PaintedMesh("House", TownHouse(size, thing.seed, thing.kind == Warehouse))};
    case sample::ThingKind::BellTower: return {PaintedMesh("Bell_tower", land::BellTower(size))};
    case sample::ThingKind::Wall:
    case Parapet: return {PaintedMesh("Wall", land::Wall(size, thing.seed, thing.kind != Parapet))};
    case sample::ThingKind::WallTower: return {PaintedMesh("Wall_tower", land::WallTower(size, thing.seed))};
    case sample::ThingKind::GateArch: return {PaintedMesh("Gate", land::GateArch(size))};
    case sample::ThingKind::Windmill: return {PaintedMesh("Windmill", land::Windmill(size))};
    case sample::ThingKind::Lighthouse:
      return {PaintedMesh("Lighthouse", land::Lighthouse(size)), Halo({0, size.y * 0.8f + 2.2f, 0}, 7)};
    case sample::ThingKind::LampPost:
      return {PaintedMesh("Lamp_post", modelling::LampPost()), Halo(LampPostFlame, 0.75f)};
    case sample::ThingKind::Stall: return {PaintedMesh("Stall", StripedStall(thing.seed))};
    case sample::ThingKind::Ship:
      // The ship is modelled at one size and scaled as a whole: a width of 14 metres leaves it
      // unchanged.
      Put(shape, modelling::Ship(), At({}, 0, size.x / 14));
      return {PaintedMesh("Ship", shape)};
    case sample::ThingKind::Rock: return {PaintedMesh("Rock", land::Rock(size, thing.seed, snowy))};
    case sample::ThingKind::Bush: return {PaintedMesh("Bush", land::Bush(size, thing.seed))};
    case Planter: return {PaintedMesh("Planter", Basin(size.x / 2, size.y, 0x44502c))};
    case Fountain: return FountainMeshes(size);
    case Campfire: return CampfireMeshes();
    case Statue: return StatueMeshes(size);
    default: return SmallThing(thing, size);
  }
}

SceneMesh MeshOf(const sample::Floor& floor) {
  using enum sample::FloorKind;
  const Vec2 half = Vec2(floor.maxX - floor.minX, floor.maxY - floor.minY) / Metre / 2.0f;
  // Seeded from the position, so the same floor comes out alike in every run.
  Carver c(floor.minX);
  if (floor.kind == Quay) CarveQuay(c, half);
  if (floor.kind == Steps) CarveSteps(c, floor, half);
  if (floor.kind == Bridge) CarveBridge(c, half);
  if (floor.kind == Pier || floor.kind == Towpath || floor.kind == Platform)
    CarvePier(c, half, floor.kind == Pier ? 14 : 5);
  // Must follow CarvePier, which expects the carver at its original place; the lookout leaves it
  // moved.
  if (floor.kind == Platform) CarveLookout(c, half);
  return PaintedMesh("Floor", c.shape);
}

}  // namespace modelling::land
