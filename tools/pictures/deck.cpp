/*
 * Models the near parts of the scene with a Carver and photographs them, apart from the frame,
 * which is computed pixel by pixel. Deck and shrouds share OnEdge for the line of the hull, and
 * Eye, Density and InDusk for view and light, so that their separate pictures fit together on the
 * stage. A gull has a camera of its own and no lantern light.
 */
#include "pictures/deck.h"

#include "modelling/carver.h"

namespace modelling {
namespace {

constexpr Vec3 Eye{0, 1.62f, 0};
constexpr float EdgeDistance = 6, Density = 1.25f;

/// The ship's side curves towards the viewer at both ends.
Vec3 OnEdge(float x, float y) { return {x, y, EdgeDistance - 0.016f * Square(x)}; }

Picture InDusk(const Shape& shape, const Camera& camera) {
  // A lantern hangs behind the viewer, and warms the planks on which a character stands.
  constexpr Vec3 Lantern{0.7f, 1.6f, 4.3f}, Warmth{1.5f, 0.8f, 0.3f};
  return Photograph(shape, camera, [&](const Spot& spot) {
    const Vec3 way = Lantern - spot.position;
    const float lit = std::max(0.0f, glm::dot(spot.normal, glm::normalize(way))) / (1 + glm::dot(way, way));
    // Darkens just what lies below 0.01, which is mainly the planks, by how near it is to the
    // hull's edge; what stands higher keeps its light.
    const float underRail =
        spot.position.y < 0.01f ? Ease(-0.25f, 0.45f, OnEdge(spot.position.x, 0).z - spot.position.z) : 1;
    return Vec4(spot.color * (DuskLight(spot.normal) * 0.8f + Warmth * lit) * underRail, 1);
  });
}

void CarvePlanks(Carver& c) {
  constexpr float Width = 0.26f, Seam = 0.007f, Nearest = 2.6f;
  Dice dice(5);
  for (float x = -18 * Width; x < 18 * Width; x += Width) {
    const auto plank = [&](float from, float to, float inset, float y) {
      // Cuts the plank to the curved edge at this corner's own x. That is why the last plank may
      // ask for EdgeDistance + 1: with EdgeDistance alone, its inset would leave a gap at the side
      // near x = 0.
      const auto at = [&](float across, float z) { return Vec3(across, y, std::min(z, OnEdge(across, 0).z)); };
      c.Quad(at(x + inset, from + inset), at(x + inset, to - inset), at(x + Width - inset, to - inset),
             at(x + Width - inset, from + inset));
    };
    // A dark board slightly lower and without inset shows through the seams, which are 0.014 wide
    // between neighbours.
    c.Paint(0x2e241d);
    plank(Nearest, EdgeDistance, 0, -0.004f);
    const float butt = dice(3, 5.4f);
    c.Paint(0x7d6650);
    plank(Nearest, butt, Seam, 0);
    plank(butt, EdgeDistance + 1, Seam, 0);
  }
}

}  // namespace

Picture PaintDeck() {
  Carver c(5);
  c.variation = 0.14f;
  CarvePlanks(c);
  c.variation = 0.03f;
  for (float x = -4.8f; x < 4.8f; x += 0.6f) {
    c.Paint(0x4c3b2e);
    // The 0.002 beyond the step of 0.6 makes neighbouring straight pieces overlap, so no gap opens
    // where the curve bends.
    c.Beam(OnEdge(x, 0.04f), OnEdge(x + 0.602f, 0.04f), 0.05f, 0.04f);
    c.Paint(0x86694f);
    c.Beam(OnEdge(x, 0.09f), OnEdge(x + 0.602f, 0.09f), 0.11f, 0.014f);
  }
  c.Paint(0x5e4a3a);
  for (const float x : {-3.05f, -2.75f}) {
    c.Lathe(OnEdge(x, 0) - Vec3(0, 0, 0.22f), {{0, 0.07f}, {0.2f, 0.055f}, {0.22f, 0.08f}, {0.27f, 0.08f}, {0.29f, 0}},
            8);
  }

  return InDusk(c.shape, StageCamera(Eye, parallax::Ship, Density));
}

Picture PaintShrouds(const parallax::Cutout& cutout, float side) {
  Carver c(6);
  const auto onShroud = [&](int shroud, float share) {
    const Vec3 foot = OnEdge(side * (3.72f + 0.22f * shroud), 0.06f);
    return glm::mix(foot, Vec3(side * (3.62f + 0.12f * shroud), 5, foot.z), share);
  };
  for (int shroud = 0; shroud < 3; ++shroud) {
    c.Paint(0x4d4a48);
    c.Rod(onShroud(shroud, 0), onShroud(shroud, 1), 0.011f, 0.009f, 6);
    c.Paint(0x5e4a3a);
    for (const float share : {0.022f, 0.062f}) c.Ball(onShroud(shroud, share), {0.04f, 0.052f, 0.025f});
  }
  c.Paint(0x4d4a48);
  for (float share = 0.12f; share < 1; share += 0.075f) {
    for (int shroud = 0; shroud < 2; ++shroud) {
      // The sag is a parabola that is 0 at both ends, so the rope meets the shrouds: 0, 0.015,
      // 0.02, 0.015, 0 for i from 0 to 4.
      const auto sagging = [&](int i) {
        return glm::mix(onShroud(shroud, share), onShroud(shroud + 1, share), i / 4.0f) -
               Vec3(0, 0.005f * i * (4 - i), 0);
      };
      for (int i = 0; i < 4; ++i) c.Rod(sagging(i), sagging(i + 1), 0.005f, 0.005f, 4);
    }
  }
  return InDusk(c.shape, StageCamera(Eye, cutout, Density));
}

Picture PaintGull(size_t index) {
  // Lift of the inner and of the outer wing, yaw, and roll. Each gull faces the way that it drifts.
  constexpr Vec4 Flights[] = {{0.2f, -0.08f, 205, -9},  {0.26f, 0.02f, 155, 12}, {0.16f, -0.12f, 160, 5},
                              {0.28f, 0.05f, 200, -12}, {0.2f, -0.05f, 160, -4}, {0.24f, -0.02f, 205, 8}};
  // Flights has six rows, so `index` must be below 6, and it must also be valid in
  // parallax::Birds.
  const Vec4 flight = Flights[index];
  Carver c(uint32_t(index) + 1);
  // Applied from right to left: yaw, then the tilt, then roll about the view axis.
  c.place.rotation = Turn({0, 0, flight.w}) * Turn({-24, 0, 0}) * Turn({0, flight.z, 0});
  c.Paint(0xe6e2da);
  c.Ball({}, {0.065f, 0.065f, 0.26f});
  c.Ball({0, 0.025f, 0.25f}, {0.045f, 0.045f, 0.07f});
  c.Sheet(1, 1, [](int i, int j) { return Vec3((i - 0.5f) * (j ? 0.18f : 0.08f), 0, -0.18f - 0.22f * j); }, c.color);
  for (const float side : {-1.0f, 1.0f}) {
    // Along the wing: how far out, how high, the leading and the trailing edge.
    const Vec4 ribs[] = {{0.03f, 0.02f, 0.13f, -0.11f},
                         {0.22f, flight.x * 0.7f, 0.17f, -0.08f},
                         {0.42f, flight.x, 0.2f, -0.04f},
                         {0.7f, flight.x + flight.y * 0.35f, 0.08f, -0.08f},
                         {1, flight.x + flight.y, -0.14f, -0.15f}};
    for (int rib = 0; rib < 4; ++rib) {
      c.Paint(rib == 3 ? 0x4a4e54 : 0xc9ccc6);
      c.Sheet(
          1, 1, [&](int i, int j) { return Vec3(ribs[rib + i].x * side, ribs[rib + i].y, ribs[rib + i][2 + j]); },
          c.color);
    }
  }
  const Vec2 size = Vec2(parallax::Birds[index].width, parallax::Birds[index].height) * 1.5f;
  // The focal length grows with the width, so at a distance of 10 the picture spans 10 / 4.6,
  // about 2.17 units, whatever its size: just more than the wings, which reach from -1 to 1.
  const Camera camera{{0, 0.08f, -10}, size.x * 4.6f, size / 2.0f, int(size.x), int(size.y)};
  return Photograph(c.shape, camera,
                    [](const Spot& spot) { return Vec4(spot.color * DuskLight(spot.normal) * 0.5f, 1); });
}

Picture PaintFrame(bool top) {
  constexpr int Rows = 128;
  return Painted(4, Rows, [&](Vec2 pixel) {
    // Scales colour and opacity together, so the pixel is premultiplied. Halfway, the shade is 0.4
    // * 0.25 = 0.1. Four columns suffice because nothing depends on x.
    return Vec4(Rgb(0x070c14), 1) * 0.4f * Square(top ? 1 - pixel.y / Rows : pixel.y / Rows);
  });
}

}  // namespace modelling
