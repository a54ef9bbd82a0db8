#pragma once

#include "models/material_graphs/material_graph.h"

namespace orvessa {

// The one shape of blended, cut-out material with a reflection that can be shown of old models. What differs from it in
// anything is refused: NotSupportedError for another shape, DataError for damaged data.
struct LegacySurfaceBinding {
  explicit LegacySurfaceBinding(const MaterialGraph& graph);

  MaterialNode diffuse, opacity, mask, reflection;  // textures
  int alphaReference = 0;                           // of 255
  int blendMode = 0;
  bool twoSided = false;
};

}  // namespace orvessa
