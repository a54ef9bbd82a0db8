/*
 * Converts between the world, the camera's view and the pixels of its target. HalfSizeAt hides
 * whether the camera has perspective; the projection, the rays, the screen positions and the
 * frustum all take their widths from it. Position and rotation are read from the owner at each
 * call, so nothing here goes stale when the object moves.
 */
#include "engine/render/camera.h"

#include <glm/ext/matrix_clip_space.hpp>

#include "engine/device/device_facts.h"
#include "engine/render/frame/stage.h"
#include "engine/scene/scene_object.h"

namespace engine {

Mat4 ViewFrom(Vec3 position, Quat rotation) {
  Mat4 view = glm::mat4_cast(glm::conjugate(rotation));
  // The translation is the position turned into camera space and negated. It must be set before
  // the loop, which flips z in all four columns because the object looks along +z.
  view[3] = Vec4(-MoveVector(view, position), 1);
  for (int column = 0; column < 4; ++column) view[column].z = -view[column].z;
  return view;
}

bool IsInside(std::span<const Plane> frustum, const Bounds& box) {
  // The absolute normal gives the box's reach towards the inside. Only a box wholly behind one
  // plane is rejected, so one that lies outside near a corner can still pass.
  for (const Plane& plane : frustum)
    if (glm::dot(plane.normal, box.center) + plane.distance + glm::dot(glm::abs(plane.normal), box.extents) < 0)
      return false;
  return true;
}

Vec2 Camera::PixelSize() const {
  if (const RenderTexture* texture = target.Get()) return {texture->Width(), texture->Height()};
  const DeviceFacts& facts = Stage::Current().facts;
  return {facts.width, facts.height};
}

Vec2 Camera::HalfSizeAt(float distance) const {
  // With 60 degrees and 10 metres this is 10 * tan(30°), about 5.77 metres.
  const float half = halfHeight ? *halfHeight : distance * std::tan(glm::radians(fieldOfView) / 2);
  const Vec2 pixels = PixelSize();
  return {half * aspect.value_or(pixels.x / pixels.y), half};
}

Mat4 Camera::WorldToCamera() const { return ViewFrom(Owner().Position(), Owner().Rotation()); }

Mat4 Camera::Projection() const {
  const Vec2 half = HalfSizeAt(nearPlane);
  return halfHeight ? glm::orthoRH_NO(-half.x, half.x, -half.y, half.y, nearPlane, farPlane)
                    : glm::frustumRH_NO(-half.x, half.x, -half.y, half.y, nearPlane, farPlane);
}

Vec3 Camera::ToScreen(Vec3 world) const {
  const Vec3 local = glm::conjugate(Owner().Rotation()) * (world - Owner().Position());
  // With perspective the half size at distance 0 is 0 too, and the division below would have no
  // result.
  if (local.z == 0 && !halfHeight) return Vec3(0);
  return {(Vec2(local) / HalfSizeAt(local.z) + 1.0f) / 2.0f * PixelSize(), local.z};
}

Ray Camera::ThroughScreen(Vec2 pixels) const { return ThroughView(pixels / PixelSize()); }

Ray Camera::ThroughView(Vec2 fraction) const {
  const Vec2 side = fraction * 2.0f - 1.0f;
  const Vec3 along = halfHeight ? Vec3(0, 0, 1) : glm::normalize(Vec3(side * HalfSizeAt(1), 1));
  const Quat rotation = Owner().Rotation();
  return {Owner().Position() + rotation * Vec3(side * HalfSizeAt(nearPlane), nearPlane), rotation * along};
}

std::array<Plane, 6> Camera::Frustum() const {
  // With perspective atEye is 0 and the side planes meet at the eye; without it slope is 0 and
  // they are parallel.
  const Vec2 atEye = HalfSizeAt(0), slope = HalfSizeAt(1) - atEye;
  const Vec3 position = Owner().Position();
  const Quat rotation = Owner().Rotation();
  const auto plane = [&](Vec3 inwards, Vec3 through) {
    const Vec3 normal = rotation * glm::normalize(inwards);
    return Plane{normal, -glm::dot(normal, position + rotation * through)};
  };
  return {plane({1, 0, slope.x}, {-atEye.x, 0, 0}), plane({-1, 0, slope.x}, {atEye.x, 0, 0}),
          plane({0, 1, slope.y}, {0, -atEye.y, 0}), plane({0, -1, slope.y}, {0, atEye.y, 0}),
          plane({0, 0, 1}, {0, 0, nearPlane}),      plane({0, 0, -1}, {0, 0, farPlane})};
}

Component* Camera::CloneTo(SceneObject& object, const CloneMap&) const {
  auto& copy = object.Add<Camera>();
  copy.fieldOfView = fieldOfView;
  copy.nearPlane = nearPlane;
  copy.farPlane = farPlane;
  copy.halfHeight = halfHeight;
  copy.aspect = aspect;
  copy.layers = layers;
  copy.order = order;
  copy.target = target;
  copy.clear = clear;
  copy.surroundings = surroundings;
  copy.shadows = shadows;
  copy.picture = picture;
  return &copy;
}

void Camera::OnEnable() { Stage::Enter(Stage::Current().cameras, *this); }
void Camera::OnDisable() { Stage::Leave(Stage::Current().cameras, *this); }

}  // namespace engine
