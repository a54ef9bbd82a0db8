/*
 * Checks painted shapes by measuring the triangles they turn into, without rendering them. A
 * Painter writes into a DrawList; Ink then sums the covered area and AlphaAt reads the coverage at
 * a point, both through SumOverTriangles. Overlapping triangles add up in both, so a shape covered
 * twice is noticed as surely as a gap. The DrawLists tests go one step further and add small lists
 * to a larger one, to see how commands merge, how clips move along and what becomes of destroyed
 * pictures.
 */
#include "engine/draw/painter.h"

#include <numbers>

#include "engine/render/texture.h"
#include "runtime/errors.h"
#include "support/engine/engine_fixture.h"

namespace engine {
namespace {

constexpr float Pi = std::numbers::pi_v<float>;
constexpr Color White{1, 1, 1, 1};

float AlphaOf(const DrawVertex& vertex) { return float(vertex.color >> 24) / 255; }
float Cross(Vec2 a, Vec2 b) { return a.x * b.y - a.y * b.x; }

template <class F>
float SumOverTriangles(const DrawList& list, F term) {
  float sum = 0;
  const auto corner = [&](std::size_t i) { return list.Vertices()[list.Indices()[i]]; };
  for (std::size_t i = 0; i < list.Indices().size(); i += 3) sum += term(corner(i), corner(i + 1), corner(i + 2));
  return sum;
}

// Returns the covered area, weighted by alpha. An area that is covered twice counts twice.
float Ink(const DrawList& list) {
  // The cross product is twice the area and the three alphas average by 3, hence the 6. An opaque
  // square of 10 by 10 gives two triangles with 100 * 3 / 6 = 50 each. The absolute value keeps
  // triangles of opposite winding from cancelling out.
  return SumOverTriangles(list, [](const DrawVertex& a, const DrawVertex& b, const DrawVertex& c) {
    return std::abs(Cross(b.position - a.position, c.position - a.position)) * (AlphaOf(a) + AlphaOf(b) + AlphaOf(c)) /
           6;
  });
}

float AlphaAt(const DrawList& list, Vec2 point) {
  point += Vec2(1.3e-4f, 3.1e-4f);  // off the edges that triangles share
  return SumOverTriangles(list, [&](const DrawVertex& a, const DrawVertex& b, const DrawVertex& c) {
    // These are barycentric weights. Dividing by their sum makes them positive inside for either
    // winding, so a negative one means that the point lies outside. Triangles without area are
    // skipped before that division.
    const Vec3 weights(Cross(b.position - point, c.position - point), Cross(c.position - point, a.position - point),
                       Cross(a.position - point, b.position - point));
    const float whole = weights.x + weights.y + weights.z;
    if (std::abs(whole) < 1e-6f || glm::any(glm::lessThan(weights / whole, Vec3(0)))) return 0.0f;
    return glm::dot(weights / whole, Vec3(AlphaOf(a), AlphaOf(b), AlphaOf(c)));
  });
}

void Trace(Painter& painter, std::vector<Vec2> points) {
  for (const Vec2& point : points) painter.LineTo(point);
}

TEST(Painter, CoversEveryShapeOnce) {
  // A square of 100 with two notches of 20 by 60 cut out, which leaves 10000 - 2400 = 7600.
  const std::vector<Vec2> comb{{0, 0},   {20, 0},  {20, 60}, {40, 60}, {40, 0},    {60, 0},
                               {60, 60}, {80, 60}, {80, 0},  {100, 0}, {100, 100}, {0, 100}};
  struct Case {
    const char* name;
    std::function<void(Painter&)> paint;
    float area;
  };
  // Strokes are 10 wide. Where two segments meet at a right angle, their overlap of 25 counts once
  // and a quarter disc of 25 * Pi / 4 rounds the outside. The curve encloses three fifths of its
  // control square of 10000. A radius of 999 is limited to 20, half the height of the box, which
  // leaves 60 * 40 and one full disc. The border's inside is 98 by 30, so 4000 - 2940 = 1060.
  const Case cases[] = {
      {"concave", [&](Painter& p) { Trace(p, comb), p.Fill(); }, 7600},
      {"concave, the other way round", [&](Painter& p) { Trace(p, {comb.rbegin(), comb.rend()}), p.Fill(); }, 7600},
      {"repeated points and points in a line",
       [](Painter& p) { Trace(p, {{0, 0}, {0, 0}, {20, 0}, {40, 0}, {20, 20}, {40, 40}, {0, 40}, {0, 0}}), p.Fill(); },
       1200},
      {"two sub-paths", [](Painter& p) { p.Rectangle({0, 0, 30, 30}), p.Circle({99, 0}, 50), p.Fill(); },
       900 + 2500 * Pi},
      {"a slice, backwards", [](Painter& p) { p.MoveTo({0, 0}), p.Arc({0, 0}, 60, 0, -270), p.Fill(); }, 2700 * Pi},
      {"a curve", [](Painter& p) { p.MoveTo({0, 0}), p.CurveTo({0, 100}, {100, 100}, {100, 0}), p.Fill(); }, 6000},
      {"a line", [](Painter& p) { Trace(p, {{0, 0}, {60, 80}}), p.Stroke(); }, 1000},
      {"round caps", [](Painter& p) { p.roundCaps = true, Trace(p, {{0, 0}, {100, 0}}), p.Stroke(); }, 1000 + 25 * Pi},
      {"a corner to each side", [](Painter& p) { Trace(p, {{0, 0}, {40, 0}, {40, 40}, {80, 40}}), p.Stroke(); },
       1200 - 2 * (25 - 25 * Pi / 4)},
      {"a closed line", [](Painter& p) { p.Rectangle({0, 0, 50, 50}), p.Stroke(); }, 2000 - 100 + 25 * Pi},
      {"a ring", [](Painter& p) { p.Circle({0, 0}, 40), p.Stroke(); }, 800 * Pi},
      {"a round box", [](Painter& p) { p.Box({0, 0, 100, 40}, 999, White); }, 2400 + 400 * Pi},
      {"a border", [](Painter& p) { p.Border({0, 0, 100, 40}, 0, {2, 4, 0, 6}, White); }, 1060},
      {"a round border", [](Painter& p) { p.Border({0, 0, 100, 100}, 50, {2, 2, 2, 2}, White); }, 196 * Pi},
  };
  for (const Case& each : cases) {
    // The area must not depend on the scale: a soft edge loses inside the outline what it gains
    // outside.
    for (const float scale : {1.0f, 2.5f}) {
      DrawList list;
      Painter painter(list, scale);
      painter.lineWidth = 10;
      each.paint(painter);
      EXPECT_NEAR(Ink(list), each.area, each.area * 0.008f) << each.name << " at scale " << scale;
    }
  }
}

TEST(Painter, EdgesAreSoftOverOnePixelAndThinLinesFainter) {
  DrawList list;
  Painter painter(list, 2);
  painter.Rectangle({0, 0, 10, 10});
  painter.Fill();
  // At scale 2 a pixel is half a unit, so the edge fades from 0.25 inside to 0.25 outside and is
  // half covered on the line itself.
  EXPECT_NEAR(AlphaAt(list, {5, 0.25f}), 1, 0.01);
  EXPECT_NEAR(AlphaAt(list, {5, 0}), 0.5, 0.01);
  EXPECT_NEAR(AlphaAt(list, {5, -0.25f}), 0, 0.01);

  painter.Begin();
  // This is 0.35 of a pixel at scale 2. Such a line is drawn with alpha 0.35 instead of being made
  // thinner than a pixel.
  painter.lineWidth = 0.35f / 2;
  Trace(painter, {{0, 20}, {10, 20}});
  painter.Stroke();
  EXPECT_NEAR(AlphaAt(list, {5, 20}), 0.35, 0.01);
  EXPECT_NEAR(AlphaAt(list, {5, 20.5f}), 0, 0.01);
}

TEST(Painter, ChordsStayNearTheirCurveAtEveryScale) {
  for (const float scale : {0.5f, 1.0f, 8.0f}) {
    DrawList list;
    Painter painter(list, scale);
    painter.Circle({0, 0}, 50);
    painter.Fill();
    // A point on the true circle should be half covered. Alpha changes by 1 over a pixel, so 0.16
    // allows a chord to stray by about a sixth of a pixel at any scale. Steps of 7 degrees keep
    // the samples from all falling on corners of the polygon.
    for (float degrees = 0; degrees < 360; degrees += 7)
      EXPECT_NEAR(AlphaAt(list, Affine::Rotation(degrees).Apply(Vec2(50, 0))), 0.5, 0.16) << scale;
  }
}

TEST(Painter, StopsBetweenTwoPointsShow) {
  DrawList list;
  Painter painter(list, 1);
  painter.lineWidth = 6;
  Trace(painter, {{0, 0}, {100, 0}});
  // Both ends are transparent, so colors at the two given points alone would leave the whole line
  // invisible. The painter has to add vertices at 0.2, which is x = 20; x = 60 lies halfway from
  // there to the end.
  const Painter::Stop stops[] = {{0, {1, 1, 1, 0}}, {0.2f, White}, {1, {1, 1, 1, 0}}};
  painter.Stroke(stops);
  EXPECT_NEAR(AlphaAt(list, {20, 0}), 1, 0.02);
  EXPECT_NEAR(AlphaAt(list, {60, 0}), 0.5, 0.02);
}

TEST(Painter, OddPathsGiveFiniteTrianglesAndBadNumbersAreRefused) {
  DrawList list;
  Painter painter(list, 1);
  painter.roundCaps = true;
  // An empty path, a single point, a line that doubles back, one that crosses itself and one that
  // turns off its own track. No coordinate exceeds 9, so the limit on the width below catches
  // joins that shoot out as spikes.
  for (const std::vector<Vec2>& path : std::vector<std::vector<Vec2>>{{},
                                                                      {{1, 1}},
                                                                      {{0, 0}, {9, 0}, {0, 0}},
                                                                      {{0, 0}, {9, 9}, {9, 0}, {0, 7}},
                                                                      {{0, 0}, {9, 0}, {4, 0}, {4, 4}}}) {
    painter.Begin();
    Trace(painter, path);
    painter.Stroke();
    painter.Close();
    painter.Fill();
    painter.Stroke();
  }
  EXPECT_TRUE(std::isfinite(Ink(list)));
  EXPECT_LT(list.Extent().width, 15);
  EXPECT_THROW(painter.LineTo({NAN, 0}), ArgumentError);
  const DrawVertex vertices[3];
  // With three vertices the last valid index is 2.
  const std::uint32_t indices[] = {0, 1, 3};
  EXPECT_THROW(painter.Triangles(vertices, indices), ArgumentError);
}

class DrawLists : public EngineFixture {
 protected:
  // Paints a square of 10 into a list of its own and adds it moved by 100, so it lands on x from
  // 100 to 110. The clip is in the coordinates of the receiving list and does not move with the
  // piece.
  void Add(const Ref<Texture>& picture, const Rect& clip = NoClip, float opacity = 1) {
    DrawList piece;
    Painter painter(piece, 1);
    // A reference to a destroyed picture still counts as set, so it goes to Picture and is not
    // mistaken for a plain box.
    if (picture.WasSet())
      painter.Picture({0, 0, 10, 10}, {picture});
    else
      painter.Box({0, 0, 10, 10}, 0, White);
    list.Add(piece, {.origin = {100, 0}}, opacity, clip);
  }

