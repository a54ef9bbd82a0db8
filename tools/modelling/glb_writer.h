// glTF 2.0 binary files, mirrored into glTF's right-handed space, so that importing gives back what was modelled.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "modelling/scene.h"

namespace modelling {

/// Gives the address of a picture that stays outside the file. Asked once for each, in the order of the file's images.
using ImageNamer = std::function<std::string(const std::shared_ptr<const Raster>&)>;

/// Without `nameImage` the pictures are in the file, as PNG: for built-in models. JobFolder writes delivered ones.
std::string WriteGlb(const Scene& scene, const ImageNamer& nameImage = {});

/// One mesh in the colours of its vertices.
struct Model {
  std::string name;
  Shape shape;
  /// Empty for what does not move.
  Skeleton skeleton;
  std::vector<Clip> clips;
  /// For the facets that are textured.
  std::shared_ptr<const Raster> texture;
};

/// Writes a primitive for each kind of surface.
std::string WriteGlb(const Model& model);

}  // namespace modelling
