/*
 * Holds a point or a step in doubles. The operators build their results through the checking
 * constructor, so a sum or product that overflows to infinity throws as well. The fields are
 * public, and a value written to them directly is not checked.
 */
#pragma once

#include <cmath>

#include "engine/math.h"
#include "runtime/errors.h"
#include "settings/base.h"

namespace orvessa {

// Point in the engine's space in double precision, for accumulating small steps. The constructor throws RangeError
// unless it is finite.
struct MotionPoint {
  MotionPoint() = default;
  MotionPoint(double x, double y, double z) : x(x), y(y), z(z) {
    if (!std::isfinite(x) || !std::isfinite(y) || !std::isfinite(z))
      throw RangeError("Finite presentation coordinates required", "x");
  }

  double Length() const { return std::sqrt(x * x + y * y + z * z); }
  double HorizontalLength() const { return std::sqrt(x * x + z * z); }

  friend MotionPoint operator+(const MotionPoint& a, const MotionPoint& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
  friend MotionPoint operator-(const MotionPoint& a, const MotionPoint& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
  friend MotionPoint operator*(const MotionPoint& a, double factor) {
    return {a.x * factor, a.y * factor, a.z * factor};
  }
  // Compares exactly, without a tolerance: 0.1 + 0.2 differs from 0.3.
  bool operator==(const MotionPoint&) const = default;

  double x = 0, y = 0, z = 0;
};

inline MotionPoint MotionPointFor(Vec3 position) { return {position.x, position.y, position.z}; }
// Near 4096 a float moves in steps of about 0.0005, so small movements should be summed before
// this conversion.
inline Vec3 EnginePoint(const MotionPoint& point) { return {float(point.x), float(point.y), float(point.z)}; }

}  // namespace orvessa
