#pragma once

#include <optional>

#include "engine/math.h"

namespace engine {

/// Where a ray or ball has hit something. The normal faces the side that it came from.
struct Contact {
  Vec3 point{}, normal{};
  float distance = 0;
};

/// A two-sided triangle without a collision margin.
struct Triangle {
  Vec3 a, b, c;

  std::optional<Contact> Cast(const Ray& ray, float distance) const;
  /// `distance` is the travel of the ball's centre. Nothing when the ball overlaps the triangle at its start.
  std::optional<Contact> Sweep(const Ray& path, float radius, float distance) const;
  bool Touches(Vec3 center, float radius) const;
};

}  // namespace engine
