/*
 * Checks the steps between server state and a drawn avatar: units and headings, walking and
 * swimming, fading corrections, and the height at which a body stands. Positions and times are
 * passed in, so the results don't depend on the clock. The Grounding tests run a real avatar
 * against DrawnGround, reached through a GroundHeightCache, which lets a test shape the floor,
 * change its version and count the queries.
 */
#include <gmock/gmock.h>

#include "actors/motion/actor_motion.h"
#include "actors/motion/motion_presentation.h"
#include "actors/motion/swim_presentation.h"
#include "engine/render/renderer.h"
#include "state/world/world_entity.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/near.h"
#include "world/camera/avatar_camera_focus.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

TEST(Coordinates, GoToTheEngineAndBack) {
  EXPECT_EQ(EnginePosition({100, 200, 300}), Vec3(-1, 3, 2));
  EXPECT_EQ(ToServer({0.125f, 0, 0}).x, -12);  // halves go to even
  EXPECT_EQ(ToServer({0.165f, 0, 0}).x, -16);
  for (int x = -500'000; x <= 500'000; x += 997)
    ASSERT_EQ(ToServer(EnginePosition({x, -x, x})), WorldPosition(x, -x, x));
  EXPECT_TRUE(Near(ServerRotation(0) * Vec3(0, 0, 1), Unit(EnginePosition({100, 0, 0}))));
  // 65536 units are a full turn, so this is a quarter turn and faces along server y, while heading
  // 0 faces along server x.
  EXPECT_TRUE(Near(ServerRotation(65536 + 16384) * Vec3(0, 0, 1), Unit(EnginePosition({0, 100, 0}))));
  EXPECT_THROW(MotionPointFor({0, NAN, 0}), RangeError);
}

TEST(MotionPresentation, APermittedCorrectionDiesAwayAndAnyOtherSnaps) {
  const struct {
    double metres, seconds, left;
  } cases[] = {{1, 1 / 60.0, 0.9082}, {1, 0.5, 0.7492}, {3, 1 / 60.0, 2.9}, {6, 0, 6}, {6.01, 0, 0}};
  for (const auto& [metres, seconds, left] : cases) {
    MotionPresentation motion;
    motion.Project({}, 0);
    motion.PermitRevision(7);
    EXPECT_EQ(motion.Reconcile(7, {metres, 0, 0}, {}), left > 0);
    EXPECT_EQ(motion.Project({}, 1).x, left > 0 ? metres : 0) << "its first frame shows it whole";
    EXPECT_NEAR(motion.Project({}, seconds).x, left, 1e-4);
    // The permission is spent even where the first correction was refused. This call also drops
    // what was left of the old offset.
    EXPECT_FALSE(motion.Reconcile(7, {1, 0, 0}, {})) << "a permission is used once";
    EXPECT_EQ(motion.Project({}, 0).x, 0);
  }
}

TEST(ActorMotion, ASlopeSlowsOnlySwimmers) {
  WorldEntity actor(1);
  actor.moving = true;
  actor.runSpeed = actor.swimRunSpeed = 120;
  // 120 units a second for 0.5 s are 0.6 m. On land they are spent on flat distance, here all
  // along x; a swimmer spends them along the 5 m line, so x gets 0.6 * 3 / 5 = 0.36.
  EXPECT_NEAR(ActorMotion::Step(actor, {}, {3, 4, 0}, 0.5).x, 0.6, 1e-9);
  EXPECT_EQ(ActorMotion::Step(actor, {}, {0.5, 4, 0}, 0.5), MotionPoint(0.5, 4, 0));
  actor.movementMedium = WorldEntity::WaterMedium;
  EXPECT_NEAR(ActorMotion::Step(actor, {}, {3, 4, 0}, 0.5).x, 0.36, 1e-9);
  actor.dead = true;
  EXPECT_EQ(ActorMotion::Step(actor, {}, {3, 4, 0}, 0.5), MotionPoint());
}

