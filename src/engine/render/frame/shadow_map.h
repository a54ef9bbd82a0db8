#pragma once

#include <array>

#include "engine/render/gpu/shader_code.h"

namespace engine {

class Camera;
class Gpu;

// The shadow map for the part of the world that a camera sees.
class ShadowMap {
 public:
  explicit ShadowMap(Gpu& gpu) : gpu(gpu) {}
  ~ShadowMap() { Free(); }

  void Fit(const Camera& camera, Quat sun, float distance, int size);
  bool Reaches(const Bounds& caster) const;  // its shadow may fall into that part
  void Include(const Bounds& caster);        // at any distance towards the sun

  Mat4 Begin();  // gives the sun's view and projection
  void End();
  void Describe(ViewValues& view, float strength) const;
  void Free();

 private:
  Mat4 ViewProjection() const;
  void Allocate();

  Gpu& gpu;
  Quat rotation;
  Vec3 center{0};
  float radius = 0, distance = 0, towardsSun = 0;
  std::array<Plane, 5> planes;  // open towards the sun
  int size = 0, allocatedSize = 0;
  unsigned texture = 0, frame = 0;
};

}  // namespace engine
