#pragma once

#include "engine/gltf/add_on.h"
#include "import/astc/world_texture_cache.h"
#include "import/texture_bank/texture_bank_geometry_bindings.h"

namespace orvessa {

class TextureBank;

// Provides every image of one import from the texture bank, shared with all other actors that use it.
class TextureBankImportAddon final : public gltf::AddOn {
 public:
  // Materials with this prefix are only placeholders for a slot.
  static constexpr std::string_view PlaceholderPrefix = "dummy_material_";

  // Without `imageBindings` the URI of each image is its name in the bank. `namedMaterials` assigns textures to
  // materials that have none.
  TextureBankImportAddon(std::shared_ptr<TextureBank> bank, std::optional<NamedTextures> imageBindings, bool isYFlipped,
                         NamedTextures namedMaterials = {});
  ~TextureBankImportAddon() override;

  void OnDocument(gltf::Import& import, gltf::Document& document) override;
  std::optional<Task<gltf::LoadedImage>> LoadImage(gltf::ImageRequest request) override;

 private:
  void BindImages(const gltf::Document& document);
  void BindNamedMaterials(gltf::Document& document);
  Task<gltf::LoadedImage> Serve(NamedTexture texture, bool linear, CancelToken token);

  const std::shared_ptr<TextureBank> bank;
  const std::optional<NamedTextures> requested;
  const NamedTextures namedMaterials;
  const bool flipped;
  CancelSource lifetime;
  std::vector<NamedTexture> bound;  // by image
  std::vector<WorldTextureCache::Lease> leases;
  std::vector<Owned<Texture>> created;
};

}  // namespace orvessa
