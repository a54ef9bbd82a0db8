#pragma once

#include "engine/render/material.h"
#include "engine/render/mesh.h"

namespace engine {

class Camera;
class DrawList;
class FramePainter;

enum class PassPoint {
  BeforeCamera,  // on its cleared target
  AfterCamera,
  Screen,  // on the finished picture, sharp and in screen colours
};
constexpr int NamePlateOrder = 0, PanelOrder = 100, GuiOrder = 200;  // of the Screen passes

// Draws at once, for the functions added with Drawing::AddPass.
class Pass {
 public:
  // Without a camera `place` leads to clip space.
  void Draw(const Mesh& mesh, const Material& material, const Mat4& place, int part = 0);
  void Draw(const DrawList& list);  // in pixels from the top left corner

  const Camera* camera;  // nothing on the screen
  int width, height;

 private:
  friend class FramePainter;
  Pass(FramePainter& painter, const Camera* camera, int width, int height)
      : camera(camera), width(width), height(height), painter(painter) {}
  FramePainter& painter;
};

}  // namespace engine
