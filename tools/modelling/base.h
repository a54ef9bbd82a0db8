// Models are made in the engine's space: metres and degrees, x right, y up, z forward. Colours are linear light.
#pragma once

#ifndef GLM_FORCE_CTOR_INIT
#define GLM_FORCE_CTOR_INIT
#endif

#include <cmath>
#include <cstdint>
#include <glm/glm.hpp>
#include <glm/gtc/quaternion.hpp>
#include <numbers>

namespace modelling {

using Vec2 = glm::vec2;
using Vec3 = glm::vec3;
using Vec4 = glm::vec4;
using Quat = glm::quat;
using Mat4 = glm::mat4;

constexpr float Pi = std::numbers::pi_v<float>;

inline float Mix(float from, float to, float share) { return from + (to - from) * share; }
inline float Saturate(float value) { return glm::clamp(value, 0.0f, 1.0f); }
inline float Square(float value) { return value * value; }

/// 0 at `from`, 1 at `to`, level at both. `to` may be the smaller one.
inline float Ease(float from, float to, float value) {
  const float t = Saturate((value - from) / (to - from));
  return t * t * (3 - 2 * t);
}

/// A sine wave with one period for each whole number.
inline float Wave(float turns) { return std::sin(turns * 2 * Pi); }

/// A rotation about z, then x, then y.
inline Quat Turn(Vec3 degrees) {
  const Vec3 angles = glm::radians(degrees);
  return glm::angleAxis(angles.y, Vec3(0, 1, 0)) * glm::angleAxis(angles.x, Vec3(1, 0, 0)) *
         glm::angleAxis(angles.z, Vec3(0, 0, 1));
}

struct Pose {
  Vec3 position{0};
  Quat rotation{};
  Vec3 scale{1};

  Vec3 operator()(Vec3 point) const { return position + rotation * (point * scale); }
  /// Converts a child's pose to the space of this one's parent. Exact while this scale is uniform.
  Pose operator*(const Pose& child) const {
    return {(*this)(child.position), rotation * child.rotation, scale * child.scale};
  }
};

/// Upright at `position`, turned by `yaw`.
inline Pose At(Vec3 position, float yaw = 0, float size = 1) { return {position, Turn({0, yaw, 0}), Vec3(size)}; }

inline float ToLinear(float shown) {
  return shown <= 0.04045f ? shown / 12.92f : std::pow((shown + 0.055f) / 1.055f, 2.4f);
}
inline float ToShown(float light) {
  return light <= 0.0031308f ? light * 12.92f : 1.055f * std::pow(light, 1 / 2.4f) - 0.055f;
}

/// The linear colour for 0xRRGGBB.
inline Vec3 Rgb(uint32_t shown) {
  return {ToLinear((shown >> 16 & 255) / 255.0f), ToLinear((shown >> 8 & 255) / 255.0f),
          ToLinear((shown & 255) / 255.0f)};
}

/// Bends light that is brighter than a screen below 1, so that flames keep a trace of their colour.
inline Vec3 Tamed(Vec3 light) {
  constexpr float Knee = 0.6f;
  for (int i = 0; i < 3; ++i) {
    if (light[i] > Knee) light[i] = 1 - (1 - Knee) * std::exp((Knee - light[i]) / (1 - Knee));
  }
  return light;
}

/// Random numbers that are the same on every machine, which the standard distributions do not guarantee.
class Dice {
 public:
  explicit Dice(uint32_t seed) : state(seed) {}

  /// From 0 to below 1.
  float operator()() {
    state += 0x9e3779b9;
    state = (state ^ state >> 16) * 0x7feb352d;
    state = (state ^ state >> 15) * 0x846ca68b;
    state ^= state >> 16;
    return float(state >> 8) / (1 << 24);
  }
  float operator()(float from, float to) { return Mix(from, to, (*this)()); }

 private:
  uint32_t state;
};

}  // namespace modelling
