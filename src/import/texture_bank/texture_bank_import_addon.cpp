/*
 * Replaces the images of one glTF import by textures from a bank. OnDocument fills `bound` with
 * one bank name per image and puts tokens in place of the images; LoadImage later decodes a token
 * to an index into `bound`. The order of `bound` must therefore match document.images. Serve loads
 * the texture and keeps its lease or its ownership in the add-on, so the add-on must live as long
 * as the textures are in use.
 */
#include "import/texture_bank/texture_bank_import_addon.h"

#include <set>

#include "content/trust/sha256_digest.h"
#include "import/astc/editor_astc_decode_scope.h"
#include "import/astc/profile_image_token.h"
#include "import/texture_bank/texture_bank.h"

namespace orvessa {
namespace {

constexpr const char* NeedsNames = "Bank adapter requires external names or explicit image bindings";

// An empty source package passes, as it stands for any package. Named materials go through the
// same check, so their indices are also limited by MostImages.
void CheckNames(const NamedTextures& textures, const char* badName, const char* badPackage) {
  for (const auto& [index, texture] : textures) {
    if (index < 0 || index >= ProfileImageToken::MostImages || !TextureBankData::IsID(texture.id))
      throw ArgumentError(badName);
    if (!texture.sourcePackage.empty() && !IsHash(texture.sourcePackage)) throw ArgumentError(badPackage);
  }
}

// When no mesh uses a model's only real material, it is intended for the placeholders.
void RetargetSlotPlaceholders(gltf::Document& document) {
  // Example: material 0 is an untextured placeholder used by a mesh, and material 1 has a texture
  // but no mesh. Material 0 then becomes a full copy of material 1, including its name.
  std::set<int> used;
  for (const gltf::Document::Mesh& mesh : document.meshes) used.insert(mesh.materials.begin(), mesh.materials.end());
  std::vector<int> unusedTextured, placeholders;
  for (int index = 0; const gltf::Document::Material& material : document.materials) {
    const bool textured = material.base.texture != gltf::None;
    if (textured && !used.contains(index)) unusedTextured.push_back(index);
    if (!textured && used.contains(index) && material.name.starts_with(TextureBankImportAddon::PlaceholderPrefix))
      placeholders.push_back(index);
    ++index;
  }
  // With none there is nothing to copy, and with several the choice would be ambiguous, so the
  // document stays as it is.
  if (unusedTextured.size() != 1) return;
  for (const int index : placeholders) document.materials[index] = document.materials[unusedTextured[0]];
}

}  // namespace

TextureBankImportAddon::TextureBankImportAddon(std::shared_ptr<TextureBank> bank,
                                               std::optional<NamedTextures> imageBindings, bool isYFlipped,
                                               NamedTextures named)
    : bank(std::move(bank)),
      requested(std::move(imageBindings)),
      namedMaterials(std::move(named)),
      flipped(isYFlipped) {
  // `this->` is needed because the parameter of the same name has already been moved from.
  if (!this->bank) throw NullArgumentError("bank");
  if (!namedMaterials.empty() && !requested)
    throw ArgumentError("Named material textures need explicit image bindings");
  CheckNames(namedMaterials, "Invalid named material texture", "Invalid named material texture");
  if (requested)
    CheckNames(*requested, "Explicit complete texture-name bindings required",
               "Complete image source package identities required");
}

TextureBankImportAddon::~TextureBankImportAddon() {
  // Tasks are stopped here in the destructor body, while the members that Serve works with still
  // exist.
  StopTasks();
  lifetime.Cancel();
}

void TextureBankImportAddon::OnDocument(gltf::Import&, gltf::Document& document) {
  // BindImages refuses a document without images, so `bound` is not empty after a successful call.
  if (!bound.empty()) throw InvalidOperationError("Texture bank addon is single-use");
  BindImages(document);
  // Must follow BindImages, since new images are appended after the existing ones. It comes before
  // the placeholder step, so that a placeholder given a texture by name is no longer overwritten.
  // The images are replaced last, when the added ones are in the list.
  BindNamedMaterials(document);
  RetargetSlotPlaceholders(document);
  ProfileImageToken::ReplaceImages(document);
}

void TextureBankImportAddon::BindImages(const gltf::Document& document) {
  Demand(document.images.size() <= ProfileImageToken::MostImages, NeedsNames);
  for (const gltf::Document::Image& image : document.images) {
    const int index = static_cast<int>(bound.size());
    // Without explicit bindings the URI is the name, so an image embedded in a buffer view cannot
    // be resolved.
    if (requested)
      Demand(requested->contains(index), "Incomplete texture bank glTF image binding");
    else
      Demand(image.bufferView == gltf::None, NeedsNames);
    bound.push_back(requested ? requested->at(index) : NamedTexture{image.uri});
    if (!bank->HasPackage(bound.back().id))
      throw DataError("glTF image has no complete bank texture name: " + image.uri);
  }
  // The equal size refuses surplus bindings: with keys 0, 1 and 2 but two images, each image is
  // found, yet 3 differs from 2.
  Demand(!bound.empty() && (!requested || requested->size() == bound.size()),
         "Texture bank glTF image coverage differs");
}

void TextureBankImportAddon::BindNamedMaterials(gltf::Document& document) {
  // Materials that name the same id share one new glTF texture.
  std::map<std::string, int> textureOfId;
  for (const auto& [index, named] : namedMaterials) {
    Demand(index < std::ssize(document.materials), "Named material texture outside the glTF materials");
    gltf::Document::Material& material = document.materials[index];
    if (material.base.texture != gltf::None) continue;
    // The current size is the index that the texture gets when it is appended below.
    const auto [texture, isNew] = textureOfId.try_emplace(named.id, document.textureImages.size());
    if (isNew) {
      Demand(bound.size() < ProfileImageToken::MostImages, "Too many bank images");
      // `bound` and document.images have the same length here, and both must grow together. With 3
      // images and 5 textures, texture 5 refers to image 3.
      document.textureImages.push_back(static_cast<int>(bound.size()));
      document.images.emplace_back();
      bound.push_back(named);
    }
    material.base = {.texture = texture->second};
    // White leaves the colours of the texture unchanged.
    material.baseColor = Vec4(1);
    material.metallic = 0;
    material.roughness = 1;
  }
}

std::optional<Task<gltf::LoadedImage>> TextureBankImportAddon::LoadImage(gltf::ImageRequest request) {
  const int image = ProfileImageToken::Decode(*request.bytes);
  Demand(image < std::ssize(bound), "Unknown bank image selector");
  return Serve(bound[image], request.linear, std::move(request.token));
}

Task<gltf::LoadedImage> TextureBankImportAddon::Serve(NamedTexture texture, bool linear, CancelToken token) {
  // Cancelled by the request as well as by the end of the add-on.
  const CancelSource wanted(token, lifetime.Token());
  const TextureBank::Request request{texture.id, texture.sourcePackage, linear};
  // In this scope the texture is loaded for this import alone and owned by `created`, bypassing
  // the shared cache.
  if (EditorASTCDecodeScope::Current()) {
    created.push_back(co_await bank->Load(request, Wrap::Repeat, wanted.Token()));
    // No suspension lies between push_back and back(), so another load interleaved on the same
    // thread cannot change which element is returned.
    co_return gltf::LoadedImage{created.back(), flipped};
  }
  const TextureBank::UploadPlan plan = co_await bank->Plan(request, wanted.Token());
  // The key includes the orientation, so flipped and unflipped uses are separate entries. The
  // upload function holds the shared pointer to the bank and does not depend on the add-on.
  leases.push_back(co_await WorldTextureCache::Acquire(ActorTextureCache::Key(plan, Wrap::Repeat, flipped),
                                                       WorldLoadPriority::Current(),
                                                       std::bind_front(&TextureBank::Upload, bank, plan, Wrap::Repeat),
                                                       wanted.Token(), {}, WorldTextureCache::Store::Actors));
  co_return gltf::LoadedImage{leases.back().Texture(), flipped, /*keepsSampling=*/true};
}

}  // namespace orvessa