TEST(SwimPresentation, SinksToSwimmingDepthOrStandsOnTheBed) {
  EXPECT_FLOAT_EQ(SwimPresentation::Swimmer({0, 11, 0}, 10, {}).position.y, 9.73f);
  const auto standing = SwimPresentation::Swimmer({0, 11, 0}, 10, 9.5f);
  EXPECT_TRUE(standing.onBed && standing.position.y == 9.5f);
  EXPECT_FALSE(SwimPresentation::Swimmer({0, 11, 0}, 10, 9.1f).onBed);

  SwimPresentation swim;
  // A change of the first argument starts a glide of 0.45 s, half done after 0.225 s. While it
  // stays the same, the height follows at 0.9 m a second (-1 to -1.09 in 0.1 s), but a jump of 3 m
  // sideways is taken at once.
  swim.Glide(0, {}, 0);
  EXPECT_FLOAT_EQ(swim.Glide(1, {0, -1, 0}, 0.225f).y, -0.5f);
  EXPECT_FLOAT_EQ(swim.Glide(1, {0, -1, 0}, 0.225f).y, -1);
  EXPECT_FLOAT_EQ(swim.Glide(1, {0, -2, 0}, 0.1f).y, -1.09f);
  EXPECT_FLOAT_EQ(swim.Glide(1, {3, -2, 0}, 0.1f).y, -2);
}

struct DrawnGround : ActorGround {
  std::optional<float> TryGround(Vec3 logical) override { return ++queries, floor(logical); }
  Version VersionAt(Vec3) override { return version; }
  bool PreparedGroundReady(Vec3) override { return true; }
  bool GroundReady(Vec3) override { return true; }

  std::function<std::optional<float>(Vec3)> floor = [](Vec3) { return 0.f; };
  Version version;
  int queries = 0;
};

class Grounding : public EngineFixture {
 protected:
  // Adds a body: a box with a height from `low` to `high`.
  SceneObject& AddBody(float low, float high) {
    SceneObject& body = SceneObject::Create("body", &avatar);
    SceneObject& box = SceneObject::Create("box", &body);
    box.SetLocal({.position = {0, (low + high) / 2, 0}, .scale = {1, high - low, 1}});
    box.Add<MeshRenderer>().mesh = cube;
    return body;
  }
  float Height() const { return avatar.Position().y; }

  Owned<Mesh> cube = Mesh::Create(MeshData::Cube(), true);
  DrawnGround ground;
  // Holds a reference to `ground`, and `grounding` one to this, so the order of the three
  // declarations matters.
  GroundHeightCache heights{ground};
  SceneObject& avatar = SceneObject::Create("avatar");
  AvatarGrounding& grounding = avatar.Add<AvatarGrounding>(heights);
};

TEST_F(Grounding, PutsTheSolesOnTheOrigin) {
  using enum AvatarGrounding::Origin;
  // With Ground, soles 0.1 below the origin are left there; with Anywhere the same body is lifted
  // by 0.1.
  const std::tuple<float, float, AvatarGrounding::Origin, float> cases[] = {
      {0.2f, 1, Ground, -0.2f}, {-1, 1.1f, Ground, 1}, {-0.1f, 1.9f, Ground, 0}, {-0.1f, 1.9f, Anywhere, 0.1f}};
  SoleCache soles;
  avatar.SetPosition({800, -34, 1400});
  for (const auto& [low, high, origin, lift] : cases) {
    SceneObject& body = AddBody(low, high);
    avatar.Add<AvatarGrounding>(heights).Prepare(body, &body, origin, soles);
    EXPECT_NEAR(body.LocalPosition().y, lift, 1e-4) << low;
  }
}

