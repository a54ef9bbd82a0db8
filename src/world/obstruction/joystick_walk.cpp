/*
 * Works out where a walk over the ground ends, from ground heights and the distances that
 * CameraObstruction::WalkLimit leaves free. JoystickTarget puts the origin on the ground and makes
 * the wish a horizontal unit vector. The stick then goes through SlidePastLedges and Slide, a tap
 * through TurnAside, and both do their walking with JoystickWalk. Nothing is kept between calls.
 */
#include "world/obstruction/joystick_walk.h"

#include "world/obstruction/camera_obstruction.h"

namespace orvessa {
namespace {

constexpr float JoystickProbeHeight = 0.3f, JoystickTallProbeHeight = 0.5f, JoystickProbeRadius = 0.08f;
constexpr float WalkStep = 0.5f, JoystickFallDrop = 1.2f, Slack = 0.001f, ShortestRest = 0.01f;
constexpr float JoystickSlideTrigger = 0.1f, JoystickSlideMinimum = 0.25f, JoystickSlideProbe = 1;
constexpr int JoystickSlideTurn = 20, WidestTurn = 60, JoystickSlideContacts = 4;
constexpr float JoystickHeadOn = 0.12f, JoystickSlideLift = 0.03f, FlattestWall = 0.3f, IntoLastWall = -0.01f;
constexpr float JoystickRiserMinimum = 0.02f, JoystickRiserMaximum = 0.4f;
constexpr float RiserProbes[] = {0.145f, 0.22f, 0.295f}, RiserHeadroom = 0.245f, TallFaceReach = 0.295f;
constexpr float LedgeDepth = 0.2f, LedgeTurn = 135;

// A zero normal together with `blocked` means that the ground ended, not that a wall was hit.
struct Walked {
  Vec3 end;
  bool blocked = false;
  Vec3 normal{};
};

CameraObstruction::Stop Probe(Vec3 at, float height, Vec3 direction, float distance) {
  return CameraObstruction::WalkLimit(at + Vec3(0, height, 0), direction, distance, JoystickProbeRadius);
}

bool IsFree(Vec3 at, float height, Vec3 direction, float distance) {
  return Probe(at, height, direction, distance).distance >= distance - Slack;
}

Walked JoystickWalk(Vec3 at, Vec3 direction, float distance, const GroundFunction& ground) {
  for (float left = distance; left > 0; left -= WalkStep) {
    const float step = std::min(left, WalkStep);
    // The probe follows the slope, so that rising ground is not taken for a wall. A height change
    // of more than twice the step, 1 m for a full one, is ignored and the probe stays level.
    Vec3 way = direction * step;
    if (const std::optional<Vec3> ahead = ground(at + way); ahead && std::abs(ahead->y - at.y) <= 2 * step)
      way.y = ahead->y - at.y;
    const float length = glm::length(way);
    const CameraObstruction::Stop stop = Probe(at, JoystickProbeHeight, way / length, length);
    // Converts the free length on the slope back to a horizontal one: a step of 0.5 with a rise of
    // 0.375 is 0.625 long, so a stop at 0.25 gives 0.2.
    const float walked = step * stop.distance / length;

    Vec3 next = at + direction * walked;
    const std::optional<Vec3> floor = ground(next);
    if (!floor) return {at, true};
    next.y = floor->y;
    // A drop ends the walk on the lower ground and does not count as blocked, so the callers
    // neither slide nor turn there.
    if (next.y < at.y - JoystickFallDrop) return {next};
    if (walked < step - Slack) return {next, true, stop.normal};
    at = next;
  }
  return {at};
}

// The first probe point that rises by more than 0.02 and at most 0.4 m decides, by whether there
// is room above that step. Missing ground counts as level.
bool RiserAhead(Vec3 at, Vec3 direction, const GroundFunction& ground) {
  for (const float ahead : RiserProbes) {
    const float rise = ground(at + direction * ahead).value_or(at).y - at.y;
    if (rise > JoystickRiserMinimum && rise <= JoystickRiserMaximum)
      return IsFree(at, rise + JoystickProbeHeight, direction, RiserHeadroom);
  }
  return false;
}

bool TallFace(Vec3 at, Vec3 direction) { return !IsFree(at, JoystickTallProbeHeight, direction, TallFaceReach); }

// `blocked` is set when a wall ends the walk early, head-on or in a corner.
Walked Slide(Vec3 start, Vec3 wish, float distance, const GroundFunction& ground) {
  Vec3 at = start, direction = wish, lastNormal{};
  float remaining = distance;
  for (int slides = 0;; ++slides) {
    const Walked walked = JoystickWalk(at, direction, remaining, ground);
    remaining -= Flat(walked.end - at);
    at = walked.end;
    if (!walked.blocked || remaining < ShortestRest) return {at};
    if (slides == JoystickSlideContacts) return {at, true};
    // A low obstacle is stepped over: the result is the ground at the full wished distance.
    // Without a normal there is no wall to climb.
    if (walked.normal != Vec3(0) && (RiserAhead(at, direction, ground) || !TallFace(at, direction)))
      return {ground(start + wish * distance).value_or(at)};
    if (Flat(walked.normal) < FlattestWall) return {at, walked.normal != Vec3(0)};

    const Vec3 normal = Unit({walked.normal.x, 0, walked.normal.z});
    // Removes the part of the wish that points into the wall. Wish (1, 0, 0) and normal (-0.8, 0,
    // 0.6) give (0.36, 0, 0.48), of length 0.6. A length below 0.12 means less than about 7
    // degrees from head-on.
    const Vec3 along = wish - normal * glm::dot(wish, normal);
    if (glm::length(along) < JoystickHeadOn || glm::dot(lastNormal, Unit(along)) < IntoLastWall) return {at, true};
    // The small share of the normal turns the path about 1.7 degrees off the wall, so the next
    // probe does not run into the same face.
    direction = Unit(Unit(along) + normal * JoystickSlideLift);
    lastNormal = normal;
  }
}

// To the ball a door frame or a sill makes a corner. A small step back and aside tells it from a real one.
Vec3 SlidePastLedges(Vec3 start, Vec3 wish, float distance, const GroundFunction& ground) {
  const Walked slid = Slide(start, wish, distance, ground);
  if (!slid.blocked) return slid.end;
  for (const float angle : {-LedgeTurn, LedgeTurn}) {
    const Vec3 aside = JoystickWalk(slid.end, TurnAbout({0, 1, 0}, angle) * wish, LedgeDepth, ground).end;
    const Vec3 past = Slide(aside, wish, distance - Flat(slid.end - start), ground).end;
    // The step back and aside costs up to 0.14 m of progress. With 0.3 m left, even a free retry
    // gains about 0.16 m, below the minimum of 0.25, and is dropped.
    if (glm::dot(past - slid.end, wish) >= JoystickSlideMinimum) return past;
  }
  return slid.end;
}

Vec3 TurnAside(Vec3 start, Vec3 wish, float distance, const GroundFunction& ground) {
  const Walked walked = JoystickWalk(start, wish, distance, ground);
  if (!walked.blocked || Flat(walked.end - start) >= JoystickSlideTrigger) return walked.end;
  const auto reach = [&](Vec3 way) { return Flat(JoystickWalk(start, way, JoystickSlideProbe, ground).end - start); };
  // The smallest turn that gets at least 0.25 m far on either side wins, and the side that reaches
  // farther is taken; a tie goes to the negative angle.
  for (int angle = JoystickSlideTurn; angle <= WidestTurn; angle += JoystickSlideTurn) {
    const Vec3 left = TurnAbout({0, 1, 0}, float(-angle)) * wish, right = TurnAbout({0, 1, 0}, float(angle)) * wish;
    const float toLeft = reach(left), toRight = reach(right);
    if (std::max(toLeft, toRight) >= JoystickSlideMinimum)
      return JoystickWalk(start, toLeft < toRight ? right : left, distance, ground).end;
  }
  return walked.end;
}

}  // namespace

Vec3 JoystickTarget(Vec3 origin, Vec3 target, const GroundFunction& ground, AtWall atWall) {
  const float distance = Flat(target - origin);
  // Very short walks return the origin before the division by distance below.
  const std::optional<Vec3> floor = distance >= Slack ? ground(origin) : std::nullopt;
  if (!floor) return origin;
  const Vec3 wish = Vec3(target.x - origin.x, 0, target.z - origin.z) / distance;
  return (atWall == AtWall::Slide ? SlidePastLedges : TurnAside)({origin.x, floor->y, origin.z}, wish, distance,
                                                                 ground);
}

}  // namespace orvessa
