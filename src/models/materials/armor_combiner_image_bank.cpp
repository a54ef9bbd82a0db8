/*
 * Loads captured armour images from a local folder and builds materials from them. Open verifies
 * and parses the index and returns a shared bank; Create and CreateNative then find the image of
 * each layer by the identity of its source node, load it and set up a material. Both go through
 * LoadImage, which collects the textures of one material in a map by hash. That map, or the
 * textures from it, is handed over with the finished material.
 */
#include "models/materials/armor_combiner_image_bank.h"

#include <algorithm>

#include "content/local/local_asset_reader.h"
#include "content/trust/sha256_digest.h"
#include "engine/engine.h"
#include "engine/render/shader_source.h"
#include "engine/resources.h"
#include "runtime/json.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::int64_t MaxIndex = 2 * Mebibyte;
constexpr std::size_t MaxImages = 1024;
constexpr int LastMip = 16;

// The path must follow from the image's hash, so an index cannot name a file elsewhere. The
// smaller side is tested against 1 and the larger against the limit, which covers both sides with
// two comparisons.
bool IsSound(const CapturedImage& image) {
  return IsHash(image.sourceSha256) && IsHash(image.serializedSha256) && IsHash(image.sha256) &&
         image.exportIndex >= 1 && !image.package.empty() && !image.object.empty() &&
         std::min(image.width, image.height) >= 1 &&
         std::max(image.width, image.height) <= CapturedImage::LargestSide && image.sourceMip >= 0 &&
         image.sourceMip <= LastMip && image.bytes >= 1 && image.bytes <= CapturedImage::MaxBytes &&
         image.path == Concat("images/", image.sha256, ".png");
}

}  // namespace

// The parameters are taken by value because the coroutine still uses them after it was suspended
// for reading.
Task<ArmorCombinerImageBank::Bank> ArmorCombinerImageBank::Open(std::string root, std::string hash, CancelToken token) {
  if (!IsHash(hash)) throw ArgumentError("Pinned armor image index required");
  const Bytes index = co_await LocalAssetReader::Read(root, "manifest.json", MaxIndex, false, token);
  // The length passed is that of the bytes just read, so it is the pinned hash that decides. This
  // has to come before parsing, so that only the expected index is interpreted.
  VerifyBytes(index, DeliveredFile::Of(hash, std::ssize(index)));
  co_return std::make_shared<const ArmorCombinerImageBank>(root, FromJson<CapturedImageSet>(AsText(index)));
}

ArmorCombinerImageBank::ArmorCombinerImageBank(std::string root, const CapturedImageSet& manifest)
    : root(std::move(root)) {
  // Only sets marked as not ready for rendering are accepted, as this bank serves inspection.
  Demand(manifest.schemaVersion == 1 && !manifest.renderReady && !manifest.textures.empty() &&
             manifest.textures.size() <= MaxImages,
         "Inspection armor image bank identity/readiness");
  // An image is entered only after it was found sound. A second image for the same package, source
  // hash and export index is an error and does not replace the first.
  for (const CapturedImage& image : manifest.textures)
    Demand(IsSound(image) &&
               images.emplace(MaterialNodeKey(image.package, image.sourceSha256, image.exportIndex), image).second,
           "Armor layer identity/dimensions/repetition");
}

const CapturedImage& ArmorCombinerImageBank::Find(const MaterialNodeLocation& source) const {
  const MaterialNode& node = source.node;
  const auto found = images.find(MaterialNodeKey(source.package, source.sourceSha256, node.exportIndex));
  // The key finds the entry, but name and serialized hash must agree too, so an image captured
  // from another state of the node is not used.
  Demand(found != images.end() && node.className == MaterialClass::Texture && found->second.object == node.object &&
             found->second.serializedSha256 == node.serializedSha256,
         "Exact armor layer image absent");
  return found->second;
}

// Holding the bank by value keeps the image description alive while the file is read. The map is
// only pointed to, so the caller must keep it until the task ends, as both callers do by awaiting
// it at once.
Task<Ref<Texture>> ArmorCombinerImageBank::LoadImage(Bank bank, Snapshot<MaterialNodeLocation> source,
                                                     ArmorLayerPixelSpace space, OwnedTextures* owned,
                                                     CancelToken token) {
  const CapturedImage& image = bank->Find(*source);
  // Layers with the same image bytes share one texture, even if they come from different nodes.
  // The pixel space is not part of the key, so one map must serve one space only.
  if (const auto loaded = owned->find(image.sha256); loaded != owned->end()) co_return loaded->second;
  const Bytes file =
      co_await LocalAssetReader::ReadVerified(bank->root, {image.path, image.sha256, image.bytes}, token);
  // Reading may have taken a while; this avoids decoding a picture nobody waits for.
  token.ThrowIfCancelled();
  const PictureOptions options{.linear = space == ArmorLayerPixelSpace::Encoded, .levels = false};
  // The entry is made after the last suspension, so no reference into the map is held across one.
  Owned<Texture>& texture = (*owned)[image.sha256];
  texture = CapturedImage::Load(file, image.object, {image.width, image.height}, options,
                                "Armor PNG dimensions/decode differ");
  co_return texture;
}

