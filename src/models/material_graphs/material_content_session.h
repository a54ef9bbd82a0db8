#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <unordered_map>

#include "content/transfer/release_fetcher.h"
#include "models/material_graphs/material_graph_catalog.h"
#include "models/material_graphs/material_texture_catalog.h"
#include "models/material_graphs/native_model_material.h"
#include "models/material_graphs/native_special_inputs.h"

namespace orvessa {

struct MaterialDownloadProgress {
  int readyBlobs = 0, totalBlobs = 0;
  std::int64_t readyBytes = 0, totalBytes = 0;
  bool operator==(const MaterialDownloadProgress&) const = default;
};

// One verified release of the role "material": the captured graphs, and their textures, which are fetched on demand.
// Immutable, for any thread. Invalid content is always a DataError.
class MaterialContentSession final : public WorkerTasks {
 public:
  using Progress = std::function<void(MaterialDownloadProgress)>;  // on any thread; may be empty

  // Opens the role's latest release: from the origin or, when offline, the one that the store last accepted.
  static Task<std::shared_ptr<MaterialContentSession>> Open(std::shared_ptr<ReleaseFetcher> releases,
                                                            std::shared_ptr<AssetReleaseStore> store,
                                                            bool useAcceptedOfflineRelease, CancelToken token);
  MaterialContentSession(std::shared_ptr<AssetBlobDownloader> downloader, std::uint64_t sequence,
                         MaterialTextureCatalog catalog, const MaterialGraphSet& graphs,
                         const std::optional<MaterialImportSet>& imports, bool offline);

  std::uint64_t Sequence() const { return sequence; }
  const FilePath& CacheRoot() const { return downloader->CacheRoot(); }
  const std::string& TextureEncoding() const { return catalog.TextureEncoding(); }
  int TextureCount() const { return static_cast<int>(catalog.Textures().size()); }
  // The next three functions throw RangeError for an index outside the list.
  const MaterialTextureRecord& Texture(int index) const { return catalog.Texture(index); }
  bool IsCaptured(int index) const;  // true when a captured graph contains the texture
  const Snapshot<MaterialNodeLocation>& TextureNode(int index) const;
  int TextureIndex(const MaterialNodeLocation& location) const;

  // Brings the files of a texture into the cache.
  Task<MaterialTextureRecord> EnsureTexture(int index, Progress progress, CancelToken token);
  Task<MaterialTextureRecord> EnsureTexture(const MaterialNodeLocation& location, Progress progress, CancelToken token);

  // Releases of the first schemas have no imports or no renderer inputs; the functions below then throw.
  const MaterialGraphCatalog& Dependencies() const;
  NativeModelMaterialBinding BindNativeModelMaterial(const MaterialGraph& graph,
                                                     const NativeRenderCatalog& renderer) const;
  Task<Bytes> ReadNativeRenderInputs(CancelToken token);
  Task<Snapshot<NativeRenderCatalog>> ReadNativeRenderCatalog(CancelToken token);
  Task<Snapshot<NativeSpecialInputCatalog>> ReadNativeSpecialInputs(CancelToken token);

 private:
  void Capture(const MaterialGraphSet& graphs);

  const std::shared_ptr<AssetBlobDownloader> downloader;
  const std::uint64_t sequence;
  const MaterialTextureCatalog catalog;
  std::optional<MaterialGraphCatalog> dependencies;
  std::vector<Snapshot<MaterialNodeLocation>> locations;  // node of each texture; null when in no captured graph
  const bool offline;
};

}  // namespace orvessa
