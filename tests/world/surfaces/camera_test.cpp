/*
 * Checks camera input as plain arithmetic, and the hiding of tree crowns between the camera and
 * its target. Drags, boosts, pinches and zoom need no engine. The canopy tests put crowns under
 * the anchor, build the obstruction data from it and then update with a camera position and a time
 * in seconds.
 */
#include "chunk_fixture.h"
#include "world/camera/camera_gestures.h"
#include "world/obstruction/camera_obstruction_chunk.h"

namespace orvessa {
namespace {

TEST(CameraDrag, BelongsToOneFingerAndBeginsAtItsThreshold) {
  CameraDragGesture drag;
  ASSERT_TRUE(drag.Begin(3, {100, 100}, 10));
  EXPECT_FALSE(drag.Begin(4, {0, 0}, 10));
  EXPECT_FALSE(drag.Move(4, {200, 100}));
  // Nine along both axes is 12.7 in a straight line and still does not free the drag: the
  // threshold of 10 applies to each axis.
  EXPECT_FALSE(drag.Move(3, {109, 91}) || drag.Free());
  // Counted from where the finger went down, not from the last move.
  EXPECT_EQ(drag.Move(3, {110, 98}), Vec2(10, -2));
  EXPECT_FALSE(drag.Move(3, {101, 100})) << "back at its origin it turns nothing";
  // Once free, a drag stays so even near its origin.
  EXPECT_TRUE(drag.Free());
  EXPECT_FALSE(drag.Move(3, {NAN, 0}) || drag.Captured());
}

TEST(CameraDrag, IsBoostedByDistanceAndSpeedUpToThreeTimes) {
  constexpr struct {
    float points, speed, boost;
  } Cases[] = {{44, 300, 1}, {88, 0, 1.8f}, {500, 0, 2.2f}, {0, 900, 1.5f}, {110, 1500, 3}, {NAN, 0, 1}};
  for (const auto& [points, speed, boost] : Cases)
    EXPECT_NEAR(CameraDragAcceleration::Boost(points, speed), boost, 1e-5) << points << ' ' << speed;
}

TEST(CameraZoom, APinchCountsInPointsAndMoreWhenItIsFast) {
  constexpr struct {
    float pixels, scale, seconds, exponent;
  } Cases[] = {{0, 2, 0.1f, 0},        {20, 2, 0.1f, 0.015f},  {-20, 2, 0.1f, -0.015f},
               {22, 2, 0.01f, 0.033f}, {4000, 2, 0.01f, 0.3f}, {20, 0, 0.1f, 0}};
  for (const auto& [pixels, scale, seconds, exponent] : Cases)
    EXPECT_NEAR(std::log(CameraZoomInput::ScaleForPixels(pixels, scale, seconds)), exponent, 1e-5) << pixels;
}

TEST(CameraZoom, TheSliderIsLogarithmicAndAHeightNeedsAPitch) {
  const CameraZoomRange range(0.5, 32);
  // The middle is the geometric mean, the root of 0.5 * 32 = 16.
  EXPECT_NEAR(range.FromSlider(0.5), 4, 1e-9);
  EXPECT_NEAR(range.ToSlider(4), 0.5, 1e-9);
  EXPECT_EQ(range.FromSlider(2), 32);
  // 2 / sin 30° = 4. A pitch below the horizon cannot reach the height, so the farthest distance
  // is used.
  EXPECT_NEAR(range.DistanceForHeight(2, 30), 4, 1e-9);
  EXPECT_EQ(range.DistanceForHeight(1, -30), 32);
  EXPECT_THROW(CameraZoomRange(2, 1), ArgumentError);
}

class Canopy : public ChunkFixture {
 protected:
  static constexpr Vec3 Above{0, 10, 0}, Aside{10, 0, 0};

  Canopy() { leaves.SetQueue(CutOutQueue); }
  MeshRenderer& Crown(std::string name = "Oak_tree") { return Put(std::move(name), {{0, 5, 0}}, leaves); }
  void Look(Vec3 camera, double now) { canopy.Update({}, camera, 0.03f, now); }
  // Alpha does not exceed 1, so a cutoff above 1 discards all pixels. It is set in the renderer's
  // own block, leaving the shared material as it was.
  static bool IsHidden(const MeshRenderer& crown) { return crown.Block(0) && crown.Block(0)->Float(Cutoff) > 1; }

  inline static const PropertyId Cutoff{"_Cutoff"};
  Material& leaves = Paint("oak leaves");
  CameraCanopyVisibility canopy;
};

TEST_F(Canopy, LeavesInTheWayVanishAndComeBackAMomentAfterTheCameraHasPassed) {
  const MeshRenderer &crown = Crown(), &awning = Crown("Awning");
  const MeshRenderer& neighbour = Put("Oak_tree", {{0, 5, 4}}, leaves);
  // Comes after the crowns are placed, since it works on what the anchor holds.
  CameraObstructionChunk::Build(*anchor);
  Look(Above, 1);
  EXPECT_TRUE(IsHidden(crown));
  EXPECT_FALSE(IsHidden(awning) || IsHidden(neighbour));
  EXPECT_LE(leaves.Float(Cutoff), 1) << "all trees share it";
  // 0.15 s after the last obstruction the crown is still hidden, and after 0.3 s it is back.
  Look(Aside, 1.15);
  EXPECT_TRUE(IsHidden(crown));
  Look(Aside, 1.3);
  EXPECT_FALSE(IsHidden(crown));
}

TEST_F(Canopy, AThicketIsHiddenInStepsUpToALimitAndItsChunkTakesItAlong) {
  for (int tree = 0; tree < 70; ++tree) Crown();
  CameraObstructionChunk::Build(*anchor);
  std::vector<std::size_t> hidden;
  for (int second = 1; second <= 5; ++second) {
    Look(Above, second);
    hidden.push_back(canopy.HiddenSlots());
  }
  // An update hides at most 16 more crowns, and 64 is the limit for 70 of them.
  EXPECT_THAT(hidden, testing::ElementsAre(16, 32, 48, 64, 64));
  anchor->SetActive(false);
  EXPECT_EQ(canopy.HiddenSlots(), 0);
}

}  // namespace
}  // namespace orvessa
