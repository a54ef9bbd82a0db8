#pragma once

#include <optional>
#include <string>

#include "models/material_graphs/material_graph_catalog.h"

namespace orvessa {

// The only supported form of armour material: a shader whose colour blends a texture with a second, moving one under a
// mask, two-sided and cut out. Any other form is a NotSupportedError, damaged data a DataError.
class ArmorCombinerBinding {
 public:
  using Location = Snapshot<MaterialNodeLocation>;

  ArmorCombinerBinding(const MaterialGraphCatalog& catalog, const MaterialNodeLocation& root);

  Location root, first, second, mask;
  Location opacity, specularityMask, reflection;  // may be none
  bool specularUsesPanner = false;                // the specular part moves with the second texture
  bool twoSided = true, alphaTest = true;
  int alphaReference = 0;  // 0 to 255
  int colorOperation = 0, alphaOperation = 0;
  int pitch = 0, yaw = 0, roll = 0;  // direction in which the second texture moves
  float panRate = 0;
  std::optional<std::string> nativeMatrixBase64;
  std::optional<int> environmentType, environmentTexCoordSource;
};

}  // namespace orvessa
