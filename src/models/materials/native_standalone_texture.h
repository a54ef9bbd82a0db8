#pragma once

#include "engine/render/material.h"
#include "models/material_graphs/native_model_material.h"
#include "models/materials/native_shader_inputs.h"

namespace orvessa {

// Draws a material that consists of a single texture. Main thread.
struct NativeStandaloneTexture {
  static constexpr const char* ShaderResource = "NativeStandaloneTexture";

  static Owned<Material> Create(const NativeModelMaterialBinding& binding, Ref<Texture> image,
                                const NativeShaderState& state);
};

}  // namespace orvessa
