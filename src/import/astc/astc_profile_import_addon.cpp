/*
 * Serves the images of a glTF import from ASTC files and later swaps in larger versions.
 * OnDocument checks the document against the profile and replaces its images with tokens.
 * LoadImage turns a token back into a texture record, and Serve loads that texture, through the
 * preparation decoder if there is one, and keeps it in `held`. UpgradeTextures goes through
 * `held`, loads longer chains and lets ReplaceTexture switch the materials before the old texture
 * is released.
 */
#include "import/astc/astc_profile_import_addon.h"

#include <algorithm>

#include "content/delivery/ui_delivery_data.h"
#include "content/local/local_asset_reader.h"
#include "content/local/packed_asset_reader.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/gltf/import.h"
#include "engine/render/renderer.h"
#include "import/astc/astc_chain_layout.h"
#include "import/astc/astc_mip_policy.h"
#include "import/astc/profile_image_token.h"
#include "import/pacing/astc_image_read_queue.h"
#include "measure/game_performance.h"
#include "protocol/localization.h"
#include "runtime/demand.h"
#include "settings/graphics/game_graphics_settings.h"

namespace orvessa {
namespace {

constexpr int Block = 6;
constexpr std::int64_t LargestChain = 32 * Mebibyte;

// Index of the first level to load; 0 means the complete chain.
int ReducedStart(const ProfileASTCTexture& source, int skip) {
  return ASTCChainLayout::ReducedStart(source.width, source.height, std::ssize(source.mips), skip);
}

// The result sizes both the memory reservation and the buffer of ReadChain, so the limit is
// enforced before either is made.
std::int64_t ChainBytes(const ProfileASTCTexture& source, int start) {
  const auto bytes = ASTCChainLayout::ChainBytes(source.width, source.height, Block, std::ssize(source.mips), start);
  Demand(bytes <= LargestChain, "ASTC chain exceeds upload buffer limit");
  return bytes;
}

Sampling UsualSampling() {
  return {Filter::Trilinear, Wrap::Repeat, Wrap::Repeat, GameGraphicsSettings::TextureAnisoLevel()};
}

// Goes through all texture properties, because one texture can be set in several of them.
void ReplaceIn(Ref<Material> material, const Texture& previous, Texture& next) {
  if (!material || !material->LiveShader()) return;
  for (const PropertyId id : material->Textures())
    if (material->values.TextureOf(id) == &previous) material->values.Set(id, Ref<Texture>(next));
}

}  // namespace

ASTCProfileImportAddon::ASTCProfileImportAddon(Snapshot<ImageProfileASTCIndex> profile, std::string_view localASTCRoot,
                                               Options options)
    : index(std::move(profile)),
      root(LocalAssetLocation::Root(localASTCRoot)),
      options(std::move(options)),
      skipLevels(ASTCMipPolicy::CurrentSkip()),
      priority(WorldLoadPriority::Current()) {
  if (!index) throw NullArgumentError("profile");
}

// Loads that watch `lifetime` are told to stop here, while `held` and the other members still
// exist.
ASTCProfileImportAddon::~ASTCProfileImportAddon() {
  StopTasks();
  lifetime.Cancel();
}

void ASTCProfileImportAddon::OnDocument(gltf::Import& import, gltf::Document& document) {
  // A second call throws even for the same import, since `held` and `importer` describe a single
  // one.
  if (std::exchange(importer, &import)) throw InvalidOperationError("ASTC addon cannot be shared across importers");
  const DeviceFacts& device = Engine::Current().device.facts;
  // With a preparation decoder the device need not support the format.
  if (!preparationDecoder && !device.textures.contains(TextureFormat::Astc6x6))
    throw NotSupportedError(L::T("Устройство не поддерживает ASTC6×6"));
  for (int i = 0; i < index->ImageCount(); ++i) {
    const ProfileImageBinding& binding = index->Binding(i);
    // The index is compared first, so a document with too few images fails here instead of being
    // read past its end. Images embedded in a buffer view are refused.
    Demand(i < std::ssize(document.images) && document.images[i].bufferView == gltf::None &&
               document.images[i].uri == binding.uri && document.images[i].mimeType == binding.mimeType,
           "glTF image URI/MIME differs from the validated source profile");
    const ProfileASTCTexture& texture = index->Texture(i, index->IsLinear());
    // Checks the full size even if levels will be skipped, because an upgrade may load the largest
    // level later.
    if (std::max(texture.width, texture.height) > device.maxTextureSize)
      throw NotSupportedError(L::T("Размер ASTC-текстуры превышает возможности устройства"));
  }
  // The loop has shown that no image is missing; this finds surplus ones.
  Demand(std::ssize(document.images) == index->ImageCount(), "glTF has images outside the complete ASTC profile");
  ProfileImageToken::ReplaceImages(document);
}

std::optional<Task<gltf::LoadedImage>> ASTCProfileImportAddon::LoadImage(gltf::ImageRequest request) {
  const ProfileASTCTexture& source = index->Texture(ProfileImageToken::Decode(*request.bytes), request.linear);
  // The pointer to the texture record shares ownership of the whole index, so the record stays
  // valid for as long as the load uses it.
  return Serve({index, &source}, std::move(request.token));
}

Task<gltf::LoadedImage> ASTCProfileImportAddon::Serve(Snapshot<ProfileASTCTexture> source, CancelToken token) {
  // The load stops when either the request is cancelled or the add-on is destroyed.
  const CancelSource linked(token, lifetime.Token());
  Task<Held> load = preparationDecoder ? LoadPrepared(source, linked.Token())
                                       : Load(source, ReducedStart(*source, skipLevels), priority, linked.Token());
  Held loaded = co_await std::move(load);
  // `held` is a list, so this reference, and the one UpgradeTextures keeps while it waits, stay
  // valid when other images are added.
  const Held& kept = held.emplace_back(std::move(loaded));
  co_return gltf::LoadedImage{kept.Get(), options.isYFlipped, bool(kept.lease)};
}

Task<ASTCProfileImportAddon::Held> ASTCProfileImportAddon::Load(Snapshot<ProfileASTCTexture> source, int start,
                                                                int urgency, CancelToken token) {
  // The level at `start` becomes the top of the new texture. With 10 levels and a start of 2, the
  // texture has 8 levels and the size of the third.
  const ProfileASTCMip& top = source->mips[start];
  const TextureOptions texture{.name = source->sourceUri,
                               .format = TextureFormat::Astc6x6,
                               .width = top.width,
                               .height = top.height,
                               .levels = static_cast<int>(source->mips.size()) - start,
                               .linear = index->IsLinear(),
                               .sampling = UsualSampling()};
  // Room for the chain, for one file of the largest level and for that level's payload once more.
  // ReadChain holds one file buffer at a time, so the largest level sets the bound.
  const std::int64_t reservation = ChainBytes(*source, start) + 2 * top.astc.bytes - ASTCChainLayout::FileHeaderBytes;
  // Everything is captured by value and ReadChain is static, so the upload does not depend on this
  // add-on being alive.
  const auto upload = [texture, reservation, read = std::bind_front(ReadChain, root, source, start)](SharedBoost boost,
                                                                                                     CancelToken stop) {
    return ASTCImageReadQueue::Run(reservation, read, texture, std::move(boost), std::move(stop));
  };

  Held loaded{source, start};
  if (options.shareTextures) {
    // The level count is part of the key, so a reduced and a complete version of the same image
    // are separate entries.
    const std::string key = WorldTextureCache::Key(top.astc.sha256, texture.levels, texture.linear, options.isYFlipped);
    const auto waited = [total = sharedWait](double seconds) { *total += seconds; };
    loaded.lease = co_await WorldTextureCache::Acquire(key, urgency, upload, token, waited);
  } else {
    loaded.own = co_await upload(std::make_shared<WorldLoadBoost>(urgency), token);
  }
  co_return loaded;
}

// `start` stays 0 because the whole chain is decoded whatever `skipLevels` says. CanUpgrade
// therefore finds nothing to gain for these textures.
Task<ASTCProfileImportAddon::Held> ASTCProfileImportAddon::LoadPrepared(Snapshot<ProfileASTCTexture> source,
                                                                        CancelToken token) {
  Held loaded{source};
  loaded.own = co_await preparationDecoder->Decode(std::bind_front(ReadChain, root, source, 0), source->width,
                                                   source->height, Block, index->IsLinear(), token);
  token.ThrowIfCancelled();
  loaded.own->name = source->sourceUri;
  loaded.own->SetSampling(UsualSampling());
  co_return loaded;
}

Task<PooledBuffer> ASTCProfileImportAddon::ReadChain(std::string root, Snapshot<ProfileASTCTexture> source, int start,
                                                     CancelToken token) {
  // The arguments are copied into the work, since this function returns before the worker has
  // finished.
  return RunOnWorker(
      [=] {
        PooledBuffer chain = RentBuffer(ChainBytes(*source, start));
        std::span<Byte> rest = chain.Span();
        for (const ProfileASTCMip& mip : std::span(source->mips).subspan(start)) {
          token.ThrowIfCancelled();
          const PooledBuffer file = RentBuffer(mip.astc.bytes);
          PackedAssetReader::ReadInto(LocalAssetLocation::URI(root, mip.astc.path), file.Span(), token);
          const DeliveredFile identity = DeliveredFile::Of(mip.astc.sha256, mip.astc.bytes);
          // `rest` is the part not yet filled. In a chain of 1024 bytes, payloads of 768 and 256
          // bytes leave 256 and then 0.
          rest = rest.subspan(UIDeliveryData::CopyASTCPayload(file.Span(), identity, mip.width, mip.height, rest));
        }
        // The buffer was sized from the dimensions, so leftover space means that the files do not
        // make up the chain.
        Demand(rest.empty(), "ASTC chain payload total differs");
        return chain;
      },
      token);
}

// A lower start means more levels. A texture held from level 2 can be upgraded if the target start
// is 0 or 1, but not if it is 2.
bool ASTCProfileImportAddon::CanUpgrade(int targetSkip) const {
  return std::ranges::any_of(held, [&](const Held& one) { return ReducedStart(*one.source, targetSkip) < one.start; });
}

Task<> ASTCProfileImportAddon::UpgradeTextures(Ref<SceneObject> parent) {
  for (Held& one : held) {
    // Read again for each texture, as the setting can change while an earlier one loads.
    const int target = ReducedStart(*one.source, GameGraphicsSettings::TextureMipSkip());
    if (!parent || !one.Get() || target >= one.start) continue;
    Held sharper = co_await Load(one.source, target, WorldLoadPriority::Current(), lifetime.Token());
    // The parent or the old texture may have gone during the wait. The new texture is then dropped
    // with `sharper`.
    if (!parent || !one.Get()) co_return;
    // Carries over the sampling of the old texture, but only to an owned one; a leased texture may
    // be in use by other imports.
    if (sharper.own) sharper.own->SetSampling(one.Get()->Options().sampling);
    // The materials must be switched before the assignment below, which gives up the old texture.
    ReplaceTexture(*parent, *one.Get(), *sharper.Get());
    one = std::move(sharper);
    GamePerformance::Increment("Textures.MipUpgrades");
  }
}

void ASTCProfileImportAddon::ReplaceTexture(SceneObject& parent, Texture& previous, Texture& next) {
  std::vector<Renderer*> renderers;
  parent.Collect(renderers, Include::Everything);
  if (options.retexture)
    options.retexture(*importer, std::vector<Ref<Renderer>>(renderers.begin(), renderers.end()), previous, next);
  for (const Ref<Material> material : importer->Materials()) ReplaceIn(material, previous, next);
  // Renderers can hold materials that are not among the import's own. One that was reached above
  // is left as it is, because it no longer refers to the old texture.
  for (const Renderer* renderer : renderers)
    for (const Ref<Material> material : renderer->materials) ReplaceIn(material, previous, next);
}

}  // namespace orvessa
