/*
 * Pins the conventions of the math functions to worked numbers: y points up, z ahead, and angles
 * are in degrees and come back without a minus sign. Rounded results are compared within a
 * tolerance, others exactly. Several cases sit where a formula has no plain answer, such as zero
 * vectors, opposite directions, looking straight up or down, or a scale of zero.
 */
#include "engine/math.h"

#include <gtest/gtest.h>

#include "support/engine/near.h"

namespace engine {
namespace {

constexpr Vec3 Ahead{0, 0, 1}, Above{0, 1, 0};

TEST(Math, TurnsGoAboutZThenXThenYAndAnglesUndoThem) {
  EXPECT_TRUE(Near(Turn({45, -30, 0}) * Ahead, {-0.354, -0.707, 0.612}));
  // Z first takes the x axis to y, then X takes y to z; the other way round it would end on y.
  EXPECT_TRUE(Near(Turn({90, 0, 90}) * Vec3(1, 0, 0), Ahead));
  // At 90 or -90 about x, the turns about y and z share an axis, and all of it goes to y: 50 - 20
  // = 30, and 50 + 20 = 70.
  const std::pair<Vec3, Vec3> cases[] = {{{45, -30, 0}, {45, 330, 0}},
                                         {{-10, 200, 75}, {350, 200, 75}},
                                         {{0, 0, 0}, {0, 0, 0}},
                                         {{90, 50, 20}, {90, 30, 0}},
                                         {{-90, 50, 20}, {270, 70, 0}}};
  for (const auto& [degrees, back] : cases) EXPECT_TRUE(Near(Angles(Turn(degrees)), back, 0.01f));
}

TEST(Math, DirectionsWithoutAPlainAnswerStillGiveATurn) {
  EXPECT_TRUE(Near(Angles(LookAlong({3, -3, 0})), {45, 90, 0}));
  EXPECT_TRUE(Near(LookAlong(Above) * Ahead, Above));
  EXPECT_TRUE(Near(LookAlong({0, 0, -1}) * Above, Above));
  EXPECT_TRUE(Near(TurnFromTo(Above, {0, -2, 0}) * Above, -Above));
  EXPECT_TRUE(Near(TurnFromTo({2, 0, 0}, {0, 3, 4}) * Vec3(1, 0, 0), {0, 0.6, 0.8}));
  // Nothing to aim at gives no turn; 1e-6 is already too short to be a direction.
  for (const Quat& none : {LookAlong({}), LookAlong({1e-6, 0, 0}), TurnFromTo({}, Above), TurnAbout({}, 30)}) {
    EXPECT_EQ(none, Quat(1, 0, 0, 0));
  }
  EXPECT_TRUE(SamePoint({}, {9e-6, 0, 0}));
  EXPECT_FALSE(SamePoint({}, {1.1e-5, 0, 0}));
}

TEST(Math, PoseOfUndoesPlaceAlsoWhenMirroredOrFlat) {
  for (const Vec3& scale : {Vec3(1, 2, 3), Vec3(-1, 2, 3), Vec3(1, -2, 3), Vec3(1, 0, 3), Vec3(0, 2, 0), Vec3(0)}) {
    const Mat4 place = Place({{1, 2, 3}, Turn({20, 130, -40}), scale});
    // The matrices are compared and not the poses, since a mirrored or flat matrix can be split
    // into more than one pose.
    EXPECT_TRUE(NearPlace(Place(PoseOf(place)), place));
  }
}

TEST(Math, ABoxUnderAMirrorKeepsItsSize) {
  // The scale takes the centre to (-2, 0, 0) and the extents to (2, 2, 3); the quarter turn puts
  // the centre at z = 2 and swaps x and z of the extents.
  const Bounds box = Bounds{{1, 0, 0}, {1, 2, 3}}.Under(Place({{0, 5, 0}, Turn({0, 90, 0}), {-2, 1, 1}}));
  EXPECT_TRUE(Near(box.center, {0, 5, 2}));
  EXPECT_TRUE(Near(box.extents, {3, 2, 2}));
}

TEST(Math, RaysMeetBoxesWhereTheyEnter) {
  const Bounds box{{0, 0, 5}, Vec3(1)};
  // The box reaches from z = 4 to 6. A start inside gives 0, and grazing the side at x = 1 counts.
  // The slanted ray is already at y = 3 when it gets to z = 4.
  const std::pair<Ray, std::optional<float>> cases[] = {{{{}, Ahead}, 4},         {{{0, 0, 5}, Above}, 0},
                                                        {{{1, 0, 0}, Ahead}, 4},  {{{1.01, 0, 0}, Ahead}, {}},
                                                        {{{0, 0, 7}, Ahead}, {}}, {{{}, {0, 0.6, 0.8}}, {}}};
  for (const auto& [ray, distance] : cases) EXPECT_EQ(Meets(ray, box), distance);
}

TEST(Math, FollowEndsAtTheSamePlaceWhateverItsSteps) {
  float once = 3, often = 3, position = 0;
  // A hundred steps of 0.004 cover the same 0.4 as the single one. Follow updates the speed it is
  // given, so the speeds must agree too.
  for (int i = 0; i < 100; ++i) position = Follow(position, 10, often, 0.5f, 0.004f);
  EXPECT_NEAR(Follow(0, 10, once, 0.5f, 0.4f), 4.993f, 1e-3);
  EXPECT_NEAR(position, 4.993f, 1e-3);
  EXPECT_NEAR(once, often, 1e-3);
}

TEST(Math, ColoursAreReadAndConverted) {
  // 0x33 is 51 of 255, or 0.2. "#-1-1-1" has the length of six digits, and a number parser that
  // takes signs would let it pass.
  const std::pair<std::string_view, std::optional<Color>> cases[] = {{"#f00", Color{1, 0, 0}},
                                                                     {"#00FF0033", Color{0, 1, 0, 0.2f}},
                                                                     {"White", Color{1, 1, 1}},
                                                                     {"#12345", {}},
                                                                     {"#ggg", {}},
                                                                     {"#-1-1-1", {}},
                                                                     {"ff0000", {}},
                                                                     {"", {}}};
  for (const auto& [text, color] : cases) EXPECT_EQ(ParseColor(text), color) << text;
  EXPECT_NEAR(ToLinear({0.5f, 0, 1, 0.5f}).r, 0.214f, 1e-3);
  EXPECT_EQ(ToLinear({0.5f, 0, 1, 0.5f}).a, 0.5f);
  EXPECT_NEAR(ToScreen(Vec4(0.5f)).g * 255, 187.5f, 0.1);
  // A hue above 1 wraps round: 1/12 of the circle is halfway from red to yellow, so green is half
  // of 0.8.
  const Color orange = FromHsv(1 + 1 / 12.f, 1, 0.8f);
  EXPECT_TRUE(Near({orange.r, orange.g, orange.b}, {0.8, 0.4, 0}));
}

}  // namespace
}  // namespace engine
