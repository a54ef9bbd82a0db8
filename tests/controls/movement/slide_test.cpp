/*
 * Drives JoystickGeoSlide against a simulated server to check that a steady push slides along an
 * obstacle which the client is never told about. In each tick the walker reports what he knows,
 * steers, and queues a target; the server answers, perhaps ticks later, with the last free point
 * on the way, and the body walks towards it. The tests vary the fence, the corner and the delay,
 * then judge position and mode.
 */
#include <gmock/gmock.h>

#include <deque>

#include "controls/movement/joystick_geo_slide.h"

namespace orvessa {
namespace {

using Plan = JoystickGeoSlide::Plan;
using Mode = JoystickGeoSlide::Mode;

// A player who holds the stick against an obstacle that only the server knows: a fence along y = 0, from far left to
// `fenceEnd`.
struct Walker {
  static constexpr double Interval = 0.15, Speed = 1.2, Lead = 1.5;

  // With the default ends of 1000 neither the fence's end nor the corner comes within reach; a
  // fenceEnd of -1000 opens the whole road.
  bool IsFree(Plan at) const { return (at.y < 0 || at.x > fenceEnd) && at.x < cornerAt; }

  // Returns how far the server lets him walk straight to `target`.
  Plan Grant(Plan target) const {
    constexpr double Stride = 0.02;
    const double length = glm::distance(position, target);
    Plan end = position;
    // Samples the way every 0.02 and keeps the last free point. A target nearer than that grants
    // no step at all, which also keeps a length of zero out of the division.
    for (double along = Stride; along <= length; along += Stride) {
      const Plan next = glm::mix(position, target, along / length);
      if (!IsFree(next)) break;
      end = next;
    }
    return end;
  }

  void Push(Plan wish, double seconds) {
    for (const double end = now + seconds; now < end; now += Interval) {
      report.roundTrip = double(lateBy) * Interval;
      slide.Observe(now, report);
      const Plan heading = slide.Steer(glm::normalize(wish), now);
      const double length = Lead * slide.LeadScale();
      slide.Sent(heading, length, now);
      underWay.push_back(position + heading * length);
      // With lateBy 2 the first answer comes in the third tick, with 0 in the same tick as its
      // request.
      if (underWay.size() > lateBy) {
        report = {report.routeRevision + 1, position, Grant(underWay.front()), true};
        underWay.pop_front();
      }
      const double left = glm::distance(position, report.destination);
      // One tick covers at most 1.2 * 0.15 = 0.18, and the cap of 1 stops him at the destination
      // instead of beyond it.
      if (left > 0) position = glm::mix(position, report.destination, std::min(1.0, Speed * Interval / left));
      report.body = position;
    }
  }

  double fenceEnd = 1000, cornerAt = 1000, now = 0;
  std::size_t lateBy = 0;  // in requests
  Plan position{0, -0.5};
  JoystickGeoSlide::Report report{0, position, position, false, position};
  std::deque<Plan> underWay;
  JoystickGeoSlide slide;
};

TEST(GeoSlide, FollowsAFenceThatOnlyTheServerKnowsAlsoWhenItAnswersLate) {
  for (const std::size_t lateBy : {0, 2}) {
    for (const Plan& wish : {Plan(1, 1), Plan(-1, 1), Plan(0.5, 1), Plan(-2, 1)}) {
      Walker walker{.lateBy = lateBy};
      walker.Push(wish, 10);
      EXPECT_GT(walker.position.x * glm::sign(wish.x), 4) << "wish " << wish.x << ", late by " << lateBy;
    }
  }
}

TEST(GeoSlide, GoesStraightOnAnOpenRoadHoweverLateTheAnswersCome) {
  for (const std::size_t lateBy : {0, 3, 5}) {
    Walker walker{.fenceEnd = -1000, .lateBy = lateBy};
    walker.Push({0, 1}, 10);
    // Exactly zero, since even a short slide caused by a late answer would leave him off the line.
    EXPECT_EQ(walker.position.x, 0) << "late by " << lateBy;
  }
}

TEST(GeoSlide, GoesTheWishedWayAgainWhereTheFenceEnds) {
  Walker walker{.fenceEnd = 2};
  walker.Push({1, 1}, 10);
  EXPECT_GT(walker.position.y, 2);
  EXPECT_EQ(walker.slide.CurrentMode(), Mode::Idle);
}

TEST(GeoSlide, LetsGoOfTheFenceWhenTheStickPointsAwayOrWasLeftAlone) {
  // The first case turns away without delay. The second keeps the wish but comes 0.4 later, more
  // than two ticks of 0.15.
  for (const auto& [wish, pause] : {std::pair(Plan(0, -1), 0.0), std::pair(glm::normalize(Plan(1, 1)), 0.4)}) {
    Walker walker;
    walker.Push({1, 1}, 5);
    ASSERT_EQ(walker.slide.CurrentMode(), Mode::Slide);
    EXPECT_EQ(walker.slide.Steer(wish, walker.now + pause), wish);
    EXPECT_EQ(walker.slide.CurrentMode(), Mode::Idle);
  }
}

TEST(GeoSlide, StaysInACornerAndLeavesItAtOnce) {
  Walker walker{.cornerAt = 2};
  walker.Push({1, 1}, 15);
  const Plan stuck = walker.position;
  EXPECT_LT(glm::distance(stuck, Plan(2, 0)), 0.6);
  walker.Push({-1, -1}, 1);
  // One second has 7 ticks of 0.18, at most 1.26 in all, so no more than one tick may be lost in
  // leaving.
  EXPECT_GT(glm::distance(walker.position, stuck), 0.9);
}

}  // namespace
}  // namespace orvessa
