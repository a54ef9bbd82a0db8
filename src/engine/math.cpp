/*
 * Does the arithmetic behind colours, rotations, boxes, rays, smoothed motion and the change
 * between poses and matrices. The functions that build a rotation from directions pass them
 * through Unit first, which turns a vector that is too short into exact zero, so they can compare
 * with zero and fall back instead of dividing by almost nothing. PoseOf takes apart what Place
 * builds and leaves the rotation to LookAlong and TurnFromTo.
 */
#include "engine/math.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <limits>

#include "runtime/text.h"

namespace engine {
namespace {

constexpr float ShortestLength = 1e-5f;
// Compared with a squared distance, so points less than about 1e-5 apart count as the same.
constexpr float SamePointSquared = 9.99999944e-11f;
constexpr float ShortestFollowTime = 1e-4f;

// The sRGB curve is straight near black and a power above that: 0.5 becomes about 0.214.
// ScreenChannel is its inverse.
float LinearChannel(float c) { return c <= 0.04045f ? c / 12.92f : std::pow((c + 0.055f) / 1.055f, 2.4f); }
float ScreenChannel(float c) { return c <= 0.0031308f ? c * 12.92f : 1.055f * std::pow(c, 1 / 2.4f) - 0.055f; }

struct NamedColor {
  std::string_view name, digits;
};
constexpr NamedColor NamedColors[] = {
    {"aqua", "00ffff"},  {"black", "000000"},   {"blue", "0000ff"},     {"brown", "a52a2a"},
    {"cyan", "00ffff"},  {"fuchsia", "ff00ff"}, {"gray", "808080"},     {"green", "008000"},
    {"grey", "808080"},  {"lime", "00ff00"},    {"magenta", "ff00ff"},  {"maroon", "800000"},
    {"navy", "000080"},  {"olive", "808000"},   {"orange", "ffa500"},   {"purple", "800080"},
    {"red", "ff0000"},   {"silver", "c0c0c0"},  {"teal", "008080"},     {"transparent", "0000"},
    {"white", "ffffff"}, {"yellow", "ffff00"},  {"darkblue", "00008b"}, {"lightblue", "add8e6"},
};

std::optional<Color> ColorOfDigits(std::string_view digits) {
  const std::size_t size = digits.size();
  if (size != 3 && size != 4 && size != 6 && size != 8) return {};
  const std::size_t width = size <= 4 ? 1 : 2;
  // Alpha starts at 1, so the forms with three channels come out opaque.
  std::array<float, 4> channels{0, 0, 0, 1};
  for (std::size_t i = 0; i < size / width; ++i) {
    const char* first = digits.data() + i * width;
    unsigned value = 0;
    // from_chars stops at the first character that is no hexadecimal digit, so "1g" ends early and
    // the whole colour is refused.
    if (std::from_chars(first, first + width, value, 16).ptr != first + width) return {};
    // A single digit counts as if it were doubled: 8 gives 8/15, the same as 88, which is 136/255.
    channels[i] = float(value) / (width == 1 ? 15 : 255);
  }
  return Color{channels[0], channels[1], channels[2], channels[3]};
}

float FullCircle(double radians) {
  // Keeps a rounding error below zero from becoming 359.9999.
  constexpr double Noise = 1e-4;
  const double degrees = glm::degrees(radians);
  return float(degrees < -Noise ? degrees + 360 : std::max(degrees, 0.0));
}

Vec3 AnyPerpendicular(Vec3 unit) {
  // The cross product shrinks to nothing when both vectors are parallel, so a vector close to the
  // z axis is crossed with x instead.
  return glm::normalize(glm::cross(unit, std::abs(unit.z) < 0.9f ? Vec3(0, 0, 1) : Vec3(1, 0, 0)));
}

template <class V>
V FollowAny(V from, V target, V& velocity, float time, float seconds) {
  // The exact solution of a critically damped spring, which is why the step length does not change
  // the path. From 0 to 10 at rest, with time 1 and seconds 0.5: rate 2, offset -10, drift -10,
  // decay 0.368, so the result is 10 - 20 * 0.368 = 2.64 and the velocity 7.36.
  const float rate = 2 / std::max(time, ShortestFollowTime);
  const V offset = from - target;
  const V drift = (velocity + rate * offset) * seconds;
  const float decay = std::exp(-rate * seconds);
  velocity = (velocity - rate * drift) * decay;
  return target + (offset + drift) * decay;
}

}  // namespace

// A default box is the single point at the origin, which therefore stays inside as points are
// added.
void Bounds::Add(Vec3 point) { *this = Between(glm::min(Min(), point), glm::max(Max(), point)); }

void Bounds::Add(const Bounds& other) { *this = Between(glm::min(Min(), other.Min()), glm::max(Max(), other.Max())); }

bool Bounds::Contains(Vec3 point) const { return glm::all(glm::lessThanEqual(glm::abs(point - center), extents)); }

Bounds Bounds::Under(const Mat4& place) const {
  // Absolute values make the three turned half-axes add up whatever their signs. A quarter turn
  // about y takes extents (1, 2, 3) to (3, 2, 1).
  const Vec4 reach = glm::abs(place[0]) * extents.x + glm::abs(place[1]) * extents.y + glm::abs(place[2]) * extents.z;
  return {MovePoint(place, center), Vec3(reach)};
}

Vec4 ToLinear(Color color) { return {LinearChannel(color.r), LinearChannel(color.g), LinearChannel(color.b), color.a}; }

Color ToScreen(Vec4 linear) {
  return {ScreenChannel(linear.r), ScreenChannel(linear.g), ScreenChannel(linear.b), linear.a};
}

Color FromHsv(float hue, float saturation, float value) {
  const float sector = (hue - std::floor(hue)) * 6;
  const auto channel = [&](float shift) {
    // For hue 1/3 the sector is 2, and k is 1 for red, 5 for green and 3 for blue. The clamp gives
    // 1, 0 and 1, so green keeps the full value and the others lose the saturated share.
    const float k = std::fmod(shift + sector, 6.f);
    return value * (1 - saturation * std::clamp(std::min(k, 4 - k), 0.f, 1.f));
  };
  return {channel(5), channel(3), channel(1)};
}

std::optional<Color> ParseColor(std::string_view text) {
  if (text.starts_with('#')) return ColorOfDigits(text.substr(1));
  for (const NamedColor& named : NamedColors) {
    if (runtime::EqualsNoCase(named.name, text)) return ColorOfDigits(named.digits);
  }
  return {};
}

Quat Turn(Vec3 degrees) {
  const Vec3 radians = glm::radians(degrees);
  return glm::angleAxis(radians.y, Vec3(0, 1, 0)) * glm::angleAxis(radians.x, Vec3(1, 0, 0)) *
         glm::angleAxis(radians.z, Vec3(0, 0, 1));
}

Vec3 Angles(Quat rotation) {
  const glm::dmat3 m = glm::mat3_cast(glm::normalize(glm::dquat(rotation)));
  // The horizontal length of the turned z axis. As it is not negative, pitch stays within 90
  // degrees of level: Turn({100, 0, 0}) comes back as pitch 80 with yaw and roll 180.
  const double level = std::hypot(m[2].x, m[2].z);
  const float pitch = FullCircle(std::atan2(-m[2].y, level));
  // Straight up or down, yaw and roll turn about the same axis: all of it counts as yaw.
  if (level < 1e-4) return {pitch, FullCircle(std::atan2(-m[0].z, m[0].x)), 0};
  return {pitch, FullCircle(std::atan2(m[2].x, m[2].z)), FullCircle(std::atan2(m[0].y, m[1].y))};
}

Quat TurnAbout(Vec3 axis, float degrees) {
  const Vec3 unit = Unit(axis);
  // With GLM_FORCE_CTOR_INIT, Quat() is the identity, so a zero axis turns nothing.
  return unit == Vec3(0) ? Quat() : glm::angleAxis(glm::radians(degrees), unit);
}

Quat LookAlong(Vec3 forward, Vec3 up) {
  const Vec3 z = Unit(forward);
  const Vec3 x = Unit(glm::cross(Unit(up), z));
  // There is no sideways axis when `up` is zero or parallel to `forward`, or `forward` is zero.
  // Roll is then left to the shortest turn.
  if (x == Vec3(0)) return TurnFromTo({0, 0, 1}, z);
  return glm::normalize(glm::quat_cast(Mat3(x, glm::cross(z, x), z)));
}

Quat TurnFromTo(Vec3 from, Vec3 to) {
  const Vec3 a = Unit(from), b = Unit(to);
  if (a == Vec3(0) || b == Vec3(0)) return {};
  const Vec3 halfway = Unit(a + b);
  // Opposite directions have no halfway vector. A zero w makes a half turn, and any axis at right
  // angles to `a` will do.
  if (halfway == Vec3(0)) return Quat(0, AnyPerpendicular(a));
  // The angle from `a` to the halfway vector is half the turn, as a quaternion needs: x to y gives
  // w and z of 0.707.
  return glm::normalize(Quat(glm::dot(a, halfway), glm::cross(a, halfway)));
}

Vec3 Unit(Vec3 v) {
  const float length = glm::length(v);
  return length > ShortestLength ? v / length : Vec3(0);
}

bool SamePoint(Vec3 a, Vec3 b) { return glm::dot(a - b, a - b) < SamePointSquared; }

std::optional<float> Meets(const Ray& ray, const Bounds& box) {
  if (!IsFinite(ray.origin) || !IsFinite(ray.direction)) return {};
  const Vec3 low = box.Min() - ray.origin, high = box.Max() - ray.origin;
  float enter = 0, leave = std::numeric_limits<float>::infinity();
  for (int axis = 0; axis < 3; ++axis) {
    const float direction = ray.direction[axis];
    // Dividing by zero could give 0 / 0 here. A ray parallel to these two faces misses unless it
    // starts between them.
    if (direction == 0) {
      if (low[axis] > 0 || high[axis] < 0) return {};
      continue;
    }
    const float a = low[axis] / direction, b = high[axis] / direction;
    // The ray is inside the box where its spans on all axes overlap. From x = -5 along +x, a box
    // from -1 to 1 gives 4 and 6, so it enters at 4. As `enter` starts at 0, a box behind the ray
    // leaves before it enters.
    enter = std::max(enter, std::min(a, b));
    leave = std::min(leave, std::max(a, b));
  }
  return enter <= leave ? std::optional(enter) : std::nullopt;
}

float Follow(float from, float target, float& velocity, float time, float seconds) {
  return FollowAny(from, target, velocity, time, seconds);
}

Vec3 Follow(Vec3 from, Vec3 target, Vec3& velocity, float time, float seconds) {
  return FollowAny(from, target, velocity, time, seconds);
}

Mat4 Place(const Pose& pose) {
  const Quat q = pose.rotation;
  // Dividing by the squared length keeps a rotation that has drifted from scaling anything.
  const float squared = glm::dot(q, q);
  // A zero quaternion gets 0 and so acts as no rotation.
  const float s = squared > std::numeric_limits<float>::min() ? 2 / squared : 0;
  const float xx = q.x * q.x * s, yy = q.y * q.y * s, zz = q.z * q.z * s;
  const float xy = q.x * q.y * s, xz = q.x * q.z * s, yz = q.y * q.z * s;
  const float wx = q.w * q.x * s, wy = q.w * q.y * s, wz = q.w * q.z * s;
  return {Vec4(1 - yy - zz, xy + wz, xz - wy, 0) * pose.scale.x, Vec4(xy - wz, 1 - xx - zz, yz + wx, 0) * pose.scale.y,
          Vec4(xz + wy, yz - wx, 1 - xx - yy, 0) * pose.scale.z, Vec4(pose.position, 1)};
}

Pose PoseOf(const Mat4& matrix) {
  Mat3 axes(matrix);
  Vec3 scale(glm::length(axes[0]), glm::length(axes[1]), glm::length(axes[2]));
  // A matrix does not tell which axis was mirrored, so x takes the sign. A scale of (1, -1, 1)
  // comes back as (-1, 1, 1) with a half turn about z.
  if (glm::determinant(axes) < 0) scale.x = -scale.x;
  for (int i = 0; i < 3; ++i) {
    if (scale[i] != 0) axes[i] /= scale[i];
  }
  // An axis that is scaled to nothing follows from the other two.
  for (int i = 0; i < 3; ++i) {
    // The cyclic order x, y, z gives the missing axis the right sign. With two axes missing the
    // product is zero, and the choice below falls back to the one that is left.
    if (scale[i] == 0) axes[i] = glm::cross(axes[(i + 1) % 3], axes[(i + 2) % 3]);
  }
  const Quat rotation = axes[2] != Vec3(0)   ? LookAlong(axes[2], axes[1])
                        : axes[1] != Vec3(0) ? TurnFromTo({0, 1, 0}, axes[1])
                                             : TurnFromTo({1, 0, 0}, axes[0]);
  return {Vec3(matrix[3]), rotation, scale};
}

// Zero times a number is zero, unless the number is infinite or no number: one comparison answers for all.
bool IsFinite(Vec3 v) { return v.x * 0 + v.y * 0 + v.z * 0 == 0; }

bool IsFinite(const Pose& pose) {
  const Quat q = pose.rotation;
  return IsFinite(pose.position * 0.f + pose.scale * 0.f + Vec3(q.x, q.y, q.z) * 0.f + q.w * 0);
}

}  // namespace engine
