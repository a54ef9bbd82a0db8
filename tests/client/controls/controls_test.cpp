/*
 * Plays touches and keys against a signed-in character and checks where he walks, where the camera
 * turns and which packets leave. Client and sandbox server share one manual clock. Frame moves it
 * by a thirtieth of a second, steps the engine and lets the server answer; RunUntil and WorstJerk
 * are built on that. Reading Sent also empties it, so tests call it without using the result to
 * forget earlier traffic.
 */
#include "controls/control_features.h"
#include "sample_game/places.h"
#include "support/client/signing_in.h"
#include "world/camera/game_camera.h"
#include "world/engine_position.h"

#include <gmock/gmock.h>

namespace orvessa {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

// Beginnings of packets, used to filter what Sent returns.
constexpr const char *Move = "0F", *Action = "1F";
constexpr double FrameSeconds = 1.0 / 30;

// A player on the square of the sample town. Each frame is a thirtieth of a second, for the server too.
class Controls : public testing::Test {
 protected:
  Controls() {
    rig.Until([&] { return rig.features.host.GameContentReady(); });
    SignInTo(rig, servers);
    rig.Play("tap .lobby-enter\n loaded\n face 90 30");
    // Discards the packets of signing in and entering, so that a test counts its own alone.
    rig.Sent();
  }

  Vec3 Figure() const { return rig.features.actors.Avatar(rig.client.stores.world.PlayerId())->Position(); }
  // Runs a frame, and then lets the server answer, however busy the machine is. No time passes meanwhile.
  void Frame() {
    clock.Advance(FrameSeconds);
    rig.engine.Step(FrameSeconds);
    rig.SettleInNoTime();
  }
  void RunUntil(const std::function<bool()>& done, double seconds = 10) {
    // The condition is tried before the first frame, and the limit is counted on the manual clock.
    // A failed ASSERT leaves this function but not the test that called it.
    for (const double end = clock.Now() + seconds; !done(); Frame()) ASSERT_LT(clock.Now(), end);
  }
  // Runs frames until the figure has passed `goal`. Returns the farthest that it has fallen back meanwhile, in server
  // units, and adds its positions to `way`.
  int WorstJerk(int WorldPosition::* axis, int goal, double seconds) {
    // Works for an axis along which he moves towards larger values. Positions 10, 14, 11, 15 give
    // a farthest point of 14 and a worst jerk of 3.
    int farthest = ToServer(Figure()).*axis, worst = 0;
    RunUntil(
        [&] {
          way.push_back(ToServer(Figure()));
          const int now = way.back().*axis;
          farthest = std::max(farthest, now);
          worst = std::max(worst, farthest - now);
          return now > goal;
        },
        seconds);
    return worst;
  }

