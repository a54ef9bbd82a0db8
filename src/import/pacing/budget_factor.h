#pragma once

#include <algorithm>
#include <cmath>

namespace orvessa {

// What the player's choice of streaming may do to a budget of a frame.
inline double UsableBudgetFactor(double factor) { return std::isfinite(factor) ? std::clamp(factor, 0.25, 4.0) : 1; }

}  // namespace orvessa
