/*
 * Builds a house out of simple solids from a plan. The foot and chimney are carved in the
 * coordinates of the house; then the carver's place is moved to each side in turn, so that walls,
 * gables and roof halves are written once in local coordinates, with x along the wall, y up and z
 * outwards. Paint, surface and place stay set in the shared carver until changed, so each part
 * sets its own. Windows and roof rows draw from one dice, and changing their order changes the
 * look of every seed.
 */
#include "sample_world/houses.h"

#include "modelling/carver.h"

namespace modelling {
namespace {

constexpr uint32_t Timber = 0x54402f, Frame = 0x6e5642, Stone = 0x8b867b, DarkPane = 0x2c3a40;
constexpr Vec3 LitPane{1.5f, 0.8f, 0.26f};
constexpr float FootHeight = 0.55f, FloorHeight = 2.7f, Eaves = 0.45f, Steepness = 1.04f;

class Builder {
 public:
  explicit Builder(const HousePlan& plan)
      : plan(plan),
        c(plan.seed),
        dice(plan.seed * 991 + 3),
        top(FootHeight + plan.floors * FloorHeight),
        ridge(top + plan.width / 2 * Steepness) {}

  Shape Build() {
    // The foot reaches into the ground, for houses on a slope.
    c.Paint(Stone);
    // Sizes are half extents, so the foot spans from 2.45 below the ground to 0.55 above it.
    c.Box({0, FootHeight - 1.5f, 0}, {plan.width / 2 + 0.09f, 1.5f, plan.depth / 2 + 0.09f});
    c.Box({plan.width * 0.22f, ridge - 0.6f, -plan.depth * 0.2f}, {0.3f, 1.3f, 0.3f});
    c.Box({plan.width * 0.22f, ridge + 0.7f, -plan.depth * 0.2f}, {0.37f, 0.08f, 0.37f});
    for (int side = 0; side < 4; ++side) {
      const bool gabled = side % 2 == 0;
      // The wall is pushed out first and then turned about the middle of the house. Even sides run
      // along the width and carry the gables; side 0 faces +z.
      c.place = At({}, 90.0f * side) * At({0, 0, (gabled ? plan.depth : plan.width) / 2});
      Wall((gabled ? plan.width : plan.depth) / 2, side == 0);
      if (gabled) Gable();
    }
    for (const float yaw : {0.0f, 180.0f}) {
      c.place = At({}, yaw);
      RoofSide();
    }
    return c.shape;
  }

 private:
  void Bar(Vec2 from, Vec2 to, float half = 0.08f) {
    c.Paint(Timber);
    c.Beam({from, 0}, {to, 0}, half, half);
  }

  // The corners run counterclockwise as seen from outside, so the panel faces outwards.
  void Panel(Vec3 center, Vec2 half) {
    c.Quad(center + Vec3(-half, 0), center + Vec3(half.x, -half.y, 0), center + Vec3(half, 0),
           center + Vec3(-half.x, half.y, 0));
  }

  void Wall(float half, bool withDoor) {
    c.Paint(plan.wall);
    Panel({0, top / 2, 0}, {half, top / 2});
    // One corner post for each wall is enough: the next wall brings the one at the other end.
    Bar({half, FootHeight}, {half, top}, 0.1f);
    // A width of 7 gives 3 bays of 2.33. The lower bound keeps a narrow wall from dividing by
    // zero.
    const int bays = std::max(1, int(half * 2 / 2.1f));
    const float bay = half * 2 / bays;
    for (int floor = 0; floor < plan.floors; ++floor) {
      const float y = FootHeight + floor * FloorHeight;
      Bar({-half, y + FloorHeight}, {half, y + FloorHeight});
      for (int i = 0; i < bays; ++i) {
        const float x = (i + 0.5f) * bay - half;
        if (floor > 0 && i > 0) Bar({x - bay / 2, y}, {x - bay / 2, y + FloorHeight}, 0.06f);
        // The middle bay for an odd count; with 4 bays it is the third.
        if (floor == 0 && withDoor && i == bays / 2) {
          Door(x);
        } else {
          Window({x, y + 1.5f, 0.03f});
        }
      }
      if (floor == 0) continue;
      for (const float s : {-1.0f, 1.0f}) Bar({s * half, y + 0.9f}, {s * (half - 0.8f), y}, 0.05f);
    }
  }

