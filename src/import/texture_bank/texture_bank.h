#pragma once

#include "content/delivery/bounded_metadata_cache.h"
#include "content/transfer/asset_blob_downloader.h"
#include "engine/render/texture.h"
#include "import/astc/astc_chain_layout.h"
#include "import/pacing/world_load_priority.h"
#include "import/texture_bank/texture_bank_data.h"
#include "runtime/buffers.h"
#include "settings/base.h"

namespace orvessa {

class TextureBankFiles;

// The game's textures as ASTC mip chains, by name ("Package.Name"). For any thread, except the functions that create a
// texture. `sourcePackage` is the hash of the package that a texture must have been made from, or empty for any.
class TextureBank final : public WorkerTasks {
 public:
  static constexpr std::size_t MaximumResolved = 16'384;
  using Opened = Task<std::shared_ptr<TextureBank>>;

  struct Request {
    std::string id, sourcePackage{};
    bool linear = false;
    int maxMips = 0;  // 0: all
  };

  // The part of a texture that is uploaded to the GPU.
  struct UploadPlan {
    int Width() const { return ASTCChainLayout::Side(source.width, start); }
    int Height() const { return ASTCChainLayout::Side(source.height, start); }

    TextureBankTexture source;
    TextureFormat format{};
    int start = 0, levels = 0;
    ASTCChainLayout::Tail tail{};
  };

  // The manifest's path is its name below the bank's root.
  static Opened OpenRemote(Uri bankRoot, FilePath cacheRoot, DeclaredFile manifest, CancelToken token,
                           PartialBanks partial = PartialBanks::Refused, DownloaderOptions options = {});
  static Opened OpenLocal(std::string bankRoot, DeclaredFile manifest, CancelToken token,
                          PartialBanks partial = PartialBanks::Refused);
  // The pointer is not signed, so only HTTPS vouches for it; the game opens the bank of its signed release.
  static Opened DiscoverRemote(Uri origin, FilePath cacheRoot, CancelToken token,
                               PartialBanks partial = PartialBanks::Refused, DownloaderOptions options = {});
  // True when a texture is missing or unreachable, but not damaged, so that it may be available from another source.
  static bool IsUnavailable(const std::exception_ptr& error);

  TextureBank(const TextureBankManifest& manifest, std::shared_ptr<TextureBankFiles> files, PartialBanks partial);
  // Cancels running and later requests.
  void Dispose();

  const std::string& Version() const { return version; }
  const TextureBankCoverage& Coverage() const { return coverage; }
  int TextureCount() const { return textureCount; }
  std::int64_t DownloadBytes() const { return downloadBytes; }

  bool HasPackage(std::string_view id) const { return ShardsOf(id) != nullptr; }
  // KeyNotFoundError when the bank does not have it.
  Task<TextureBankTexture> Resolve(std::string id, std::string sourcePackage, CancelToken token);
  bool SupportsPreparation() const;
  // Downloads the payload into the cache. Returns the size of the download.
  Task<std::int64_t> Prepare(std::string id, std::string sourcePackage, CancelToken token);

  // Call the next three functions on the main thread. The plan leaves out as many levels as the player's setting
  // specifies.
  Task<UploadPlan> Plan(Request request, CancelToken token);
  Task<Owned<Texture>> Upload(UploadPlan plan, Wrap wrap, SharedBoost boost, CancelToken token);
  Task<Owned<Texture>> Load(Request request, Wrap wrap, CancelToken token);

 private:
  struct OnMainThread;
  using MemoKey = std::pair<std::string, std::string>;

  const std::vector<TextureBankPackageReference>* ShardsOf(std::string_view id) const;
  std::optional<TextureBankTexture> Recall(const MemoKey& key, bool count);
  void Remember(MemoKey key, std::optional<TextureBankTexture> found);
  Task<Snapshot<TextureBankData::Textures>> TexturesOf(TextureBankPackageReference shard, CancelToken token);
  Task<PooledBuffer> ReadChain(TextureBankTexture texture, ASTCChainLayout::Tail tail, CancelToken token);

  const TextureBankData::Packages packages;
  const std::string version;
  const TextureBankCoverage coverage;
  const int textureCount;
  const std::int64_t downloadBytes;
  const std::shared_ptr<TextureBankFiles> files;

  CancelSource lifetime;
  Semaphore metadataGate{1}, imageGate{2};
  BoundedMetadataCache<TextureBankData::Textures> loaded{32, 32 * Mebibyte};
  std::mutex memoGate;
  std::map<MemoKey, std::optional<TextureBankTexture>> resolved;  // none: known to be absent
};

// Shared textures of actors.
struct ActorTextureCache {
  static std::string Key(const TextureBank::UploadPlan& plan, Wrap wrap, bool yFlipped);
};

}  // namespace orvessa
