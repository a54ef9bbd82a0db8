#include "cast/ferry.h"

#include "cast/paints.h"
#include "modelling/carver.h"

namespace modelling::cast {
namespace {

using namespace paints;

constexpr float Bow = -8.2f, Stern = 5, HalfBeam = 2.8f, Bulwark = 0.22f, Keel = -1.5f;
constexpr int Frames = 16;

/// The right edge of the deck, from the bow to the stern.
Vec3 DeckEdge(int frame) {
  const float z = Mix(Bow, Stern, float(frame) / Frames);
  const float narrowing = Square(Saturate((-3 - z) / (-3 - Bow))) + 0.25f * Square(Saturate((z - 2) / (Stern - 2)));
  return {HalfBeam * (1 - narrowing), 0, z};
}

}  // namespace

Shape FerryHull() {
  constexpr int Planks = 28;
  // From the keel to the rail: the share of the deck's width, and the height.
  constexpr Vec2 Strakes[] = {{0, Keel}, {0.7f, -1.2f}, {0.9f, -0.75f}, {0.98f, -0.3f}, {1, -0.05f}, {1.01f, Bulwark}};
  constexpr uint32_t StrakePaints[] = {DarkLeather, Leather, LightLeather, Leather, Sea};
  Carver c(81);
  c.variation = 0.07f;
  c.Paint(0x9b7a52);
  c.Sheet(Frames, Planks, [](int i, int j) { return DeckEdge(i) * Vec3(2.0f * j / Planks - 1, 1, 1); });
  for (int strake = 0; strake < 5; ++strake) {
    const auto point = [&](int frame, int j, float side) {
      return DeckEdge(frame) * Vec3(Strakes[strake + j].x * side, 1, 1) + Vec3(0, Strakes[strake + j].y, 0);
    };
    c.Paint(StrakePaints[strake]);
    // Down the left side, across the stern and up the right one.
    c.Sheet(
        2 * Frames + 1, 1,
        [&](int i, int j) { return i <= Frames ? point(i, j, -1) : point(2 * Frames + 1 - i, j, 1); }, Rgb(Wood));
  }
  c.Paint(DarkLeather);
  const Vec3 up(0, Bulwark, 0);
  for (const float side : {-1.01f, 1.01f}) {
    const Vec3 mirror(side, 1, 1);
    for (int frame = 0; frame < Frames; ++frame)
      c.Beam(DeckEdge(frame) * mirror + up, DeckEdge(frame + 1) * mirror + up, 0.04f, 0.02f);
  }
  c.Rod({0, -0.3f, Bow + 0.1f}, {0, 0.9f, Bow - 0.6f}, 0.12f, 0.05f, 5);
  return c.shape;
}

Shape FerryMast() {
  constexpr float Height = 6.4f, Place = -1.5f, Yard = 2.4f;
  constexpr int Cloths = 8;
  Carver c(82);
  c.Paint(Leather);
  c.Rod({0, 0, Place}, {0, Height, Place}, 0.13f, 0.06f, 7);
  c.Rod({-Yard, Height - 0.7f, Place - 0.14f}, {Yard, Height - 0.7f, Place - 0.14f}, 0.05f, 0.05f, 5);
  for (int cloth = 0; cloth < Cloths; ++cloth) {
    c.Paint(cloth == 1 || cloth == Cloths - 2 ? Ember : Linen);
    c.Sheet(
        1, 4,
        [&](int i, int j) {
          const float across = 2.0f * (cloth + i) / Cloths - 1,
                      belly = std::sin((j + 1) * Pi / 5) * (1 - 0.5f * Square(across));
          return Vec3(across * (Yard - 0.1f), Mix(2, Height - 0.7f, j / 4.0f), Place - 0.15f - 0.8f * belly);
        },
        c.color);
  }
  c.Paint(DarkLeather);
  for (const Vec3& foot : {Vec3(-HalfBeam, Bulwark, 0), Vec3(HalfBeam, Bulwark, 0), Vec3(0, 0.8f, Bow - 0.5f)})
    c.Rod(foot, {0, Height - 0.1f, Place}, 0.012f, 0.012f, 3);
  return c.shape;
}

}  // namespace modelling::cast
