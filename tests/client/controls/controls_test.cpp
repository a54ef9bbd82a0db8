#include "controls/control_features.h"
#include "support/client/signing_in.h"
#include "world/camera/gallery_camera.h"
#include "world/engine_position.h"

#include <gmock/gmock.h>

namespace orvessa {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

constexpr const char *Move = "0F", *Action = "1F";

// A player on the square of the sample town. Each frame is a thirtieth of a second, for the server too.
class Controls : public testing::Test {
 protected:
  Controls() {
    rig.Until([&] { return rig.features.host.GameContentReady(); });
    SignInTo(rig, servers);
    rig.Play("tap .lobby-enter\n loaded\n face 90 30");
    rig.Sent();
  }

  Vec3 Figure() const { return rig.features.actors.Avatar(rig.client.stores.world.PlayerId())->Position(); }
  void RunUntil(const std::function<bool()>& done) {
    rig.Until([&] {
      clock.Advance(1.0 / 30);
      return done();
    });
  }

  ManualClock clock;
  SandboxServers servers{{.inhabitants = 0, .clock = &clock}};
  ClientRig rig{{.clock = &clock, .sampleGame = true}};
  ControlFeatures& controls = *rig.features.controls;
  GalleryCamera& camera = rig.features.view.Orbit();
};

TEST_F(Controls, ATapOnTheGroundWalksThereAndADragOnlyTurnsTheCamera) {
  const float yaw = camera.Yaw();
  rig.Play("press 700 300\n move 800 300\n move 900 300\n release");
  EXPECT_NE(camera.Yaw(), yaw);
  EXPECT_THAT(rig.Sent(Move), IsEmpty());

  rig.Play("face 90 30\n press ~82550,148350\n release");
  EXPECT_TRUE(controls.movement.state.route.Active());
  EXPECT_THAT(rig.Sent(Move), SizeIs(1));
  RunUntil([&] { return !controls.movement.state.route.Active(); });
  EXPECT_NEAR(ToServer(Figure()).y, 148350, 15);
}

TEST_F(Controls, ATouchOnAWindowDoesNotReachTheWorld) {
  rig.Play("exit\n press 300 600\n move 400 600\n move 500 600\n release");
  const float yaw = camera.Yaw();
  rig.Play("exit\n press 640 360\n move 700 360\n move 760 360\n release");
  EXPECT_EQ(camera.Yaw(), yaw);
  EXPECT_THAT(rig.Sent(Move), IsEmpty());
  EXPECT_THAT(rig.Sent(Action), IsEmpty());
}

TEST_F(Controls, WithASlowServerHeNeverJerksBack) {
  servers.RunCommand("lag 300");
  rig.Play("hold W");
  int farthest = ToServer(Figure()).y, worst = 0;
  RunUntil([&] {
    const int y = ToServer(Figure()).y;
    farthest = std::max(farthest, y);
    worst = std::max(worst, farthest - y);
    return y > 148700;
  });
  EXPECT_LE(worst, 2);
}

}  // namespace
}  // namespace orvessa
