/*
 * Builds the harbour as one list of facets plus the lamps that light it. The Add functions append
 * to the shared HarbourModel in turn, and ModelHarbour finally cuts away what lies below y = 0.
 * Shore, houses and trees are laid out in the village's own axes and reach the scene through
 * Village or OnLand; the pier, ridges and ships are placed in the scene directly. Dice are drawn
 * in a fixed order, so an added draw changes what the same dice give afterwards.
 */
#include "pictures/harbour_model.h"

#include "cast/traveller.h"
#include "modelling/carver.h"
#include "pictures/picture.h"
#include "sample_world/houses.h"
#include "sample_world/land.h"
#include "sample_world/props.h"
#include "sample_world/trees.h"

namespace modelling {
namespace {

constexpr float QuayHeight = 1.3f;

/// The village has its own axes: x runs along the shore and is 0 at the point of land, z runs inland.
const Pose Village = At({-4, 0, 136}, -50);

// Takes village axes. At z = 0 the hill terms are 0, so the quay is level at QuayHeight; the hill
// grows inland and away from the point. Past a slanting, ragged line the ground sinks to -1.5,
// below the water.
float LandHeight(float x, float z) {
  const float hill = 34 * Ease(2, 100, z) + 5 * Ease(4, 26, z) + 1.5f * Noise({x / 14, z / 14}) * Ease(6, 30, z);
  const float beyondPoint = Ease(-6, 16, x + z * 0.12f + 3 * Noise({z / 6, 0.5f}));
  return Mix(QuayHeight + hill * Ease(6, -62, x - z * 0.12f), -1.5f, beyondPoint);
}

Pose OnLand(float x, float z, float yaw = 0) { return Village * At({x, LandHeight(x, z), z}, yaw); }

void AddShore(HarbourModel& harbour) {
  Carver c(2);
  Dice dice(21);
  c.place = Village;
  c.variation = 0.08f;
  c.Paint(0x55624e);
  CarveGround(c, 36, 30, [](int i, int j) {
    const float x = i * 4.0f - 120, z = j * 4.0f;
    return Vec3(x, LandHeight(x, z), z);
  });
  // The water mirrors the land from below, so it needs an underside.
  for (Facet facet : Shape(c.shape)) {
    // Swapping two corners turns the visible side downwards, while the normal stays, so the
    // underside is lit like the top. The loop runs over a copy because push_back may move the
    // facets.
    std::swap(facet.corners[1], facet.corners[2]);
    c.shape.push_back(facet);
  }
  c.variation = 0.16f;
  c.Paint(0x77736a);
  for (float x = -110; x < -8; x += 2) {
    // Blocks 1.94 long at a step of 2 leave joints of 0.06; the upper course is shifted by half a
    // block, so the joints are staggered.
    for (const int course : {0, 1}) c.Box({x + course, 0.35f + 0.7f * course, -0.1f}, {0.97f, 0.335f, 0.5f});
  }
  for (int i = 0; i < 46; ++i) {
    const float size = dice(0.5f, 1.5f);
    c.Ball({dice(-9, 9), 0.3f * size, dice(-1.5f, 2)}, Vec3(1.3f, 0.85f, 1) * size, 4, 6, 0.2f);
  }
  Put(harbour.shape, c.shape);
  for (const float x : {-14.0f, -34.0f, -55.0f}) {
    const Pose place = OnLand(x, 1, 90) * At({}, 0, 1.15f);
    Put(harbour.shape, LampPost(), place);
    harbour.lamps.push_back({place(LampPostFlame), {3.4f, 1.7f, 0.55f}, 11, 1.1f});
  }
}

Shape Belfry() {
  Carver c(4);
  c.Paint(0xc9bfaa);
  // Four sides make a square tower, which starts 3 below its base so that the slope opens no gap.
  c.Lathe({}, {{-3, 2.9f}, {12, 2.6f}, {12, 3.1f}, {12.4f, 3.1f}, {12.4f, 2.4f}, {16, 2.4f}}, 4, 45);
  c.Paint(0x55666b);
  c.Lathe({}, {{15.8f, 0}, {15.8f, 3.3f}, {17.6f, 1.6f}, {23, 0.08f}, {24.5f, 0.05f}}, 4, 45);
  c.surface = Surface::Glowing;
  c.color = {1.3f, 0.66f, 0.2f};
  // Here the tower's half width is 2.4 * cos(45 degrees) = 1.70, so boxes of 1.73 pass right
  // through it and stick out 0.03 on both sides as lit openings.
  for (const float aside : {-0.6f, 0.6f}) {
    c.Box({aside, 14.2f, 0}, {0.3f, 0.8f, 1.73f});
    c.Box({0, 14.2f, aside}, {1.73f, 0.8f, 0.3f});
  }
  return c.shape;
}

void AddVillage(HarbourModel& harbour) {
  constexpr uint32_t Walls[] = {0xd9c7a6, 0xe2d6bc, 0xc9bfaa}, Roofs[] = {0x8e4b3b, 0x55666b, 0x9a5540, 0x84483a};
  Dice dice(9);
  // Numbers the houses from 1 and picks their floors, walls, roof and seed: house 3 has three
  // floors and Walls[0]. The single trees below go on counting, so their seeds differ.
  uint32_t count = 0;
  for (int row = 0; row < 4; ++row) {
    for (float x = -17 - 4.5f * row; x > -92; x -= dice(9.5f, 11.5f) + row) {
      ++count;
      const HousePlan plan{.width = dice(6.4f, 7.8f),
                           .floors = count == 1       ? 1
                                     : count % 5 == 3 ? 3
                                                      : 2,
                           .wall = Walls[count % 3],
                           .roof = Roofs[(count + row) % 4],
                           .lit = row < 2 ? 0.36f : 0.28f,
                           .seed = 30 + count};
      const float yaw = (count % 4 == 0 ? 90 : 180) + dice(-4, 24);
      Put(harbour.shape, House(plan), OnLand(x, 8.5f + 13 * row + dice(-1, 1), yaw));
    }
  }
  Put(harbour.shape, Belfry(), OnLand(-24, 29, 20));
  for (uint32_t i = 0; i < 260; ++i) {
    // The last row of houses stands near z = 48, so the forest starts at 54; near the point, where
    // no houses stand, it starts at 14.
    const float x = dice(-115, 6), z = dice(x > -16 ? 14 : 54, 112);
    if (LandHeight(x, z) > 1) Put(harbour.shape, Spruce(dice(8, 14), i, 0x3f5850), OnLand(x, z));
  }
  // Holds x, z and the height of a tree, not a position.
  for (const Vec3& tree : {Vec3(-7, 5, 10), Vec3(-3.5f, 6, 7.5f), Vec3(-0.5f, 4, 5.5f), Vec3(-9, 11, 12)}) {
    Put(harbour.shape, Spruce(tree.z, ++count, 0x3f5850), OnLand(tree.x, tree.y));
  }
  for (const Vec2& tree :
       {Vec2(-11.5f, 4), Vec2(-43, 15), Vec2(-62, 15), Vec2(-36, 29), Vec2(-54, 41), Vec2(-67, 28)}) {
    Put(harbour.shape, BroadTree(dice(7.5f, 10), ++count, 0x5c6b45), OnLand(tree.x, tree.y));
  }
}

void AddPier(HarbourModel& harbour) {
  constexpr float Length = 66, HalfWidth = 1.3f;
  const Pose pier = At({-2.3f, QuayHeight, 40.5f}, -52);  // from its end towards the land
  Carver c(5);
  c.place = pier;
  c.variation = 0.16f;
  c.Paint(0x7a6b5a);
  for (float z = 0; z < Length; z += 0.4f)
    c.Box({0, -0.04f, z}, {HalfWidth + 0.05f * Noise({z * 3, 0}), 0.04f, 0.185f});
  c.Paint(0x4b4138);
  for (const float x : {-HalfWidth, HalfWidth}) {
    c.Box({x * 0.92f, -0.2f, Length / 2}, {0.08f, 0.12f, Length / 2});
    for (int i = 0; i * 3.2f < Length; ++i) {
      const float z = 0.2f + i * 3.2f;
      // The deck lies at QuayHeight, so the piles begin at the water line; those with an even i
      // rise 0.7 above the deck.
      c.Rod({x, -QuayHeight, z}, {x, i % 2 ? 0.1f : 0.7f, z}, 0.15f, 0.13f, 6);
      if (x > 0 && i % 2) c.Beam({-x, -1.2f, z}, {x, -0.3f, z}, 0.04f, 0.06f);
    }
  }
  Put(harbour.shape, c.shape);
  for (const Vec3& spot : {Vec3(0.7f, 0, 8.4f), Vec3(0.6f, 0, 9.2f), Vec3(0.7f, 0, 19)})
    Put(harbour.shape, Barrel(), pier * At(spot));

  const Stance stance = cast::Standing(cast::TravellerFigure(), cast::Waiting(cast::Grip::Lamp, 0.35f));
  const Pose place = At(pier({0, 0, 1.7f}), 165, 1.25f);
  Put(harbour.shape, stance.Applied(cast::Traveller()), place);
  harbour.lamps.push_back({place(cast::FlameOf(stance)), {8, 4, 1.3f}, 9, 2.6f});
}

/// Removes the parts below the water, which would hide the land from the camera that takes the reflections.
Shape AboveWater(const Shape& shape) {
  Shape above;
  std::vector<Corner> outline;
  for (const Facet& facet : shape) {
    outline.clear();
    for (int i = 0; i < 3; ++i) {
      const Corner &from = facet.corners[i], &to = facet.corners[(i + 1) % 3];
      if (from.position.y >= 0) outline.push_back(from);
      if ((from.position.y >= 0) == (to.position.y >= 0)) continue;
      // The signs differ here, so the divisor is not 0. An edge from y = 3 to y = -1 is cut at a
      // share of 0.75.
      const float share = from.position.y / (from.position.y - to.position.y);
      // uv and binding are left at their defaults, so a shape must be moved by its bones before it
      // is cut.
      outline.push_back({glm::mix(from.position, to.position, share), from.color});
    }
    // A fan: with one corner below the water four remain and give two triangles; with two below,
    // one; with three, none.
    for (size_t i = 2; i < outline.size(); ++i) {
      above.push_back({{outline[0], outline[i - 1], outline[i]}, facet.normal, facet.surface});
    }
  }
  return above;
}

void AddDistance(HarbourModel& harbour) {
  Put(harbour.shape, Ridge(1900, -500, 1500, {150, 230, 190, 120, 62, 40, 85, 150, 128, 205, 250, 190}, 0x5d7076));
  Put(harbour.shape, Ridge(900, -700, 170, {120, 150, 135, 170, 150, 212, 160, 118, 104, 46, 0}, 0x5d7076));
  Put(harbour.shape, Ridge(640, 170, 520, {0, 17, 24, 48, 56, 74}, 0x4e6260));
  Put(harbour.shape, Ridge(420, -300, 40, {80, 70, 74, 58, 50, 36, 17, 0}, 0x4e6260));
  Put(harbour.shape, Ship(), At({-21, 0, 66}, -10, 0.62f));
  Put(harbour.shape, Ship(), At({38, 0, 290}, 160, 1.1f));
}

}  // namespace

HarbourModel ModelHarbour() {
  HarbourModel harbour;
  AddShore(harbour);
  AddVillage(harbour);
  AddPier(harbour);
  AddDistance(harbour);
  // Comes last, so that it cuts shore, piles and hulls alike; the lamps stay as they are.
  harbour.shape = AboveWater(harbour.shape);
  return harbour;
}

}  // namespace modelling
