/*
 * Compares vectors and matrices within a tolerance, and names the values that differ when a check
 * fails.
 */
#pragma once

#include <gtest/gtest.h>

#include "engine/math.h"

namespace engine {

/// `EXPECT_TRUE(Near(position, {1, 2, 3}))`
inline testing::AssertionResult Near(Vec3 actual, Vec3 expected, float tolerance = 1e-3f) {
  // A NaN makes this comparison false, so it counts as a failure.
  if (glm::length(actual - expected) <= tolerance) return testing::AssertionSuccess();
  return testing::AssertionFailure() << "(" << actual.x << ", " << actual.y << ", " << actual.z << ") is not ("
                                     << expected.x << ", " << expected.y << ", " << expected.z << ")";
}

// Compares x, y and z of each column, so a difference in the bottom row goes unnoticed. The last
// column holds the translation.
inline testing::AssertionResult NearPlace(const Mat4& actual, const Mat4& expected, float tolerance = 1e-3f) {
  for (int i = 0; i < 4; ++i) {
    if (auto column = Near(actual[i], expected[i], tolerance); !column) return column << " in column " << i;
  }
  return testing::AssertionSuccess();
}

}  // namespace engine
