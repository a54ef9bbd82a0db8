#include "sandbox/world/route.h"

#include <algorithm>

#include "runtime/numbers.h"
#include "sample_game/footing.h"
#include "sample_game/terrain.h"

namespace orvessa::sandbox {
namespace {

constexpr int SwimDepth = 30;
// Almost down to this depth, a client shows a swimmer walking on the bed, and sends goals that lie on it.
constexpr int Shallows = 110;
constexpr double SampleStep = 24, LongestLeg = 1200, MostOffGround = 20;
constexpr int AboveEverything = 100'000;

// Returns the height of the surface where the water is too deep to wade, else nothing.
std::optional<double> DeepWater(WorldPosition place, double floor) {
  const std::optional<double> surface = sample::WaterZ(place.x, place.y);
  return surface && floor < *surface - SwimDepth ? surface : std::nullopt;
}

}  // namespace

WorldPosition Footing(WorldPosition place, int swimZ) {
  const double floor = sample::FloorZ(place.x, place.y, place.z);
  place.z = RoundTo<int>(Clamp(swimZ, floor, DeepWater(place, floor).value_or(floor)));
  return place;
}

WorldPosition FootingAt(int x, int y) { return Footing({x, y, AboveEverything}, AboveEverything); }

bool IsSwimming(WorldPosition place) {
  return place.z <= sample::WaterLevel && DeepWater(place, sample::FloorZ(place.x, place.y, place.z));
}

WorldPosition EndOfWay(WorldPosition from, WorldPosition goal) {
  const sample::Point end = sample::WalkTowards({from.x, from.y, from.z}, {goal.x, goal.y, goal.z});
  // An actor that wades into the water goes on at the surface. Further out it may dive.
  const bool wades = sample::FloorZ(from.x, from.y, from.z) > sample::WaterLevel - Shallows;
  const bool stays = wades || goal.z > sample::WaterLevel - SwimDepth;
  return Footing({end.x, end.y, end.z}, stays ? std::max(goal.z, sample::WaterLevel) : goal.z);
}

std::optional<WorldPosition> PlaceToPass(WorldPosition from, WorldPosition goal) {
  constexpr double Beyond = 40, LeastGain = 30, Near = 2;
  const WorldPosition stop = EndOfWay(from, goal);
  const double left = HorizontalDistance(stop, goal);
  if (left < LeastGain) return std::nullopt;
  const double x = (goal.x - stop.x) / left, y = (goal.y - stop.y) / left;
  for (const double aside : {60, -60, 110, -110, 160, -160}) {
    const WorldPosition place{RoundTo<int>(stop.x + x * Beyond - y * aside),
                              RoundTo<int>(stop.y + y * Beyond + x * aside), goal.z};
    const WorldPosition beside = EndOfWay(from, place);
    if (HorizontalDistance(beside, place) <= Near &&
        HorizontalDistance(EndOfWay(beside, goal), goal) <= left - LeastGain)
      return beside;
  }
  return std::nullopt;
}

WorldPosition EndOfWalk(WorldPosition from, WorldPosition goal) {
  while (const std::optional<WorldPosition> turn = PlaceToPass(from, goal)) from = *turn;
  return EndOfWay(from, goal);
}

WorldPosition EndOfLeg(WorldPosition from, WorldPosition end) {
  const double way = HorizontalDistance(from, end);
  const bool swims = IsSwimming(from);
  // The slopes between which a line passes near every point so far.
  double lowest = -INFINITY, highest = INFINITY;
  WorldPosition last = from;
  for (double along = SampleStep;; along += SampleStep) {
    if (along >= way) along = way;
    const WorldPosition line = along < way ? PointBetween(from, end, along, way) : end;
    const WorldPosition next = along < way ? Footing({line.x, line.y, last.z}, line.z) : end;
    const double rise = next.z - from.z;
    if (last != from && (rise < lowest * along || rise > highest * along)) return last;
    if (along == way || along >= LongestLeg || IsSwimming(next) != swims) return next;
    lowest = std::max(lowest, (rise - MostOffGround) / along);
    highest = std::min(highest, (rise + MostOffGround) / along);
    last = next;
  }
}

}  // namespace orvessa::sandbox