  void Gable() {
    // At 0.6 of the height the gable is 0.4 of its width, which is why the collar beam below ends
    // at 0.4 of `half`, on the slope.
    const float half = plan.width / 2, collar = Mix(top, ridge, 0.6f);
    c.Paint(plan.wall);
    c.Triangle({-half, top, 0}, {half, top, 0}, {0, ridge, 0});
    Bar({-half * 0.4f, collar}, {half * 0.4f, collar}, 0.07f);
    Bar({0, collar}, {0, ridge - 0.1f}, 0.06f);
    for (const float s : {-1.0f, 1.0f}) {
      Bar({s * half * 0.36f, top}, {s * half * 0.36f, collar}, 0.06f);
      // Carries the slope on past the wall by the eaves, in front of the gable under the edge of
      // the roof.
      c.Beam({s * (half + Eaves), top - Eaves * Steepness - 0.08f, Eaves}, {0, ridge - 0.08f, Eaves}, 0.06f, 0.11f);
    }
    Window({0, top + 1.1f, 0.03f});
  }

  void Window(Vec3 center) {
    // A lit window draws a second number for its brightness, so a different share of lit windows
    // also shifts the draws that follow.
    const bool lit = dice() < plan.lit;
    c.surface = lit ? Surface::Glowing : Surface::Matt;
    c.color = lit ? LitPane * dice(0.7f, 1.1f) : Rgb(DarkPane);
    Panel(center, {0.38f, 0.55f});
    // The glow must end here, or the frame and everything carved later would shine too.
    c.surface = Surface::Matt;
    c.Paint(Frame);
    for (const float x : {-0.41f, 0.0f, 0.41f}) c.Box(center + Vec3(x, 0, 0), {x == 0 ? 0.022f : 0.04f, 0.58f, 0.035f});
    c.Box(center + Vec3(0, 0.12f, 0), {0.4f, 0.022f, 0.03f});
    c.Box(center + Vec3(0, 0.59f, 0), {0.48f, 0.045f, 0.05f});
    c.Box(center + Vec3(0, -0.6f, 0.03f), {0.54f, 0.045f, 0.1f});
  }

  void Door(float x) {
    c.Paint(Timber, 0.9f);
    for (int plank = -2; plank <= 2; ++plank) c.Box({x + plank * 0.22f, 1.3f, 0.05f}, {0.105f, 1.1f, 0.07f});
    c.Paint(plan.roof);
    c.Beam({x, 2.75f, 0}, {x, 2.45f, 0.7f}, 0.85f, 0.04f);
    c.Paint(Stone);
    c.Box({x, 0.1f, 0.4f}, {0.8f, 0.12f, 0.4f});
  }

  void RoofSide() {
    constexpr int Rows = 9;
    const Vec3 eave(plan.width / 2 + Eaves, top - Eaves * Steepness, 0), crest(0, ridge, 0), lift(0.06f, 0.08f, 0);
    const float halfLength = plan.depth / 2 + Eaves;
    for (int row = 0; row < Rows; ++row) {
      c.Paint(plan.roof, 0.84f + 0.03f * row + dice(0, 0.12f));
      // Each row is 1.1 rows long and its lower edge is lifted, so it laps over the row beneath.
      // The last one runs slightly past the crest and closes the ridge with the other half.
      c.Beam(glm::mix(eave, crest, float(row) / Rows) + lift, glm::mix(eave, crest, (row + 1.1f) / Rows), halfLength,
             0.04f);
    }
  }

  const HousePlan& plan;
  Carver c;
  Dice dice;
  // `ridge` is computed from `top`, so `top` must stay declared first.
  const float top, ridge;
};

}  // namespace

Shape House(const HousePlan& plan) { return Builder(plan).Build(); }

}  // namespace modelling
