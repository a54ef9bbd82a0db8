// The world is in metres and degrees: x right, y up, z forward, left-handed. Matrices take column vectors.
#pragma once

#ifndef GLM_FORCE_CTOR_INIT
#define GLM_FORCE_CTOR_INIT
#endif

#include <glm/glm.hpp>
#include <glm/gtc/quaternion.hpp>
#include <optional>
#include <string_view>

namespace engine {

using Vec2 = glm::vec2;
using Vec3 = glm::vec3;
using Vec4 = glm::vec4;
using Quat = glm::quat;
using Mat3 = glm::mat3;
using Mat4 = glm::mat4;

struct Pose {
  Vec3 position{0};
  Quat rotation{};
  Vec3 scale{1};

  bool operator==(const Pose&) const = default;
};

/// A box along the axes. `extents` is half its size.
struct Bounds {
  Vec3 center{}, extents{};

  static Bounds Between(Vec3 min, Vec3 max) { return {(min + max) * 0.5f, (max - min) * 0.5f}; }
  Vec3 Min() const { return center - extents; }
  Vec3 Max() const { return center + extents; }
  void Add(Vec3 point);
  void Add(const Bounds& other);
  /// Grows the box on every side.
  void Grow(float metres) { extents += metres; }
  bool Contains(Vec3 point) const;
  /// The box around this one after `place` has moved it.
  Bounds Under(const Mat4& place) const;

  bool operator==(const Bounds&) const = default;
};

/// y runs down in panels and pictures, and up on the screen.
struct Rect {
  float x = 0, y = 0, width = 0, height = 0;

  Vec2 Position() const { return {x, y}; }
  Vec2 Size() const { return {width, height}; }
  Vec2 Center() const { return {x + width / 2, y + height / 2}; }
  float MaxX() const { return x + width; }
  float MaxY() const { return y + height; }
  bool IsEmpty() const { return !(width > 0 && height > 0); }
  /// The edges at x and y belong to it, the opposite ones do not.
  bool Contains(Vec2 point) const { return point.x >= x && point.y >= y && point.x < MaxX() && point.y < MaxY(); }
  bool Overlaps(const Rect& other) const {
    return x < other.MaxX() && other.x < MaxX() && y < other.MaxY() && other.y < MaxY();
  }

  bool operator==(const Rect&) const = default;
};

/// Inside is where dot(normal, point) + distance >= 0.
struct Plane {
  Vec3 normal{};
  float distance = 0;
};

/// The direction has length 1.
struct Ray {
  Vec3 origin{}, direction{};

  Vec3 At(float distance) const { return origin + direction * distance; }
};

/// The numbers that a screen shows (sRGB), not multiplied by alpha.
struct Color {
  float r = 0, g = 0, b = 0, a = 1;

  bool operator==(const Color&) const = default;
};

Vec4 ToLinear(Color color);
Color ToScreen(Vec4 linear);
/// All three from 0 to 1; the hue wraps around.
Color FromHsv(float hue, float saturation, float value);
/// #rgb, #rgba, #rrggbb, #rrggbbaa, or one of the basic colour names of the web.
std::optional<Color> ParseColor(std::string_view text);

/// A rotation about z, then x, then y.
Quat Turn(Vec3 degrees);
/// The inverse of Turn; each angle from 0 to 360.
Vec3 Angles(Quat rotation);
Quat TurnAbout(Vec3 axis, float degrees);
/// Takes +z to `forward`. No turn for a zero vector.
Quat LookAlong(Vec3 forward, Vec3 up = {0, 1, 0});
/// The shortest rotation from one direction to another; the identity when one of them is a zero vector.
Quat TurnFromTo(Vec3 from, Vec3 to);
/// `v` with length 1, or zero when `v` is 1e-5 or shorter.
Vec3 Unit(Vec3 v);
bool SamePoint(Vec3 a, Vec3 b);
/// The distance at which the ray enters the box; 0 from inside.
std::optional<float> Meets(const Ray& ray, const Bounds& box);

/// A critically damped step towards `target`. One long step and many short ones end at the same place.
float Follow(float from, float target, float& velocity, float time, float seconds);
Vec3 Follow(Vec3 from, Vec3 target, Vec3& velocity, float time, float seconds);

Mat4 Place(const Pose& pose);
/// The inverse of Place. A mirror shows as a negative scale in x; shear is lost.
Pose PoseOf(const Mat4& matrix);

inline Vec3 MovePoint(const Mat4& place, Vec3 point) {
  return Vec3(place[0] * point.x + place[1] * point.y + place[2] * point.z + place[3]);
}
inline Vec3 MoveVector(const Mat4& place, Vec3 vector) {
  return Vec3(place[0] * vector.x + place[1] * vector.y + place[2] * vector.z);
}

bool IsFinite(Vec3 v);
bool IsFinite(const Pose& pose);

}  // namespace engine