TEST_F(Grounding, AsksTheGroundOnlyWhenItsAnswerMayHaveChanged) {
  const auto queriesFor = [&](Vec3 at, double now, AvatarGrounding::Placing how) {
    ground.queries = 0;
    grounding.Place(at, now, how);
    return ground.queries;
  };
  const AvatarGrounding::Placing standing{.cached = true}, walking{.cached = true, .moving = true};
  EXPECT_EQ(queriesFor({}, 0, standing), 1);
  EXPECT_EQ(queriesFor({}, 1.9, standing), 0);
  EXPECT_EQ(queriesFor({}, 3, standing), 1);
  ++ground.version.second;
  EXPECT_EQ(queriesFor({}, 3, standing), 1);
  EXPECT_EQ(queriesFor({0.4f, 0, 0}, 3.1, walking), 0);
  EXPECT_EQ(queriesFor({0.6f, 0, 0}, 3.1, walking), 1);
  EXPECT_EQ(queriesFor({0.6f, 0, 0}, 3.1, {}), 1);
  EXPECT_EQ(queriesFor({7.1f, 0, 0}, 4, {.far = true}), 1);
  EXPECT_EQ(queriesFor({7.3f, 0, 0}, 9, {.far = true}), 0) << "the cell is shared";
}

TEST_F(Grounding, KeepsAWalkerOnABridgeThatTheServersLineRunsBelow) {
  // Asked from above -0.6 the floor is the bridge at 0, otherwise the bed at -5. The second Place
  // comes with a height of -1 and still stays at 0, so the question must start from the walker's
  // own recent height. After another 0.6 s that height no longer counts.
  ground.floor = [](Vec3 at) { return at.y > -0.6f ? 0.f : -5.f; };
  grounding.Place({0, 0, 0}, 0, {.moving = true});
  grounding.Place({0.5f, -1, 0}, 0.1, {.moving = true});
  EXPECT_EQ(Height(), 0);
  grounding.Place({1, -1, 0}, 0.7, {.moving = true});
  EXPECT_TRUE(grounding.Airborne()) << "the track is too old";
}

TEST_F(Grounding, WalksDownASlopeAndFallsOffAnEdge) {
  // The drop of 1 m is followed at once as a slope. The next, of 1.2 m, is a fall that lasts
  // sqrt(2 * 1.2 / 9.5) = 0.50 s; the tolerance of 0.03 covers frames of 0.02 s.
  ground.floor = [](Vec3 at) { return at.x < 0.25f ? 0 : at.x < 0.75f ? -1 : at.x < 3 ? -2.2f : -9; };
  grounding.Place({}, 0);
  grounding.Place({0.5f, 0, 0}, 0.1);
  EXPECT_EQ(Height(), -1);
  double now = 0.1;
  do grounding.Place({1, 0, 0}, now += 0.02);
  while (grounding.Airborne());
  EXPECT_EQ(Height(), -2.2f);
  EXPECT_NEAR(grounding.LandedAt() - 0.1, std::sqrt(2 * 1.2 / 9.5), 0.03);
  grounding.Place({3.1f, 0, 0}, now);
  EXPECT_EQ(Height(), -9) << "a teleport is no fall";
}

TEST_F(Grounding, TheCameraFocusIsTheHeadOrElseNearTheTop) {
  SceneObject& body = AddBody(0.2f, 1.2f);
  auto& headless = avatar.Add<AvatarCameraFocus>();
  headless.Calibrate(&body);
  EXPECT_TRUE(Near(headless.Position(), {0, 1.1f, 0}));
  EXPECT_FALSE(headless.UsesSourceHead() || headless.TryLiveHeadDrop());

  SceneObject& head = SceneObject::Create("rig:BIP01 head", &body);
  head.SetLocalPosition({0.3f, 1, 0});
  auto& focus = avatar.Add<AvatarCameraFocus>();
  focus.Calibrate(&body);
  // The focus keeps the calibrated head height of 1 and adds the body's lift of 0.1; the head's
  // sideways offset and its later pose don't move it. The pose shows up as the drop, 1 - 0.5.
  body.SetLocalPosition({0, 0.1f, 0});
  avatar.SetPosition({5, 0, 0});
  head.SetLocalPosition({0, 0.5f, 0});
  EXPECT_TRUE(Near(focus.Position(), {5, 1.1f, 0}));
  EXPECT_NEAR(focus.TryLiveHeadDrop().value(), 0.5f, 1e-5);
}

}  // namespace
}  // namespace orvessa
