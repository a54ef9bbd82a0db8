#pragma once

#include "models/material_graphs/material_graph.h"

namespace orvessa {

// The only supported form of blended, cut-out material with a reflection in old models. Any other form is a
// NotSupportedError, damaged data a DataError.
struct LegacySurfaceBinding {
  explicit LegacySurfaceBinding(const MaterialGraph& graph);

  MaterialNode diffuse, opacity, mask, reflection;  // textures
  int alphaReference = 0;                           // 0 to 255
  int blendMode = 0;
  bool twoSided = false;
};

}  // namespace orvessa
