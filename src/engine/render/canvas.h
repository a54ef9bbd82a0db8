#pragma once

#include <optional>

#include "engine/math.h"
#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "engine/render/render_texture.h"

namespace engine {

// Draws into a render texture at once. Its destructor restores the previous target.
class Canvas {
 public:
  Canvas(RenderTexture& target, std::optional<Vec4> clear);  // no `clear`: the contents stay
  ~Canvas();
  Canvas(const Canvas&) = delete;
  Canvas& operator=(const Canvas&) = delete;

  // `to`: pixels from the top left; `from`: u and v. What shrinks is averaged.
  void Picture(const Texture& source, Rect to, Rect from = {0, 0, 1, 1}, Vec4 tint = Vec4(1));
  void Draw(const Mesh& mesh, const Material& material, const Mat4& toClip, int part = 0);

  bool blends = true;  // false: `Picture` replaces what is there, alpha included

 private:
  void Average(const Texture& source, Rect to, Rect from, Vec4 tint, Vec2 taps);

  Ref<RenderTexture> target, earlier;
  bool earlierWasAsShown = false;
};

}  // namespace engine
