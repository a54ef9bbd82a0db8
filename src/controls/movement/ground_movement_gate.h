#pragma once

#include <optional>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

// Closed while the ground under the player, or before him, is not loaded.
struct GroundMovementGate {
  static constexpr double WaitTimeoutSeconds = 15;

  // Returns false if the gate is already closed; its time and floor are kept then.
  bool Block(double now, std::optional<Vec3> floor) {
    if (blockedAt) return false;
    blockedAt = now;
    requiredFloor = floor;
    return true;
  }
  void Resume() { *this = {.epoch = epoch}; }
  void Reset() { *this = {.epoch = epoch + 1}; }
  // Call when the required floor will never be loaded.
  void CancelUnavailableFloor() {
    requiredFloor.reset();
    ++epoch;
  }

  bool Blocked() const { return blockedAt.has_value(); }
  bool TimedOut(double now) const { return blockedAt && now - *blockedAt >= WaitTimeoutSeconds; }

  std::int64_t epoch = 0;  // a retry that began in an earlier epoch has no effect
  std::optional<double> blockedAt;
  std::optional<Vec3> requiredFloor;  // nullopt: only the ground under the player is required
};

}  // namespace orvessa