  std::vector<WorldPosition> way;
  // Declared before the servers and the rig, since both are given its address. The two references
  // further down reach into the rig and so must follow it.
  ManualClock clock;
  SandboxServers servers{{.inhabitants = 0, .clock = &clock}};
  ClientRig rig{{.clock = &clock, .sampleGame = true}};
  ControlFeatures& controls = *rig.features.controls;
  GameCamera& camera = rig.features.view.Orbit();
};

TEST_F(Controls, ATapOnTheGroundWalksThereAndADragOnlyTurnsTheCamera) {
  const float yaw = camera.Yaw();
  rig.Play("press 700 300\n move 800 300\n move 900 300\n release");
  EXPECT_NE(camera.Yaw(), yaw);
  EXPECT_THAT(rig.Sent(Move), IsEmpty());

  // The drag has turned the camera, so it is set back before a place on the ground, given in
  // server coordinates, is pressed.
  rig.Play("face 90 30\n press ~82550,148350\n release");
  EXPECT_TRUE(controls.movement.state.route.Active());
  EXPECT_THAT(rig.Sent(Move), SizeIs(1));
  RunUntil([&] { return !controls.movement.state.route.Active(); });
  EXPECT_NEAR(ToServer(Figure()).y, 148350, 15);
}

TEST_F(Controls, ATouchOnTheInterfaceDoesNotReachTheWorldEvenWhenItSlidesThere) {
  const float yaw = camera.Yaw();
  // What counts is where the finger went down: on a button, so the slide over the world must turn
  // nothing.
  rig.Play("press #hud-primary-action\n move 700 400\n move 600 400\n release");
  // With the exit window open, neither a drag nor a tap beside it may reach the world.
  rig.Play("exit\n press 640 360\n move 700 360\n move 760 360\n release\n tap 640 600");
  EXPECT_EQ(camera.Yaw(), yaw);
  EXPECT_THAT(rig.Sent(Move), IsEmpty());
  EXPECT_THAT(rig.Sent(Action), IsEmpty());
}

TEST_F(Controls, NobodyWalksOnBehindTheExitWindow) {
  rig.Play("press ~82550,148350\n release");
  ASSERT_TRUE(controls.movement.state.route.Active());
  rig.Play("exit");
  EXPECT_FALSE(controls.movement.state.route.Active());
  // Drops the packets of the walk that was just ended, leaving those that the held key might
  // cause.
  rig.Sent();
  rig.Play("hold W\n frames 5");
  EXPECT_THAT(rig.Sent(Move), IsEmpty());
}

TEST_F(Controls, TheStickGoesOnWhileASecondFingerTurnsTheCameraOrPressesAButton) {
  const float yaw = camera.Yaw(), distance = camera.DesiredDistance();
  const Vec2 stick = rig.features.ui.joystickArea.Center();
  rig.Play(Concat("press ", int(stick.x), ' ', int(stick.y), "\n move 640 100"));
  const Vec2 pushed = controls.movement.state.joystick.Value();
  // The finger is far outside the stick's area, yet the value is limited to a length of 1.
  ASSERT_NEAR(glm::length(pushed), 1, 1e-4);
  EXPECT_EQ(camera.Yaw(), yaw);
  EXPECT_THAT(rig.Sent(Move), SizeIs(1));

  // The trailing 1 names the second finger; the first one still holds the stick.
  rig.Play("press 700 300 1\n move 800 300 1\n release 1");
  EXPECT_GT(camera.Yaw(), yaw + 10);
  EXPECT_EQ(camera.DesiredDistance(), distance) << "the two are no pinch";
  rig.Play("tap #hud-force-attack 1");
  EXPECT_TRUE(controls.combat.forceAttack);
  EXPECT_EQ(controls.movement.state.joystick.Value(), pushed);
  clock.Advance(0.2);
  // The previous read emptied the list, so this is a new packet: the stick went on sending while
  // the other finger was busy.
  EXPECT_THAT(rig.Sent(Move), SizeIs(1));
}

TEST_F(Controls, TwoFingersOnTheWorldZoomAndNeitherWalkNorTurn) {
  const float yaw = camera.Yaw(), distance = camera.DesiredDistance();
  // The gap shrinks from 300 to 100 pixels, which moves the camera away. The first finger stays
  // two frames longer, and its release must not be taken for a tap.
  rig.Play("press 500 300\n press 800 300 1\n move 600 300 1\n release 1\n frames 2\n release");
  EXPECT_GT(camera.DesiredDistance(), distance * 1.1f);
  EXPECT_EQ(camera.Yaw(), yaw);
  EXPECT_THAT(rig.Sent(Move), IsEmpty());
}

TEST_F(Controls, TheCameraStaysBelowTheStoreyAboveHim) {
  const float floor = Figure().y, ceiling = floor + 1.2f;
  // Answers with the nearer of two storeys 1.2 apart. At 0.5 above the floor it gives the floor,
  // at 0.7 the ceiling, so a camera that rises past the middle would find itself upstairs.
  camera.groundHeight = [=](Vec3 at) { return at.y - floor < ceiling - at.y ? floor : ceiling; };
  rig.Play("face 90 14\n zoom 3\n frames 60");
  EXPECT_LT(camera.View().Owner().Position().y, ceiling);
}

TEST_F(Controls, TheCameraStaysBelowThePierBehindASwimmer) {
  servers.RunCommand("teleport 82550 151460");
  rig.Play("at 82550 151460\n loaded\n face 90 14\n zoom 3\n frames 60");
  // The pier's height is in server units and the camera's in metres, hence the division.
  EXPECT_LT(camera.View().Owner().Position().y, float(sample::places::PierHead.z) / ServerUnitsInMetre);
}

TEST_F(Controls, ATeleportEndsTheWalkThatHeWasOn) {
  rig.Play("press ~82550,148350\n release\n frames 5");
  ASSERT_TRUE(controls.movement.state.route.Active());
  servers.RunCommand("teleport 82700 148300");
  rig.Play("at 82700 148300\n loaded");
  rig.Sent();
  // Two seconds of frames give a surviving route time to pull him back towards the old goal.
  for (const double end = clock.Now() + 2; clock.Now() < end;) Frame();
  EXPECT_THAT(rig.Sent(Move), IsEmpty());
  EXPECT_NEAR(ToServer(Figure()).x, 82700, 5);
}

TEST_F(Controls, WhoSitsGetsUpToWalkToCastAndAfterATeleport) {
  const auto sits = [&] { return rig.client.stores.world.Player()->sitting; };
  const auto sit = [&] {
    servers.RunCommand("sit");
    // Waits until the client has heard of it, since `sits` reads the client's store and not the
    // server.
    RunUntil(sits);
  };
  sit();
  rig.Play("press ~82550,148350\n release");
  RunUntil([&] { return !controls.movement.state.route.Active(); });
  EXPECT_NEAR(ToServer(Figure()).y, 148350, 15);
  EXPECT_FALSE(sits());

  sit();
  servers.RunCommand("cast 7011");
  RunUntil([&] { return controls.combat.CastingOwn(); });
  EXPECT_FALSE(sits());

  sit();
  servers.RunCommand("teleport 82700 148300");
  RunUntil([&] { return !sits(); });
}

TEST_F(Controls, WhoIsNotLedToATappedPlaceIsToldSo) {
  rig.Mute(Move);
  rig.Play("press ~82550,148350\n release");
  // Allows more than the default ten seconds: with Move muted no answer comes, and the client has
  // to give up by itself.
  RunUntil([&] { return rig.Sees("Сервер не нашёл путь"); }, 20);
}

TEST_F(Controls, ASwimmerWhoComesUpDoesNotGoOnToTheBottom) {
  const auto& route = controls.movement.state.route;
  servers.RunCommand("teleport 82200 150400");
  // Swimming must be known to the client before the order to go down is given.
  RunUntil([&] { return rig.client.stores.world.Player()->movementMedium == WorldEntity::WaterMedium; });
  controls.movement.routed.RequestMapMove(82200, 151000);
  RunUntil([&] { return route.Active(); });
  controls.movement.swimming.SwimDepthStep(Swimming::Way::Up).Detach();
  // No frame runs in between, so the upward stroke itself has to end the route.
  EXPECT_FALSE(route.Active());
}

TEST_F(Controls, WithASlowServerHeNeverJerksBack) {
  servers.RunCommand("lag 300");
  rig.Play("hold W");
  // A late answer from the server may pull him back by 2 units at most.
  EXPECT_LE(WorstJerk(&WorldPosition::y, 148500, 4), 2);
}

// The warehouse stands 70 units to the north, and he runs against it at an angle of 45 degrees. Its door frame is in
// the way; behind the goal a crate makes a real corner.
TEST_F(Controls, WithASlowServerHeSlidesAlongAWall) {
  servers.RunCommand("teleport 83060 149830");
  // Turns him so that holding W drives him north-east: x grows along the wall while y shrinks
  // towards it.
  rig.Play("at 83060 149830\n loaded\n face 315 30");
  servers.RunCommand("lag 300");
  rig.Play("hold W");
  // Measures the movement along the wall. Sliding has to carry him from x 83060 past 83250 without
  // falling back; getting stuck would run into the 3 second limit.
  EXPECT_LE(WorstJerk(&WorldPosition::x, 83250, 3), 2);
  // The door frame pushes him away from the wall a little, sooner or later.
  EXPECT_THAT(std::ranges::min(way, {}, &WorldPosition::y).y, testing::AllOf(testing::Gt(149760), testing::Lt(149800)));
  // He started at 149830, so he ends at least 15 units nearer to the wall than he began.
  EXPECT_LT(way.back().y, 149815);
}

TEST_F(Controls, AfterAReconnectHeWalksAgainByKeyAndByTap) {
  rig.Play("hold W");
  // Kept to recognise the new session, which must be a different object.
  const std::shared_ptr<GameSession> old = rig.client.session;
  servers.CutConnections();
  rig.Until([&] {
    // Time stands still unless it is moved here, and the reconnect may be waiting for it.
    clock.Advance(FrameSeconds);
    return rig.client.session != old && rig.client.InWorld() && !rig.client.reconnecting;
  });
  // The key was held down through the break and has to be lifted before it can be pressed afresh.
  rig.Play("loaded\n lift W\n face 90 30\n hold W");
  const int start = ToServer(Figure()).y;
  RunUntil([&] { return ToServer(Figure()).y > start + 50; });
  rig.Play(Concat("lift W\n frames 2\n tap ~82550,", start + 200));
  // The tapped goal is start + 200, so he has to come within 15 units of it.
  RunUntil([&] { return ToServer(Figure()).y > start + 185; });
}

}  // namespace
}  // namespace orvessa
