/*
 * Creates a native material together with its textures and keeps them alive while a renderer uses
 * them. Create checks device, inputs and sampling, then fetches the files, loads one texture per
 * sampled stage and builds the material from them. The finished lease owns material and textures,
 * while its attachment only refers to the material. Disposal therefore has to take the material
 * off the renderer before freeing it.
 */
#include "models/materials/native_material_lease.h"

#include <algorithm>

#include "engine/device/device.h"
#include "engine/engine.h"
#include "models/materials/material_texture_loader.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

// Demands exactly one entry per sampled stage: the loop finds missing ones, and the count at the
// end finds surplus ones.
void CheckSampling(const NativeMaterialBinding& source, const std::map<int, NativeTextureSampling>& sampling) {
  std::size_t sampled = 0;
  for (const NativeStageBinding& stage : source.stages) {
    if (!stage.sampled) continue;
    const auto found = sampling.find(stage.stage);
    Demand(found != sampling.end(), "Explicit native stage sampling required");
    found->second.Validate();
    ++sampled;
  }
  Demand(sampled == sampling.size(), "Unrelated native sampling stage");
}

}  // namespace

void NativeTextureSampling::Validate() const {
  constexpr int MostAnisotropy = 16;
  if (anisotropy < 0 || anisotropy > MostAnisotropy)
    throw ArgumentError("Explicit valid native texture sampling required");
}

Task<std::unique_ptr<NativeMaterialLease>> NativeMaterialLease::Create(std::shared_ptr<MaterialContentSession> session,
                                                                       Snapshot<NativeMaterialBinding> source,
                                                                       Ref<Mesh> streams, NativeShaderInputs inputs,
                                                                       std::map<int, NativeTextureSampling> sampling,
                                                                       MaterialContentSession::Progress progress,
                                                                       CancelToken token) {
  token.ThrowIfCancelled();
  if (!session) throw NullArgumentError("session");
  const std::set<TextureFormat>& formats = Engine::Current().device.facts.textures;
  // This and the following checks come before the first wait, so unusable requests download
  // nothing.
  MaterialTextureCompatibility::Require(session->TextureEncoding(), formats.contains(TextureFormat::Astc6x6),
                                        formats.contains(TextureFormat::Etc2Rgba8));
  inputs.Validate(*source, streams.Get());
  const std::vector<Snapshot<MaterialNodeLocation>> locations = NativeShaderTexturePlan::Sources(*source);
  CheckSampling(*source, sampling);
  const std::vector<MaterialTextureRecord> records =
      co_await NativeShaderTexturePlan::Prepare(session, source, progress, token);

  std::vector<Owned<Texture>> owned;
  std::map<int, NativeShaderTexture> textures;
  for (const auto& [stage, wanted] : sampling) {
    token.ThrowIfCancelled();
    // `sampling` runs by ascending stage number, whereas `records` and `locations` follow the
    // program's list, so that list must ascend too. Otherwise the identity check in
    // NativeEngineMaterial::Create refuses the textures.
    const std::size_t k = owned.size();  // `owned` has the order of the stages
    owned.push_back(
        co_await MaterialTextureLoader::Load(session->CacheRoot(), records[k], wanted.linear, wanted.wrapU, token));
    // Replaces the sampling from Load, which is trilinear, uses wrapU in both directions and takes
    // its anisotropy from the graphics settings.
    owned.back()->SetSampling({wanted.filter, wanted.wrapU, wanted.wrapV, wanted.anisotropy});
    textures[stage] = {locations[k], owned.back()};
  }
  token.ThrowIfCancelled();
  // The "_ST" values set below hold scale and then offset. They turn v into 1 - v, so 0.25 becomes
  // 0.75.
  Owned<engine::Material> material = NativeEngineMaterial::Create(*source, streams.Get(), inputs, textures);
  // Delivered textures begin with their top row.
  for (const auto& [stage, texture] : textures)
    material->values.Set(PropertyId(NativeEngineMaterial::TextureProperty(stage).Name() + "_ST"), Vec4(1, -1, 0, 1));
  co_return std::make_unique<NativeMaterialLease>(std::move(material), std::move(owned), streams);
}

// The attachment must use the member, because the parameter of the same name has already been
// moved from.
NativeMaterialLease::NativeMaterialLease(Owned<engine::Material> material, std::vector<Owned<Texture>> textures,
                                         Ref<Mesh> streams)
    : material(std::move(material)), textures(std::move(textures)), attachment(this->material, streams) {}

engine::Material& NativeMaterialLease::Material() const {
  if (!material.Get()) throw DisposedError("NativeMaterialLease");
  return *material;
}

void NativeMaterialLease::Attach(Renderer& renderer, int materialSlot) {
  // Called only for its exception after Dispose.
  Material();
  attachment.Attach(renderer, materialSlot);
}

void NativeMaterialLease::Dispose() {
  // Must come first, or the renderer would be left with a freed material. A second call, such as
  // the destructor's after an explicit Dispose, finds nothing attached and nothing to free.
  attachment.Detach();
  material = {};
  textures.clear();
}

}  // namespace orvessa
