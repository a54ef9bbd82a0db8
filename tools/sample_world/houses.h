#pragma once

#include "modelling/shape.h"

namespace modelling {

struct HousePlan {
  float width = 7, depth = 7.5f;
  int floors = 2;
  uint32_t wall = 0xd9c7a6, roof = 0x8e4b3b;
  /// The share of its windows with a light behind them.
  float lit = 0.33f;
  uint32_t seed = 1;
};

/// A timber-framed house on a stone foot, with door and gable towards +z.
Shape House(const HousePlan& plan);

}  // namespace modelling
