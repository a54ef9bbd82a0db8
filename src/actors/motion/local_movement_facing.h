#pragma once

#include <cmath>
#include <cstdint>
#include <optional>

namespace orvessa {

// Keeps the own character facing the way it walked: the heading that the server sends with its stop is ignored. `actor`
// is an object id.
class LocalMovementFacing {
 public:
  static bool HasHorizontalStep(double x, double z) {
    const double squared = x * x + z * z;
    return std::isfinite(squared) && squared > 1e-6;
  }

  void Moved(int actor) {
    mover = actor;
    retainedRevision.reset();
  }
  // Whether this heading will be ignored.
  bool Stopped(int actor, std::int32_t headingRevision) {
    if (actor == mover) retainedRevision = headingRevision;
    return actor == mover;
  }
  void NewRoute(int actor) {
    if (actor == mover) retainedRevision.reset();
  }
  bool ApplyHeading(int actor, std::int32_t headingRevision) const {
    return actor != mover || headingRevision != retainedRevision;
  }
  void Reset() { *this = {}; }

 private:
  std::optional<int> mover;
  std::optional<std::int32_t> retainedRevision;
};

}  // namespace orvessa
