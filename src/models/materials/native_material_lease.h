#pragma once

#include <map>
#include <vector>

#include "models/materials/native_engine_material.h"
#include "models/materials/native_material_attachment.h"

namespace orvessa {

// How a stage's texture is sampled.
struct NativeTextureSampling {
  bool linear;  // for textures without colours
  Wrap wrapU, wrapV;
  Filter filter;
  int anisotropy;

  void Validate() const;  // ArgumentError
};

// A native material with the textures that it draws, and its place on a renderer. Main thread.
class NativeMaterialLease {
 public:
  // Fetches the textures from a release. `sampling` has one entry for each stage that the program samples.
  static Task<std::unique_ptr<NativeMaterialLease>> Create(std::shared_ptr<MaterialContentSession> session,
                                                           Snapshot<NativeMaterialBinding> source, Ref<Mesh> streams,
                                                           NativeShaderInputs inputs,
                                                           std::map<int, NativeTextureSampling> sampling,
                                                           MaterialContentSession::Progress progress,
                                                           CancelToken token);
  NativeMaterialLease(Owned<Material> material, std::vector<Owned<Texture>> textures, Ref<Mesh> streams);
  ~NativeMaterialLease() { Dispose(); }

  engine::Material& Material() const;
  int TextureCount() const { return static_cast<int>(textures.size()); }
  void Attach(Renderer& renderer, int materialSlot);
  // Restores the renderer's earlier material and frees everything. Afterwards the other calls throw.
  void Dispose();

 private:
  Owned<engine::Material> material;
  std::vector<Owned<Texture>> textures;
  NativeMaterialAttachment attachment;
};

}  // namespace orvessa
