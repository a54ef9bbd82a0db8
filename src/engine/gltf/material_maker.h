#pragma once

#include <string_view>

#include "engine/gltf/document.h"
#include "engine/render/material.h"

namespace engine::gltf {

/// Turns what a file says about a surface into a material. The import then sets the textures, with their `_ST`,
/// `_Rotation` and `_Set`.
class MaterialMaker {
 public:
  virtual ~MaterialMaker() = default;
  /// None: the standard material, for primitives that name none.
  virtual Owned<Material> Make(const Document& document, int material);
  /// One of those in names.h. MetallicRoughness stands in for one that is missing; without it: NotFoundError.
  virtual Shader& FindShader(std::string_view name);
};

}  // namespace engine::gltf
