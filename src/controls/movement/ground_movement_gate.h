#pragma once

#include <optional>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

// Closed while the ground under the player, or before him, is not loaded.
struct GroundMovementGate {
  static constexpr double WaitTimeoutSeconds = 15;

  // False when it is closed already: it then keeps its first time and floor.
  bool Block(double now, std::optional<Vec3> floor) {
    if (blockedAt) return false;
    blockedAt = now;
    requiredFloor = floor;
    return true;
  }
  void Resume() { *this = {.epoch = epoch}; }
  void Reset() { *this = {.epoch = epoch + 1}; }
  // The floor that it waits for will never come.
  void CancelUnavailableFloor() {
    requiredFloor.reset();
    ++epoch;
  }

  bool Blocked() const { return blockedAt.has_value(); }
  bool TimedOut(double now) const { return blockedAt && now - *blockedAt >= WaitTimeoutSeconds; }

  std::int64_t epoch = 0;  // a retry that began in another one changes nothing
  std::optional<double> blockedAt;
  std::optional<Vec3> requiredFloor;  // none: only the player's own ground counts
};

}  // namespace orvessa