Task<std::unique_ptr<ArmorCombinerMaterial>> ArmorCombinerImageBank::Create(Bank bank,
                                                                            Snapshot<ArmorCombinerBinding> binding,
                                                                            ArmorLayerPixelSpace space,
                                                                            CancelToken token) {
  constexpr int Queue = 2450;
  if (!binding) throw ArgumentError("Explicit armor binding and pixel space required");
  // Checked before any image is read, so a missing shader costs no loading.
  Shader* shader = Engine::Current().resources.ShaderAt("ArmorCombinerInspection");
  if (!shader || !shader->IsSupported()) throw NotSupportedError("Armor inspection shader unavailable");
  Owned<Material> material = Material::Create(*shader, binding->root->node.object + " [source layers inspection]");
  material->SetQueue(Queue);

  // Missing layers keep the shader's default.
  const std::pair<const char*, ArmorCombinerBinding::Location> layers[] = {{"_First", binding->first},
                                                                           {"_Second", binding->second},
                                                                           {"_BlendMask", binding->mask},
                                                                           {"_Opacity", binding->opacity},
                                                                           {"_SpecMask", binding->specularityMask},
                                                                           {"_Reflection", binding->reflection}};
  // Collects the textures while the layers load one after another. They must live as long as the
  // material that shows them, so both are moved into the result together.
  OwnedTextures owned;
  for (const auto& [property, source] : layers) {
    if (!source) continue;
    const Ref<Texture> image = co_await LoadImage(bank, source, space, &owned, token);
    material->values.Set(PropertyId(property), image);
  }
  Values& values = material->values;
  // Tells the shader whether there is an opacity layer, which it could not know from a default
  // texture.
  values.Set(PropertyId("_HasOpacity"), binding->opacity ? 1 : 0);
  values.Set(PropertyId("_SpecPanner"), binding->specularUsesPanner ? 1 : 0);
  // The byte becomes a fraction: 128 gives 128 / 255, about 0.502.
  values.Set(PropertyId("_AlphaRef"), binding->alphaReference / 255.0f);
  values.Set(PropertyId("_Cull"), binding->twoSided ? RenderState::CullNone : RenderState::CullBack);
  // Set last, when all present layers and values are in place.
  values.Set(PropertyId("_Configured"), 1);
  co_return std::make_unique<ArmorCombinerMaterial>(std::move(material), std::move(owned));
}

Task<std::unique_ptr<NativeMaterialLease>> ArmorCombinerImageBank::CreateNative(
    Bank bank, Snapshot<NativeMaterialBinding> source, Ref<Mesh> streams, NativeShaderInputs inputs,
    ArmorLayerPixelSpace space, CancelToken token) {
  token.ThrowIfCancelled();
  // Inputs are validated against the binding and the mesh before anything is loaded.
  inputs.Validate(*source, streams.Get());
  // The results are dropped: this pass makes an image absent from the bank fail before the first
  // file is read, not halfway through.
  for (const Snapshot<MaterialNodeLocation>& texture : NativeShaderTexturePlan::Sources(*source)) bank->Find(*texture);

  OwnedTextures owned;
  std::map<int, NativeShaderTexture> textures;
  for (const NativeStageBinding& stage : source->stages) {
    // Stages that sample nothing get no entry, so the map may have gaps in its stage numbers.
    if (!stage.sampled) continue;
    const Ref<Texture> image = co_await LoadImage(bank, stage.texture, space, &owned, token);
    // Two stages may refer to the same loaded texture; ownership stays with the map above.
    textures[stage.stage] = {stage.texture, image};
  }
  token.ThrowIfCancelled();
  Owned<Material> material = NativeEngineMaterial::Create(*source, streams.Get(), inputs, textures);
  std::vector<Owned<Texture>> images;
  // The hashes served only to share textures during loading, so the lease receives a plain list of
  // owners.
  for (auto& [hash, image] : owned) images.push_back(std::move(image));
  co_return std::make_unique<NativeMaterialLease>(std::move(material), std::move(images), streams);
}

}  // namespace orvessa
