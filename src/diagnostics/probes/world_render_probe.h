#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/render/renderer.h"
#include "settings/base.h"

namespace engine {
class Scene;
}

namespace orvessa {

// For developers: what the GPU spends its draws and triangles on, by shader, and how the picture fares without some.
class WorldRenderProbe {
 public:
  explicit WorldRenderProbe(const Scene& scene) : scene(scene) {}

  // The totals, and the shaders with the most triangles.
  std::string Describe(int top) const;
  // Hides what has this piece in its own name or a shader's; "lod": what has levels of detail; "clear" brings all back.
  // Gives how many renderers changed.
  int Hide(std::string_view token);

 private:
  const Scene& scene;
  std::vector<Ref<MeshRenderer>> hidden;
};

}  // namespace orvessa
