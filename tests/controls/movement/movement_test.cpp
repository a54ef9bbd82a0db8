/*
 * Tests how pushes, routes and touches become movement requests. In the Queue tests the commands
 * send through a road whose requests stay open until Leave completes them, so the test decides
 * when the next one may go. The route tests feed positions and times to MapMovementIntent by hand
 * and read back its steps and its state. The stick test does the same with touches.
 */
#include <gmock/gmock.h>

#include "controls/movement/map_movement_intent.h"
#include "controls/movement/mobile_joystick.h"
#include "controls/movement/movement_commands.h"

namespace orvessa {
namespace {

using testing::ElementsAre;

// A connection on which each request stays under way until the test completes it.
class Queue : public testing::Test {
 protected:
  // There is room for one open request: a second Send before Leave would replace the first, so the
  // tests rely on the drain sending one at a time.
  Task<> Send(std::string request) {
    sent.push_back(std::move(request));
    return underWay.emplace().Task();
  }
  // Needs a request under way. It is taken out of the slot before it completes, so that a Send
  // which this sets off finds the slot empty and its own request is not wiped.
  void Leave() {
    std::exchange(underWay, std::nullopt)->SetResult();
    MainThread::RunPosted();
  }

  std::vector<std::string> sent;
  std::optional<TaskSource<>> underWay;
  // Only a push with a positive x finds a target, and only targets with x below 100 may be walked
  // to.
  const SerializedMovementCommands::Road road{
      .current = [] { return true; },
      .currentOrigin = [] { return Vec3(0); },
      .directionalTarget = [](Vec3,
                              Vec3 direction) { return direction.x > 0 ? std::optional(Vec3(9, 0, 0)) : std::nullopt; },
      .canMove = [](Vec3 target) { return target.x < 100; },
      .sendMove = [this](Vec3 target, Vec3) { return Send(Concat("move ", int(target.x))); },
      .sendStop = [this] { return Send("stop"); }};
  SerializedMovementCommands commands;
};

TEST_F(Queue, OnlyTheLatestMoveWaitsBehindTheOneUnderWay) {
  commands.Move({1, 0, 0});
  const Task<> drain = commands.Drain(&road);
  commands.Move({2, 0, 0});
  commands.Move({3, 0, 0});
  EXPECT_TRUE(commands.Drain(&road).IsCompleted()) << "one drain at a time";
  // Move 3 has replaced move 2. The first Leave ends move 1 and lets move 3 out, the second leaves
  // nothing to send and the drain ends.
  Leave();
  Leave();
  EXPECT_THAT(sent, ElementsAre("move 1", "move 3"));
  EXPECT_TRUE(drain.IsCompleted());
}

TEST_F(Queue, AStopDropsWhatWaitsAndRefusesMovesUntilItHasLeft) {
  commands.Move({1, 0, 0});
  const Task<> drain = commands.Drain(&road);
  commands.Move({2, 0, 0});
  commands.Stop();
  // Ends move 1 and sends the stop, so move 3 arrives while the stop is under way and is refused.
  Leave();
  commands.Move({3, 0, 0});
  EXPECT_FALSE(commands.StopSettled());
  Leave();
  EXPECT_THAT(sent, ElementsAre("move 1", "stop"));
  EXPECT_TRUE(commands.StopSettled());
}

TEST_F(Queue, AStopThatFailedHasNotSettled) {
  commands.Stop();
  Task<> drain = commands.Drain(&road);
  underWay->SetError(std::make_exception_ptr(IoError("The line is dead")));
  MainThread::RunPosted();
  EXPECT_THROW(drain.Wait(), IoError);
  EXPECT_FALSE(commands.StopSettled());
}

TEST_F(Queue, APushThatLeadsNowhereIsAStopAndAMoveOffTheGroundIsDropped) {
  // 200 fails canMove, so nothing is sent and the drain ends at once.
  commands.Move({200, 0, 0});
  EXPECT_TRUE(commands.Drain(&road).IsCompleted());
  // A negative x gives no directional target, which turns the push into a stop.
  commands.MoveDirection({-1, 0, 0});
  const Task<> drain = commands.Drain(&road);
  Leave();
  EXPECT_THAT(sent, ElementsAre("stop"));
}

using enum MapMovementStep;

TEST(Route, IsAskedForThreeMoreTimesAndThenGivenUp) {
  MapMovementIntent route;
  route.Begin({}, {50, 0, 0}, 0, RouteSource::Map);
  std::vector<double> asked;
  // The position never changes, so the request is repeated every 4 steps of time until the route
  // gives up and Active ends the loop.
  for (double now = 0; route.Active(); now += 1) {
    if (route.Next({{}, now, true, false}) == Move) asked.push_back(now);
  }
  EXPECT_THAT(asked, ElementsAre(0, 4, 8, 12));
  EXPECT_EQ(route.State(), MapMovementState::Blocked);
}

TEST(Route, StopsWhileTheGroundLoadsAndGoesOnAfterwards) {
  MapMovementIntent route;
  route.Begin({}, {50, 0, 0}, 0, RouteSource::Map);
  EXPECT_EQ(route.Next({{}, 0, true, false}), Move);
  EXPECT_EQ(route.Next({{5, 0, 0}, 4, false, true}), Stop);
  EXPECT_EQ(route.Next({{5, 0, 0}, 20, false, false}), Wait);
  EXPECT_EQ(route.Next({{5, 0, 0}, 21, true, false}), Move);
  // A second wait begins at 22 and has expired at 52, which is 30 later. The first, from 4 to 21,
  // was short enough to go on.
  route.Next({{6, 0, 0}, 22, false, true});
  route.Next({{6, 0, 0}, 52, false, false});
  EXPECT_EQ(route.State(), MapMovementState::Blocked);
  EXPECT_TRUE(route.GroundWaitExpired());
}

TEST(Route, OfATapEndsCloserToItsGoalThanOneOfTheMap) {
  for (const auto& [source, arrived] : {std::pair(RouteSource::Map, true), std::pair(RouteSource::Tap, false)}) {
    MapMovementIntent route;
    route.Begin({}, {5, 0, 0}, 0, source);
    // This point is about 3.04 from the goal (0.5 along x, 3 along y): near enough for a route of
    // the map, too far for a tap.
    route.Next({{4.5f, 3, 0}, 1, true, true});
    EXPECT_EQ(route.State() == MapMovementState::Arrived, arrived);
  }
}

TEST(Route, ThatStopsShortOfItsGoalHasArrivedOnlyCloseToIt) {
  const struct {
    RouteSource source;
    float left;
    MapMovementState state;
  } cases[] = {{RouteSource::Map, 2.5f, MapMovementState::Arrived},
               {RouteSource::Tap, 2.5f, MapMovementState::Moving},
               {RouteSource::Tap, 0.25f, MapMovementState::Arrived}};
  for (const auto& [source, left, state] : cases) {
    MapMovementIntent route;
    route.Begin({}, {5, 0, 0}, 0, source);
    route.Next({{}, 0, true, false});
    // Puts the walker `left` short of the goal with the last flag off. A remainder of 2.5 then
    // ends a map route but not a tap, which does end at 0.25.
    route.Next({{5 - left, 0, 0}, 5, true, false});
    EXPECT_EQ(route.State(), state) << left;
  }
}

TEST(Stick, BelongsToOneFingerAndIsAtMostOneLong) {
  // Reaches from 100 to 300 across and from 400 to 600 down, so its middle is (200, 500). The
  // touch at x 50 misses it, and the one at 205 is only 5 off the middle.
  const Rect area{100, 400, 200, 200};
  MobileJoystick stick;
  EXPECT_FALSE(stick.Begin(0, {50, 500}, area));
  ASSERT_TRUE(stick.Begin(1, {205, 500}, area));
  EXPECT_EQ(stick.Value(), Vec2(0)) << "within the dead zone";
  EXPECT_FALSE(stick.Begin(2, {250, 500}, area));
  stick.Move(2, {250, 500}, area);
  EXPECT_EQ(stick.Value(), Vec2(0));
  // 500 above the middle, yet the value is cut to length 1. Up is positive here although the
  // touch's own y shrinks upwards.
  stick.Move(1, {200, 0}, area);
  EXPECT_NEAR(stick.Value().y, 1, 1e-5);
}

}  // namespace
}  // namespace orvessa
