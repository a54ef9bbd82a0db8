#include "cast/ferry.h"

#include <algorithm>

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

float HalfWidthAt(float z) {
  const float at = Frames * Saturate((z - Bow) / (Stern - Bow));
  const int frame = std::min(int(at), Frames - 1);
  return Mix(DeckEdge(frame).x, DeckEdge(frame + 1).x, at - float(frame));
}

/// Boards from the bow to the stern, each plank of three or four. The darker ground shows in the seams and at the edge.
void LayDeck(Carver& c) {
  constexpr float Width = 0.08f, Seam = 0.008f, Ground = -0.008f, Step = 0.05f;
  constexpr uint32_t Tones[] = {0x9b7a52, 0x8a6a4b, 0x9b7a52, 0xab8560, 0x8a6a4b};
  c.variation = 0.03f;
  c.Paint(0x5e4632);
  c.Sheet(Frames, 1, [](int i, int j) { return DeckEdge(i) * Vec3(2.0f * j - 1, 1, 1) + Vec3(0, Ground, 0); });
  Dice dice(83);
  for (float x = -HalfBeam; x < HalfBeam; x += Width) {
    const float reach = std::max(std::abs(x), std::abs(x + Width));
    float from = Bow, to = Stern;
    while (from < to && HalfWidthAt(from) < reach) from += Step;
    while (from < to && HalfWidthAt(to) < reach) to -= Step;
    while (from < to) {
      float end = from + dice(2.5f, 5);
      if (end > to - 1) end = to;
      c.Paint(Tones[int(dice(0, 5))]);
      const Vec3 corner(x + Seam, 0, from), across(Width - Seam, 0, 0), along(0, 0, end - from - Seam);
      c.Quad(corner, corner + along, corner + along + across, corner + across);
      from = end;
    }
  }
}

void CarveBarrel(Carver& c, Vec3 foot) {
  c.Paint(Wood);
  c.Lathe(foot, {{0, 0.07f}, {0.07f, 0.085f}, {0.15f, 0.085f}, {0.22f, 0.07f}, {0.22f, 0}}, 9);
  c.Paint(Charcoal);
  c.Lathe(foot, {{0.045f, 0.083f}, {0.06f, 0.086f}}, 9);
  c.Lathe(foot, {{0.16f, 0.086f}, {0.175f, 0.083f}}, 9);
}

/// Adds benches for the passengers, and the goods that the ferry brings to the isle.
void LoadDeck(Carver& c) {
  for (const float z : {0.6f, 1.3f, 2.0f, 2.7f}) {
    for (const float x : {-1.15f, 1.15f}) {
      c.Paint(LightLeather);
      c.Box({x, 0.12f, z}, {0.55f, 0.012f, 0.06f});
      c.Paint(Leather);
      for (const float end : {-0.45f, 0.45f}) c.Box({x + end, 0.055f, z}, {0.02f, 0.055f, 0.05f});
    }
  }
  for (const Vec3& foot : {Vec3(-0.35f, 0, -1.1f), Vec3(-0.5f, 0, -1.3f), Vec3(-0.32f, 0, -1.36f)})
    CarveBarrel(c, foot);
  c.Paint(0x7a5b40);
  c.Box({0.42f, 0.1f, -1.2f}, {0.13f, 0.1f, 0.1f});
  c.Box({0.72f, 0.09f, -1.3f}, {0.1f, 0.09f, 0.12f});
  c.Box({0.5f, 0.27f, -1.22f}, {0.09f, 0.07f, 0.08f});
  // The tiller.
  c.Paint(DarkLeather);
  c.Beam({0, 0.3f, Stern + 0.1f}, {0, 0.36f, Stern - 0.9f}, 0.03f, 0.03f);
}

}  // namespace

Shape FerryHull() {
  // From the keel to the rail: the share of the deck's width, and the height.
  constexpr Vec2 Strakes[] = {{0, Keel}, {0.7f, -1.2f}, {0.9f, -0.75f}, {0.98f, -0.3f}, {1, -0.05f}, {1.01f, Bulwark}};
  constexpr uint32_t StrakePaints[] = {DarkLeather, Leather, LightLeather, Leather, Sea};
  Carver c(81);
  LayDeck(c);
  c.variation = 0.07f;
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
  // The mast stands so far forward that it rarely comes between a passenger and the camera behind him.
  constexpr float Height = 6.4f, Place = -5.6f, Yard = 2.4f, Shroud = Place + 1.5f;
  constexpr int Cloths = 8;
  Carver c(82);
  LoadDeck(c);
  c.Paint(Leather);
  c.Rod({0, 0, Place}, {0, Height, Place}, 0.08f, 0.045f, 7);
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
  const Vec3 rail(HalfWidthAt(Shroud), Bulwark, Shroud);
  for (const Vec3& foot : {rail, rail * Vec3(-1, 1, 1), Vec3(0, 0.8f, Bow - 0.5f)})
    c.Rod(foot, {0, Height - 0.1f, Place}, 0.012f, 0.012f, 3);
  return c.shape;
}

}  // namespace modelling::cast
