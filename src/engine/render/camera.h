#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "engine/math.h"
#include "engine/render/render_texture.h"
#include "engine/scene/component.h"

namespace engine {

struct Surroundings;

// A camera that looks along its object's +z, and draws in every frame in which it runs. Pixels are those of its target,
// or of the real screen whatever the render scale.
class Camera : public Component {
 public:
  Vec3 ToScreen(Vec3 world) const;       // pixels, and metres in front of the camera: 0 or less is behind
  Ray ThroughScreen(Vec2 pixels) const;  // rays begin on the near plane
  Ray ThroughView(Vec2 fraction) const;
  Mat4 WorldToCamera() const;  // camera space looks along -z; the scale of the object does not count
  Mat4 Projection() const;
  std::array<Plane, 6> Frustum() const;  // left, right, bottom, top, near, far; the normals point inwards
  Vec2 PixelSize() const;
  Vec2 HalfSizeAt(float distance) const;  // half the size of the visible area at that distance, in metres
  bool DrawsOnScreen() const { return !target.WasSet(); }

  Component* CloneTo(SceneObject& target, const CloneMap& map) const override;
  void OnEnable() final;
  void OnDisable() final;

  float fieldOfView = 60, nearPlane = 0.3f, farPlane = 1000;  // the angle is vertical
  std::optional<float> halfHeight;  // set: without perspective, this many metres above and below the middle
  std::optional<float> aspect;      // nothing: that of its target
  std::uint32_t layers = ~0u;
  int order = 0;              // cameras with a target draw first, then by order
  Ref<RenderTexture> target;  // never set: the screen. Destroyed: the camera does not draw
  std::optional<Vec4> clear;  // nothing: the sky
  // Light, fog and sky of its own, without shadows. Nothing: those of the drawing.
  std::shared_ptr<const Surroundings> surroundings;
  bool shadows = true;
  bool picture = true;  // the picture settings apply, on the screen only

 private:
  friend class Stage;
  int stageIndex = -1;
};

bool IsInside(std::span<const Plane> frustum, const Bounds& box);  // also when the box is only partly inside
Mat4 ViewFrom(Vec3 position, Quat rotation);                       // world to the space of a camera that stands so

}  // namespace engine
