#include "engine/collision/triangle.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace engine {
namespace {

// Uses doubles, because a ball of centimetres is swept along triangles of many metres, kilometres from the origin.
using Exact = glm::dvec3;
using Corners = std::array<Exact, 3>;

// A point on the edge between two triangles must belong to one of them, whatever the rounding.
constexpr double EdgeSlack = 1e-9;
// Share of its radius within which a ball overlaps a triangle. A ball that a sweep has stopped at a wall touches it
// only to the precision of a float, which is no overlap.
constexpr double RestingShare = 0.999;

Corners Around(const Triangle& triangle, Vec3 origin) {
  return {Exact(triangle.a) - Exact(origin), Exact(triangle.b) - Exact(origin), Exact(triangle.c) - Exact(origin)};
}

Exact Across(const Corners& corners) { return glm::cross(corners[1] - corners[0], corners[2] - corners[0]); }

// True when the point lies above or below the triangle.
bool Covers(const Corners& corners, Exact across, Exact point) {
  const double slack = -EdgeSlack * glm::dot(across, across);
  for (int i = 0; i < 3; ++i) {
    if (glm::dot(glm::cross(corners[(i + 1) % 3] - corners[i], point - corners[i]), across) < slack) return false;
  }
  return slack < 0;
}

Exact NearestOnEdge(Exact from, Exact to, Exact point) {
  const Exact edge = to - from;
  const double squared = glm::dot(edge, edge);
  return squared > 0 ? from + edge * std::clamp(glm::dot(point - from, edge) / squared, 0.0, 1.0) : from;
}

Exact Nearest(const Corners& corners, Exact point) {
  const Exact across = Across(corners);
  if (Covers(corners, across, point)) {
    return point - across * (glm::dot(point - corners[0], across) / glm::dot(across, across));
  }
  Exact nearest = corners[0];
  for (int i = 0; i < 3; ++i) {
    const Exact candidate = NearestOnEdge(corners[i], corners[(i + 1) % 3], point);
    if (glm::dot(candidate - point, candidate - point) < glm::dot(nearest - point, nearest - point))
      nearest = candidate;
  }
  return nearest;
}

// Returns the time at which a point that starts at the origin and approaches `target` first comes within `radius` of
// it.
std::optional<double> Approach(Exact target, Exact velocity, double radius) {
  const double speed = glm::dot(velocity, velocity), towards = glm::dot(target, velocity);
  const double root = towards * towards - speed * (glm::dot(target, target) - radius * radius);
  if (towards <= 0 || root < 0) return {};
  return std::max((towards - std::sqrt(root)) / speed, 0.0);
}

std::optional<double> ApproachFace(const Corners& corners, Exact direction, double radius) {
  const Exact across = Across(corners);
  const double height = glm::dot(corners[0], across), closing = glm::dot(direction, across);
  if (closing == 0 || height * closing < 0) return {};
  const double travel =
      std::max(std::abs(height) - (radius > 0 ? radius * glm::length(across) : 0), 0.0) / std::abs(closing);
  return Covers(corners, across, direction * travel) ? std::optional(travel) : std::nullopt;
}

std::optional<double> ApproachEdge(Exact from, Exact to, Exact direction, double radius) {
  const Exact edge = to - from;
  const double squared = glm::dot(edge, edge);
  if (squared == 0) return {};
  const auto sideways = [&](Exact v) { return v - edge * (glm::dot(v, edge) / squared); };
  const std::optional<double> travel = Approach(sideways(from), sideways(direction), radius);
  const double along = travel ? glm::dot(direction * *travel - from, edge) : -1;
  return along >= 0 && along <= squared ? travel : std::nullopt;
}

}  // namespace

std::optional<Contact> Triangle::Cast(const Ray& ray, float distance) const {
  const Corners corners = Around(*this, ray.origin);
  const Exact direction = ray.direction;
  const std::optional<double> travel = ApproachFace(corners, direction, 0);
  if (!travel || *travel > distance) return {};
  const Exact normal = glm::normalize(Across(corners));
  return Contact{Exact(ray.origin) + direction * *travel, glm::dot(normal, direction) > 0 ? -normal : normal,
                 float(*travel)};
}

std::optional<Contact> Triangle::Sweep(const Ray& path, float radius, float distance) const {
  if (radius == 0) return Cast(path, distance);
  const Corners corners = Around(*this, path.origin);
  const Exact direction = path.direction;
  std::optional<double> travel = ApproachFace(corners, direction, radius);
  if (!travel) {
    for (int i = 0; i < 3; ++i) {
      for (const auto other : {ApproachEdge(corners[i], corners[(i + 1) % 3], direction, radius),
                               Approach(corners[i], direction, radius)}) {
        if (other && (!travel || *other < *travel)) travel = other;
      }
    }
  }
  if (!travel || *travel > distance || glm::length(Nearest(corners, Exact(0))) < radius * RestingShare) return {};
  const Exact center = direction * *travel, point = Nearest(corners, center);
  return Contact{Exact(path.origin) + point, glm::normalize(center - point), float(*travel)};
}

bool Triangle::Touches(Vec3 center, float radius) const {
  return glm::length(Nearest(Around(*this, center), Exact(0))) <= radius;
}

}  // namespace engine
