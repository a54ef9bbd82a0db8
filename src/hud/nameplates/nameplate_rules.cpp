#include "hud/nameplates/nameplate_rules.h"

#include <algorithm>

namespace orvessa {
namespace {

using engine::Vec3;

// Shares of the body's height.
constexpr float BodyRadius = 0.11f, HeadRadius = 0.07f, NeckHeight = 0.8f;
constexpr float ShortestLine = 0.01f, NearestBody = 0.05f;  // metres

float Clamp01(float value) { return std::clamp(value, 0.f, 1.f); }

// Returns the shares along two segments at which these are closest to each other. Neither may be a point.
std::pair<float, float> ClosestOnSegments(Vec3 p, Vec3 d1, Vec3 q, Vec3 d2) {
  const Vec3 w = p - q;
  const float a = glm::dot(d1, d1), e = glm::dot(d2, d2), b = glm::dot(d1, d2);
  const float c = glm::dot(d1, w), f = glm::dot(d2, w), n = a * e - b * b;
  const float t = n > 1e-8f ? Clamp01((b * f - c * e) / n) : 0;
  const float s = (f + b * t) / e;
  if (s < 0) return {Clamp01(-c / a), 0};
  if (s > 1) return {Clamp01((b - c) / a), 1};
  return {t, s};
}

bool Encloses(const NameplateOccluder& body, Vec3 eye) {
  const float radius = BodyRadius * body.height;
  const Vec3 way = eye - body.foot;
  return std::hypot(way.x, way.z) < 1.5f * radius && way.y > -radius && way.y < body.height + radius;
}

}  // namespace

bool NameplateBehindActor(std::span<const NameplateOccluder> bodies, Vec3 eye, Vec3 anchor, int ownerId) {
  const Vec3 line = anchor - eye;
  const float length = glm::length(line);
  if (length < ShortestLine) return false;
  return std::ranges::any_of(bodies, [&](const NameplateOccluder& body) {
    // Quick test seen from above: nearly all bodies stand well beside the line.
    const float aside = line.x * (body.foot.z - eye.z) - line.z * (body.foot.x - eye.x);
    if (std::abs(aside) > BodyRadius * body.height * length || body.id == ownerId || Encloses(body, eye)) return false;
    const Vec3 up(0, body.height, 0);
    const auto [t, s] = ClosestOnSegments(eye, line, body.foot, up);
    if (t >= 1 || length * t < NearestBody) return false;
    return glm::distance(eye + t * line, body.foot + s * up) < body.height * (s < NeckHeight ? BodyRadius : HeadRadius);
  });
}

}  // namespace orvessa
