#pragma once

#include <string>
#include <vector>

#include "modelling/shape.h"
#include "modelling/skeleton.h"

namespace modelling {

/// Names are plain words: they go into the file as they are.
struct Model {
  std::string name;
  Shape shape;
  /// Empty for what does not move.
  Skeleton skeleton;
  std::vector<Clip> clips;
  /// A PNG file, for the facets that are textured.
  std::string texture;
};

/// The bytes of a glTF 2.0 binary file: one mesh with a primitive for each kind of surface, mirrored into glTF's
/// right-handed space, so that importing gives back what was modelled.
std::string WriteGlb(const Model& model);

}  // namespace modelling