  Owned<Texture> first = Texture::Create({.width = 4, .height = 2}),
                 second = Texture::Create({.width = 2, .height = 2});
  DrawList list;
};

TEST_F(DrawLists, CommandsMergeAndSplitByPictureAndClip) {
  const Rect cutting{100, 0, 5, 10};
  Add({});
  Add(first);
  Add({}, {100, 0, 10, 10});   // cuts nothing off
  Add(first, {0, 0, 50, 50});  // wholly outside
  Add(first, NoClip, 0.5f);
  Add(second);
  Add(second, cutting);
  Add({}, cutting);
  Add({});

  std::vector<std::tuple<ObjectId, bool, int, int>> commands;
  for (const DrawCommand& command : list.Commands())
    commands.emplace_back(command.picture.Id(), command.IsClipped(), command.firstIndex, command.indexCount);
  // Each square has 6 indices. Plain boxes join a command with a picture, so the first four
  // squares that are kept share one of 24, and the square outside its clip leaves nothing. A new
  // picture or a clip that really cuts starts another command.
  EXPECT_EQ(
      commands,
      (decltype(commands){
          {first.Id(), false, 0, 24}, {second.Id(), false, 24, 6}, {second.Id(), true, 30, 12}, {0, false, 42, 6}}));
  // Seven opaque squares and one at half opacity give 750. Clipped ones count in full, since the
  // clip belongs to the command and leaves the triangles whole.
  EXPECT_NEAR(Ink(list), 750, 1);
  EXPECT_EQ(list.Extent(), (Rect{100, 0, 10, 10}));
}

TEST_F(DrawLists, AClipTravelsWithItsList) {
  Add({}, {100, 0, 5, 10});
  DrawList outer;
  outer.Add(list, {{2, 0}, {0, 2}, {0, 30}}, 1, {0, 0, 1000, 40});
  // The inner clip is doubled and moved down by 30 to {200, 30, 10, 20}; the outer clip ends at y
  // = 40 and halves its height.
  EXPECT_EQ(outer.Commands()[0].clip, (Rect{200, 30, 10, 10}));
}

TEST_F(DrawLists, APictureIsContainedUprightAndADestroyedOneDrawsNothing) {
  // A picture of 4 by 2 fits into the square of 40 as 40 by 20, centered with 10 free above and
  // below.
  Painter(list, 1).Picture({0, 0, 40, 40}, {first}, 0, White, true);
  EXPECT_EQ(list.Extent(), (Rect{0, 10, 40, 20}));
  EXPECT_EQ(list.Vertices()[0].uv, Vec2(0, 1));

  // The reference outlives the texture that its owner destroys on the next line.
  const Ref<Texture> gone = first;
  first.Reset();
  list.Clear();
  Add(gone);
  EXPECT_TRUE(list.Commands().empty());
}

}  // namespace
}  // namespace engine
