/*
 * Tests how walls limit the camera, hide targets and steer joystick movement. Wall adds a wall and
 * builds the anchor's obstruction chunk, which the static queries then find by themselves. Other
 * objects are put before Wall, so that they stand there when the chunk is built.
 */
#include "chunk_fixture.h"
#include "world/obstruction/camera_obstruction.h"
#include "world/obstruction/camera_obstruction_chunk.h"
#include "world/obstruction/joystick_walk.h"

namespace orvessa {
namespace {

constexpr Vec3 Eye{0, 0.3f, 0}, East{1, 0, 0};

// A wall whose face is 2 m east of the origin, from north to south.
class Obstruction : public ChunkFixture {
 protected:
  void Wall(Material& material, std::string name = "House_wall") {
    Put(std::move(name), {{2.1f, 1, 0}, {}, {0.2f, 2, 20}}, material);
    CameraObstructionChunk::Build(*anchor);
  }
  static WorldLineOfSight Sight(Vec3 target) {
    WorldLineOfSightQuery query;
    return CameraObstruction::LineOfSight(Eye, target, query);
  }
};

TEST_F(Obstruction, KeepsTheCamerasBallBeforeAWallWhileItsChunkRuns) {
  Wall(stone);
  // The ball of radius 0.1 touches the face at 2 when its centre is at 1.9, and Clearance is kept
  // on top of that.
  EXPECT_NEAR(CameraObstruction::Limit(Eye, East, 5, 0.1f), 1.9f - CameraObstruction::Clearance, 0.005f);
  EXPECT_EQ(CameraObstruction::Limit(Eye, -East, 5, 0.1f), 5);
  EXPECT_EQ(CameraObstruction::Limit({1.95f, 0.3f, 0}, -East, 5, 0.1f), 0) << "it touches the wall";
  anchor->SetActive(false);
  EXPECT_EQ(CameraObstruction::Limit(Eye, East, 5, 0.1f), 5);
}

TEST_F(Obstruction, WaterIsInNobodysWay) {
  Wall(Paint("Sea"));
  EXPECT_EQ(CameraObstruction::Limit(Eye, East, 5, 0.1f), 5);
}

TEST_F(Obstruction, AWallHidesOnlyWhatIsBehindIt) {
  Wall(stone);
  EXPECT_EQ(Sight({1.5f, 0.3f, 0}), WorldLineOfSight::Clear);
  EXPECT_EQ(Sight({3, 0.3f, 0}), WorldLineOfSight::Blocked);
  // The line is about 4.1 high where it reaches the wall, which ends at 2.
  EXPECT_EQ(Sight({3, 6, 0}), WorldLineOfSight::Clear);
  EXPECT_TRUE(CameraObstruction::Occluded({Eye, East}, 3));
  EXPECT_FALSE(CameraObstruction::Occluded({Eye, East}, 1.5f));
}

TEST_F(Obstruction, TheStickSlidesAlongAWallAndStopsAtADrop) {
  Wall(stone);
  // From x = -1 westwards there is no ground, which makes the drop.
  const GroundFunction ground = [](Vec3 at) { return at.x > -1 ? std::optional(Vec3(at.x, 0, at.z)) : std::nullopt; };
  const Vec3 slid = JoystickTarget({1.5f, 0, 0}, {3.5f, 0, 2}, ground, AtWall::Slide);
  EXPECT_LT(slid.x, 2);
  EXPECT_GT(slid.z, 1.2f);
  EXPECT_THAT(JoystickTarget({}, {-3, 0, 0}, ground, AtWall::Slide).x,
              testing::AllOf(testing::Gt(-1), testing::Lt(-0.25f)));
}

TEST_F(Obstruction, TheStickGetsPastADoorFrameButNeitherOutOfACornerNorAlongAWallThatItMeetsHeadOn) {
  Put("House_frame", {{2, 1, 1}, {}, {0.08f, 2, 0.8f}}, stone);
  Put("House_wing", {{1, 1, -2}, {}, {2, 2, 0.2f}}, stone);
  Wall(stone);
  const auto pushed = [](Vec3 from, Vec3 way) {
    return JoystickTarget(from, from + way, [](Vec3 at) { return Vec3(at.x, 0, at.z); }, AtWall::Slide);
  };
  // The frame stands 0.04 out of the wall from z = 0.6 to 1.4, so getting beyond 1.2 means sliding
  // along its front.
  EXPECT_GT(pushed({1.9f, 0, 0.5f}, {1, 0, 1}).z, 1.2f);
  // The wing's face is at z = -1.9 and closes the corner with the wall.
  EXPECT_GT(pushed({1.9f, 0, -1.7f}, {1, 0, -1}).z, -1.9f);
  // Almost head-on: the 0.1 sideways must not turn into a slide.
  EXPECT_NEAR(pushed({1.9f, 0, 4}, {1.5f, 0, 0.1f}).z, 4, 0.01f);
}

TEST(ObstructionRecovery, ComesInAtOnceAndGoesOutGently) {
  CameraObstructionRecovery recovery;
  EXPECT_EQ(recovery.Step(4, 0.016f), 4);
  EXPECT_EQ(recovery.Step(1, 0.016f), 1);
  EXPECT_THAT(recovery.Step(4, 0.016f), testing::AllOf(testing::Gt(1), testing::Lt(2)));
}

}  // namespace
}  // namespace orvessa
