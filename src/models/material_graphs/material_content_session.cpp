/*
 * Opens a material release and serves its textures and native renderer data. The manifest is
 * decoded first because it names the blobs to read next; the graphs are then matched to the
 * catalog's textures, giving a list of nodes that runs parallel to the texture list. Later calls
 * check an index or node against that list before they download anything for it. The offline
 * choice made at opening applies to each later blob read as well.
 */
#include "models/material_graphs/material_content_session.h"

#include <unordered_set>

#include "content/trust/signed_json.h"
#include "models/material_graphs/material_graph_reader.h"

namespace orvessa {
namespace {

constexpr const char* Role = "material";

// Returns nothing for the document `null`.
template <class T>
std::optional<T> Decode(const Bytes& document) {
  return FromJson<std::optional<T>>(AsText(document));
}

}  // namespace

Task<std::shared_ptr<MaterialContentSession>> MaterialContentSession::Open(std::shared_ptr<ReleaseFetcher> releases,
                                                                           std::shared_ptr<AssetReleaseStore> store,
                                                                           bool offline, CancelToken token) {
  if (!releases || !store) throw NullArgumentError("Material session dependencies");
  // Leaves the caller's thread before the release is fetched, so that decoding the manifest,
  // graphs and imports does not hold it up.
  co_await ToWorker();
  const std::optional<AcceptedAssetRelease> release = co_await releases->Latest(Role, store, offline, token);
  Demand(release.has_value(), "No authenticated material release has been accepted");
  token.ThrowIfCancelled();
  MaterialTextureCatalog catalog(FromSignedJson<MaterialDeliveryManifest>(release->ManifestBytes()));

  const std::shared_ptr<AssetBlobDownloader> downloader = releases->Downloader();
  const Bytes graphs = co_await downloader->ReadVerifiedBlob(catalog.Graphs(), token, !offline);
  std::optional<MaterialImportSet> imports;
  // A release without this blob still opens, but Dependencies() will throw. A blob that is present
  // and decodes to `null` is refused, so that it cannot pass for an absent one.
  if (const std::optional<DeliveredFile> blob = catalog.NativeImports()) {
    imports = Decode<MaterialImportSet>(co_await downloader->ReadVerifiedBlob(*blob, token, !offline));
    Demand(imports.has_value(), "Native import decoder returned no catalog");
  }
  token.ThrowIfCancelled();
  co_return std::make_shared<MaterialContentSession>(downloader, release->Sequence(), std::move(catalog),
                                                     FromJson<MaterialGraphSet>(AsText(graphs)), imports, offline);
}

// The parameter `catalog` has been moved from by the time `locations` is sized, hence
// `this->catalog`. This also relies on `catalog` being declared before `locations` in the class,
// since members are initialised in declaration order.
MaterialContentSession::MaterialContentSession(std::shared_ptr<AssetBlobDownloader> downloader, std::uint64_t sequence,
                                               MaterialTextureCatalog catalog, const MaterialGraphSet& graphs,
                                               const std::optional<MaterialImportSet>& imports, bool offline)
    : downloader(std::move(downloader)),
      sequence(sequence),
      catalog(std::move(catalog)),
      locations(this->catalog.Textures().size()),
      offline(offline) {
  if (imports) dependencies.emplace(graphs, *imports);
  // Needed even though MaterialGraphCatalog makes the same check, because that catalog is not
  // built for a release without imports.
  Demand(!graphs.graphs.empty() && graphs.graphs.size() <= MaterialGraphCatalog::MaxGraphs,
         "Invalid captured material graph set");
  Capture(graphs);
}

// Works in two passes: the first gathers the texture nodes of all graphs by key, the second looks
// up each catalog texture among them. A texture without a node keeps its null entry, which
// IsCaptured reports as false.
void MaterialContentSession::Capture(const MaterialGraphSet& graphs) {
  std::unordered_map<std::string, Snapshot<MaterialNodeLocation>> captured;  // textures by node key
  for (const MaterialGraph& graph : graphs.graphs) {
    Demand(MaterialGraphReader(graph).RootExportIndex() >= 1, "Material graph root is not captured");
    for (const MaterialNode& node : graph.nodes) {
      if (node.className != MaterialClass::Texture) continue;
      Snapshot<MaterialNodeLocation>& first =
          captured[MaterialNodeKey(graph.package, graph.sourceSha256, node.exportIndex)];
      // Several graphs may contain the same texture. The first copy is kept, and later ones must
      // agree with it in object name and serialized hash; the key already fixes package, package
      // hash and export index.
      if (!first) first = std::make_shared<const MaterialNodeLocation>(graph.package, graph.sourceSha256, node);
      Demand(first->node.serializedSha256 == node.serializedSha256 && first->node.object == node.object,
             "Captured texture identity conflicts");
    }
  }
  for (std::size_t i = 0; i < locations.size(); ++i) {
    const MaterialTextureRecord& texture = catalog.Textures()[i];
    const auto found = captured.find(MaterialNodeKey(texture.package, texture.sourceSha256, texture.exportIndex));
    if (found == captured.end()) continue;
    // The returned record is not used. If the call throws, the session is not created.
    catalog.Resolve(*found->second);
    locations[i] = found->second;
  }
}

bool MaterialContentSession::IsCaptured(int index) const {
  // Called only for its range check, since the subscript below has none.
  Texture(index);
  return locations[index] != nullptr;
}

const Snapshot<MaterialNodeLocation>& MaterialContentSession::TextureNode(int index) const {
  Demand(IsCaptured(index), "Texture graph identity is not captured");
  return locations[index];
}

int MaterialContentSession::TextureIndex(const MaterialNodeLocation& location) const {
  // The index is the distance of the resolved record from the start of the texture list, so the
  // third record gives 2. This holds only while Resolve returns a reference into that list and not
  // to a copy.
  const int index = static_cast<int>(&catalog.Resolve(location) - catalog.Textures().data());
  Demand(IsCaptured(index), "Native texture is not available in this authenticated bank");
  return index;
}

// First lists the distinct files of the texture, then fetches them one after another. Cancellation
// is checked before each file and once more at the end.
Task<MaterialTextureRecord> MaterialContentSession::EnsureTexture(int index, Progress progress, CancelToken token) {
  Demand(IsCaptured(index), "Animation frame has no captured graph binding");
  std::vector<DeliveredFile> blobs;
  std::unordered_set<std::string> seen;
  MaterialDownloadProgress state;
  for (const MaterialTextureMip& mip : Texture(index).Mips()) {
    // Mips that share a file count once, or the totals would never be reached. Files A, B, A of
    // 100, 40 and 100 bytes give 2 blobs and 140 bytes.
    if (!seen.insert(mip.blob.sha256).second) continue;
    blobs.push_back(mip.blob);
    ++state.totalBlobs;
    state.totalBytes += mip.blob.bytes;
  }
  // Reported before the first fetch, so the receiver knows the totals from the start. For a
  // texture without mips this is the only report.
  if (progress) progress(state);
  for (const DeliveredFile& blob : blobs) {
    token.ThrowIfCancelled();
    co_await downloader->Fetch(AssetBlobIdentity(blob), token, !offline);
    ++state.readyBlobs;
    state.readyBytes += blob.bytes;
    if (progress) progress(state);
  }
  token.ThrowIfCancelled();
  co_return Texture(index);
}

Task<MaterialTextureRecord> MaterialContentSession::EnsureTexture(const MaterialNodeLocation& location,
                                                                  Progress progress, CancelToken token) {
  // This overload is not a coroutine: an unknown location throws from the call itself, not from
  // the returned task, and `location` need not outlive the call.
  return EnsureTexture(TextureIndex(location), std::move(progress), std::move(token));
}

const MaterialGraphCatalog& MaterialContentSession::Dependencies() const {
  Demand(dependencies.has_value(), "This bank has no authenticated native import catalog");
  return *dependencies;
}

NativeModelMaterialBinding MaterialContentSession::BindNativeModelMaterial(const MaterialGraph& graph,
                                                                           const NativeRenderCatalog& renderer) const {
  return NativeModelMaterialBinding(graph, Dependencies(), renderer, catalog);
}

Task<Bytes> MaterialContentSession::ReadNativeRenderInputs(CancelToken token) {
  // Refers into the session's own catalog, so the session has to live until the read has finished.
  const std::optional<DeliveredFile>& inputs = catalog.NativeRenderInputs();
  Demand(inputs.has_value(), "This bank has no native renderer input description");
  co_return co_await downloader->ReadVerifiedBlob(*inputs, token, !offline);
}

Task<Snapshot<NativeRenderCatalog>> MaterialContentSession::ReadNativeRenderCatalog(CancelToken token) {
  co_await ToWorker();
  const Bytes document = co_await ReadNativeRenderInputs(token);
  const std::optional<NativeRenderManifest> manifest = Decode<NativeRenderManifest>(document);
  Demand(manifest.has_value(), "Native render decoder returned no data");
  token.ThrowIfCancelled();
  // Dependencies() is asked only here, so a release without imports fails after its document has
  // been read and decoded.
  co_return std::make_shared<const NativeRenderCatalog>(*manifest, Dependencies(), catalog);
}

Task<Snapshot<NativeSpecialInputCatalog>> MaterialContentSession::ReadNativeSpecialInputs(CancelToken token) {
  // Asked for before the read, so a release without imports fails without a download. The document
  // is the same one that ReadNativeRenderCatalog decodes, taken here as a different manifest type.
  const MaterialGraphCatalog& graphs = Dependencies();
  co_await ToWorker();
  const Bytes document = co_await ReadNativeRenderInputs(token);
  const std::optional<NativeSpecialInputManifest> manifest = Decode<NativeSpecialInputManifest>(document);
  Demand(manifest.has_value(), "Native source decoder returned no description");
  token.ThrowIfCancelled();
  co_return std::make_shared<const NativeSpecialInputCatalog>(*manifest, graphs, catalog);
}

}  // namespace orvessa
