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

// Shows developers how the GPU's draws and triangles are distributed among the shaders, and how the picture looks
// without some of them.
class WorldRenderProbe {
 public:
  explicit WorldRenderProbe(const Scene& scene) : scene(scene) {}

  // Returns the totals, and the shaders with the most triangles.
  std::string Describe(int top) const;
  // Hides the renderers whose own name or shader contains `token`; "lod" hides those with levels of detail, "clear"
  // shows all again. Returns the number of changed renderers.
  int Hide(std::string_view token);

 private:
  const Scene& scene;
  std::vector<Ref<MeshRenderer>> hidden;
};

}  // namespace orvessa
