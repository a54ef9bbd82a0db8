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
  /// `material` is None for the standard material, which primitives without one get.
  virtual Owned<Material> Make(const Document& document, int material);
  /// Returns one of the shaders in names.h, or MetallicRoughness if that one is missing. NotFoundError without either.
  virtual Shader& FindShader(std::string_view name);
};

}  // namespace engine::gltf
