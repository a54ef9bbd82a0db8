#pragma once

#include <map>
#include <memory>
#include <span>
#include <string>

#include "engine/gltf/material_maker.h"
#include "settings/base.h"

namespace orvessa {

// The importer's shaders, as the materials in one resource folder hold them. The folder is checked once for each
// engine; an import then gets exactly the shader that its file asks for, or an InvalidOperationError. Main thread.
struct RuntimeShaderResources {
  static constexpr std::string_view ResourcePath = "RuntimeMaterials";
  using ShaderTable = std::map<std::string, Ref<Shader>, std::less<>>;

  // Called at the start. An invalid folder is logged, and makes later imports fail.
  static void Initialize();
  static ShaderTable ValidateBank(std::span<Material* const> materials);
  static Shader& RequireShader(std::string_view name);
  static std::shared_ptr<gltf::MaterialMaker> CreateMaterialGenerator();
};

}  // namespace orvessa
