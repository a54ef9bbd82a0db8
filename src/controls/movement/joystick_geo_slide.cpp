/*
 * Guides joystick walking along walls that are known only from the server's answers. Steer turns
 * the player's wish into a heading, Sent records the request made from it, and Observe matches
 * later reports with those records and passes a Verdict. Refusals lead from Idle to Probe, which
 * tries both sides to find the line of the wall, and then to Slide or HeadOn; an open way or a
 * wish away from the wall leads back. Sent must follow its Steer, since it stores the kind chosen
 * there.
 */
#include "controls/movement/joystick_geo_slide.h"

#include <algorithm>

#include "runtime/format.h"

namespace orvessa {
namespace {

using Plan = JoystickGeoSlide::Plan;

constexpr double ProbeDegrees = 40, BiasStepDegrees = 20, MaxBiasDegrees = 60;
constexpr double HeadOnSine = 0.1, Lift = 0.04, AwayCosine = 0.05, CornerCosine = 0.94, SnapTangent = 0.47;
constexpr double RelaxSeconds = 0.4, StallSeconds = 0.45, IdleResetSeconds = 0.5, CandidateSeconds = 1.2;
constexpr double ShortFraction = 0.5, ProbeFraction = 0.9, MatchCosine = 0.96, CellSlackMetres = 0.12;
constexpr double StallMetres = 0.08, StillMetres = 0.05, ConfirmMetres = 0.15;
constexpr double MinimumBaseMetres = 0.08, ReaimMetres = 0.25, ProbeBaseMetres = 0.3, RoughBaseMetres = 0.12;
constexpr double MinimumLeadScale = 0.4;
constexpr std::size_t RememberedRequests = 8;

constexpr std::string_view ModeNames[] = {"Idle", "Probe", "Slide", "HeadOn"};
constexpr std::string_view KindNames[] = {"Normal", "Probe", "Relax", "Stall"};

// A quarter turn to the left: (1, 0) becomes (0, 1).
Plan Across(Plan v) { return {-v.y, v.x}; }

Plan Rotate(Plan v, double degrees) {
  return v * std::cos(glm::radians(degrees)) + Across(v) * std::sin(glm::radians(degrees));
}

Plan SnapAxis(Plan v) { return std::abs(v.x) >= std::abs(v.y) ? Plan(glm::sign(v.x), 0) : Plan(0, glm::sign(v.y)); }

}  // namespace

std::string JoystickGeoSlide::State() const {
  if (mode == Mode::Idle || mode == Mode::Probe) return std::string(ModeNames[int(mode)]);
  return Format(Culture::Invariant(), "{0} tangent=({1:F2},{2:F2}) normal=({3:F2},{4:F2}) bias={5:F0}",
                ModeNames[int(mode)], tangent.x, tangent.y, normal.x, normal.y, bias);
}

// Requests of the former generation still take up their answers but no longer give a verdict. The
// patience of WatchStall starts again too.
void JoystickGeoSlide::NewPlan(double now) {
  ++generation;
  generationSince = now;
}

// The sent requests are kept, because their answers are still to come and must be counted off.
void JoystickGeoSlide::Forget(double now) {
  mode = Mode::Idle;
  candidate = stall = std::nullopt;
  corner.reset();
  forced = false;
  bias = 0;
  nextKind = Kind::Normal;
  NewPlan(now);
}

void JoystickGeoSlide::Sent(Plan heading, double length, double now) {
  if (length <= StillMetres) return;
  if (sent.size() == RememberedRequests) sent.erase(sent.begin());
  sent.push_back({heading, length, now, nextKind, generation});
}

Plan JoystickGeoSlide::Steer(Plan wish, double now) {
  lastWish = wish;
  nextKind = Kind::Normal;
  // On the first call the gap is zero. After a pause of more than half a second the wall is no
  // longer assumed to be there.
  if (now - std::exchange(lastSteer, now).value_or(now) > IdleResetSeconds) Forget(now);
  if (mode == Mode::Idle) return wish;
  if (mode == Mode::Probe) {
    nextKind = Kind::Probe;
    // The first probe goes 40 degrees to the left; a remembered probe point means that it has
    // failed, so the other side is tried.
    return Rotate(first, probePoint ? -ProbeDegrees : ProbeDegrees);
  }

  // After getting stuck in a corner the wish is passed on unchanged until it turns by about 20
  // degrees.
  if (corner && glm::dot(wish, *corner) > CornerCosine) return wish;
  if (std::exchange(corner, std::nullopt)) bias = 0;
  const double away = glm::dot(wish, normal);
  if (away > AwayCosine) {
    Forget(now);
    return wish;
  }
  // Takes out the part that points into the wall: with normal (0, -1) and wish (0.6, 0.8), away is
  // -0.8 and along is (0.6, 0).
  const Plan along = wish - away * normal;
  const bool headOn = glm::length(along) < HeadOnSine;
  // When forced, a probe has already found a way past, so even a wish straight at the wall goes on
  // along the tangent.
  mode = headOn && !forced ? Mode::HeadOn : Mode::Slide;
  if (mode == Mode::HeadOn) return wish;
  // Occasionally a request in the player's own direction checks whether the wall has ended.
  if (now - relaxSent >= RelaxSeconds) {
    relaxSent = now;
    // Each check also takes back one step of bias, so that the path can come closer to the wall
    // again.
    bias = std::max(0.0, bias - BiasStepDegrees);
    nextKind = Kind::Relax;
    return wish;
  }
  // The lift keeps the heading slightly off the wall even without bias. With 20 degrees of bias it
  // has 0.94 parts along the wall and 0.38 away from it before normalizing.
  return glm::normalize((headOn ? tangent : glm::normalize(along)) * std::cos(glm::radians(bias)) +
                        normal * (std::sin(glm::radians(bias)) + Lift));
}

// True when the body has not moved for so long that the last request counts as refused.
bool JoystickGeoSlide::WatchStall(double now, const Report& report) {
  if (!stall || glm::distance(stall->point, report.body) > StallMetres) stall = {report.body, now};
  // Waits longer on a slow connection: a round trip of 0.2 s makes it 0.65 s. The plan must be
  // that old as well, so that a new heading gets its chance.
  const double patience = StallSeconds + report.roundTrip;
  if (now - stall->since < patience || now - generationSince < patience || sent.empty()) return false;
  stall->since = now;
  Request request = sent.back();
  sent.clear();
  // A stall needs no second refusal in IdleRefused. Probe and Relax keep their kind, since Verdict
  // treats them differently.
  if (request.kind == Kind::Normal) request.kind = Kind::Stall;
  Verdict(false, report.position, request, now);
  return true;
}

void JoystickGeoSlide::Observe(double now, const Report& report) {
  // The growth of the revision is the number of new routes; the first report yields zero, having
  // nothing to compare with.
  const std::int64_t answers = std::int64_t(report.routeRevision) -
                               std::exchange(knownRevision, report.routeRevision).value_or(report.routeRevision);
  if (WatchStall(now, report) || answers < 1 || sent.empty()) return;
  // Only the last of the new routes is known; each of the others has answered one request.
  sent.erase(sent.begin(), sent.begin() + std::min<std::int64_t>(answers, std::ssize(sent)) - 1);

  const Plan route = report.destination - report.position;
  const bool moving = report.moving && glm::length(route) >= StillMetres;
  // A standing body matches the oldest request left. A route must lead forward along the heading
  // and stay within 0.12 m of its line or about 16 degrees of its direction.
  const auto answered = std::ranges::find_if(sent, [&](const Request& request) {
    const double ahead = glm::dot(route, request.heading), aside = std::abs(glm::dot(route, Across(request.heading)));
    return !moving || (ahead > 0 && (aside <= CellSlackMetres || ahead >= MatchCosine * glm::length(route)));
  });
  if (answered == sent.end()) {
    // An answer that fits no request shortens the lead, from 1 to 0.5 and then to the floor of
    // 0.4; open ways raise it again by half each time.
    leadScale = std::max(MinimumLeadScale, leadScale * 0.5);
    sent.erase(sent.begin());
    return;
  }
  const Request request = *answered;
  // Requests before the matching one go too, since later answers cannot belong to them.
  sent.erase(sent.begin(), answered + 1);
  if (request.generation != generation) return;
  // A normal request of 2 m is open if the route covers 1 m of it; a probe must reach 1.8 m, as
  // its result decides the side.
  const double wanted = request.length * (request.kind == Kind::Probe ? ProbeFraction : ShortFraction);
  const bool open = moving && glm::dot(route, request.heading) >= wanted;
  if (open) leadScale = std::min(1.0, leadScale * 1.5);
  Verdict(open, moving ? report.destination : report.position, request, now);
}

void JoystickGeoSlide::Verdict(bool open, Plan point, const Request& request, double now) {
  if (trace) {
    trace(Format(
        Culture::Invariant(),
        "verdict t={0:F2} mode={1} kind={2} open={3} point=({4:F2},{5:F2}) heading=({6:F2},{7:F2}) sentAt={8:F2}", now,
        ModeNames[int(mode)], KindNames[int(request.kind)], open, point.x, point.y, request.heading.x,
        request.heading.y, request.time));
  }
  switch (mode) {
    case Mode::Idle:
      if (!open) IdleRefused(point, request, now);
      return;
    case Mode::Probe:
      if (request.kind != Kind::Probe) return;
      forced = open;
      // The side that let the probe through becomes the direction of the slide, at a right angle
      // to the refused heading.
      return open ? EnterSliding(probePoint ? -Across(first) : Across(first), point, now) : ProbeFailed(point, now);
    case Mode::Slide:
      if (!open) return SlideRefused(point, request, now);
      if (request.kind == Kind::Relax) Reset();
      return;
    case Mode::HeadOn:
      if (open) Reset();
      return;
  }
}

// A single short route may be a coincidence, so a second one that leads no farther is required.
void JoystickGeoSlide::IdleRefused(Plan point, const Request& request, double now) {
  const std::optional<Mark> before = std::exchange(candidate, Mark{point, now});
  // Confirmed if the second short route comes within 1.2 s and gains less than 0.15 m along the
  // heading. Otherwise it only becomes the new candidate.
  const bool confirmed = before && now - before->since <= CandidateSeconds &&
                         glm::dot(point - before->point, request.heading) < ConfirmMetres;
  if (!confirmed && request.kind != Kind::Stall) return;
  mode = Mode::Probe;
  candidate.reset();
  probePoint.reset();
  first = request.heading;
  firstPoint = point;
  forced = false;
  ++stops;
  NewPlan(now);
}

// Finds the line of the wall from two points at which the server has stopped the player.
void JoystickGeoSlide::ProbeFailed(Plan point, double now) {
  Plan way = point - firstPoint;
  // The points of the two probes may lie far enough apart even if the last one is too close to the
  // first stop.
  if (glm::length(way) < ProbeBaseMetres && probePoint) way = point - *probePoint;
  if (glm::length(way) >= ProbeBaseMetres) return EnterSliding(way, point, now);
  // Remembering the point makes Steer probe the other side, and the new plan silences the
  // remaining probes of this one.
  if (!probePoint) {
    probePoint = point;
    return NewPlan(now);
  }
  // Both probes have failed close by, so the longest base has to do. Under 0.12 m it says nothing,
  // and the axis nearest to the left of the first heading is used; otherwise a direction within
  // about 25 degrees of an axis is snapped to it, as (0.2, 0.08) to (1, 0).
  way = std::max(point - firstPoint, *probePoint - firstPoint,
                 [](Plan a, Plan b) { return glm::length(a) < glm::length(b); });
  const Plan size = glm::abs(way);
  if (glm::length(way) < RoughBaseMetres)
    way = SnapAxis(Across(first));
  else if (std::min(size.x, size.y) < SnapTangent * std::max(size.x, size.y))
    way = SnapAxis(way);
  EnterSliding(way, point, now);
}

void JoystickGeoSlide::SlideRefused(Plan point, const Request& request, double now) {
  const bool relaxed = request.kind == Kind::Relax;
  // Two stops far enough apart give a new line for the wall; a relaxed request, which leans into
  // it, needs the longer base.
  if (const Plan way = point - lastPoint; glm::length(way) >= (relaxed ? ReaimMetres : MinimumBaseMetres)) {
    const Plan oldNormal = normal;
    // The signs are kept from the old line, so that neither the direction of the slide nor the
    // side of the wall flips.
    SetLine(glm::dot(way, tangent) < 0 ? -way : way, request.heading);
    if (glm::dot(oldNormal, normal) < 0) normal = -normal;
    forced = false;
    bias = 0;
    lastPoint = point;
  } else if (relaxed) {
    // The wall is merely still there, so the plan and its bias stay.
    return;
  } else if (bias < MaxBiasDegrees) {
    // Leans away by 20, 40 and then 60 degrees; a further refusal counts as a corner.
    bias += BiasStepDegrees;
  } else {
    corner = lastWish;
    mode = Mode::HeadOn;
  }
  ++stops;
  NewPlan(now);
}

void JoystickGeoSlide::SetLine(Plan along, Plan refused) {
  tangent = glm::normalize(along);
  // The normal points to the player's side: along (1, 0) with refused heading (0.6, 0.8) gives (0,
  // -1).
  normal = glm::dot(Across(tangent), refused) > 0 ? -Across(tangent) : Across(tangent);
}

void JoystickGeoSlide::EnterSliding(Plan along, Plan point, double now) {
  SetLine(along, first);
  mode = Mode::Slide;
  bias = 0;
  // Puts off the first check for the end of the wall by 0.4 s.
  relaxSent = now;
  lastPoint = point;
  NewPlan(now);
}

}  // namespace orvessa
