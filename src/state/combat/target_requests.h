#pragma once

#include <cstdint>

#include "state/world/world_position.h"

namespace orvessa {

// `origin` is where the own character stands. The target changes only when the server confirms it.
struct TargetRequests {
  static Bytes Select(std::int32_t objectId, WorldPosition origin, bool shift);
  static Bytes Attack(std::int32_t objectId, WorldPosition origin, bool shift);
  // Selects the target. Unlike Select, does not act on a target that is already selected.
  static Bytes SelectOnly(std::int32_t objectId);
  static Bytes ClearTarget();
  static Bytes CancelAction();
};

}  // namespace orvessa
