#pragma once

#include <optional>
#include <vector>

#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

inline std::vector<Renderer*> RenderersBelow(const SceneObject& root) {
  std::vector<Renderer*> renderers;
  root.Collect(renderers, Include::Everything);
  return renderers;
}

// Returns the bounds of everything that is drawn below `root`; a cubic metre if there is nothing.
inline Bounds BoundsOf(const SceneObject& root) {
  std::optional<Bounds> all;
  for (const Renderer* renderer : RenderersBelow(root)) {
    if (!all) all = renderer->WorldBounds();
    all->Add(renderer->WorldBounds());
  }
  return all.value_or(Bounds{root.Position(), Vec3(0.5f)});
}

}  // namespace orvessa
