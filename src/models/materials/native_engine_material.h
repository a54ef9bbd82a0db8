#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "models/material_graphs/material_content_session.h"
#include "models/materials/native_shader_inputs.h"

namespace orvessa {

struct NativeShaderTexture {
  Snapshot<MaterialNodeLocation> source;
  Ref<Texture> image;
};

// Draws a captured material with the shader that was written for its native program. Shaders are found by the hash of
// the program's source: "HASH-Color" is the resource, "Hidden/OrvessaNative/HASH/Color" its name. Main thread.
struct NativeEngineMaterial {
  // `textures` must be exactly those that the program samples, by stage. NotSupportedError when there is no such
  // shader.
  static Owned<Material> Create(const NativeMaterialBinding& source, const Mesh* streams,
                                const NativeShaderInputs& inputs, const std::map<int, NativeShaderTexture>& textures);
  static PropertyId TextureProperty(int stage);
};

// The textures that a program samples, in the order of its stages.
struct NativeShaderTexturePlan {
  // Throws NotSupportedError when a texture is a cube or procedural.
  static std::vector<Snapshot<MaterialNodeLocation>> Sources(const NativeMaterialBinding& program);
  // Brings their files into the cache.
  static Task<std::vector<MaterialTextureRecord>> Prepare(std::shared_ptr<MaterialContentSession> session,
                                                          Snapshot<NativeMaterialBinding> program,
                                                          MaterialContentSession::Progress progress, CancelToken token);
};

// Errors for a stage whose texture is unavailable, and for a cut-out material without a threshold.
NotSupportedError NativeImageProviderUnavailable(const NativeStageBinding& stage);
NotSupportedError NativeRasterStateUnavailable(const MaterialNodeLocation& source);

}  // namespace orvessa
