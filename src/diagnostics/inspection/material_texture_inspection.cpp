/*
 * Lists the textures of captured materials and shows one of them at a time as the panel's preview.
 * The base class calls OpenLocal or OpenRelease inside Run; both fill `records`, select the first
 * texture and end in LoadSelected. Select changes the index and enters LoadSelected again through
 * Run. `authenticated` decides where the final record comes from: the session, which first makes
 * the files available under `root`, or the graphs of the prepared folder. After each wait the
 * token is checked before members change, because Close may have emptied them meanwhile.
 */
#include "diagnostics/inspection/material_texture_inspection.h"

#include <algorithm>

#include "content/delivery/ui_delivery_data.h"
#include "content/local/local_asset_reader.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "models/material_graphs/material_content_session.h"
#include "models/material_graphs/material_graph_reader.h"
#include "models/materials/material_texture_loader.h"
#include "protocol/localization.h"
#include "runtime/json.h"

namespace orvessa {
namespace {

// The base class keeps a reference to this, so it must live as long as the program. The texts
// marked with L::N are translated only when they are shown.
constexpr InspectionKind Materials{.localFolder = "MaterialContent",
                                   .editorFolder = "../../converted/material-delivery-check",
                                   .cacheFolder = "AssetCache",
                                   .stateFolder = "AssetReleaseState",
                                   .refresh = L::N("Обновить материалы"),
                                   .checking = L::N("Проверяем обновление материалов…"),
                                   .openingSaved = L::N("Открываем сохранённые материалы…"),
                                   .failed = L::N("Не удалось открыть материал: "),
                                   .busyRefusal = "Close material inspection before changing delivery configuration",
                                   .originRefusal = "Invalid configured material origin",
                                   .notConfigured = "Material release configuration is absent",
                                   .statusHeight = 64,
                                   .previewTop = 200};

// Upper limit for the graphs in one set; OpenLocal accepts 1 to 4096.
constexpr std::size_t MostGraphs = 4096;

bool Shows(const DeviceFacts& facts, TextureFormat format) { return facts.textures.contains(format); }

// Returns the texture's record from the first captured graph that contains it.
const MaterialTextureRecord& Captured(const MaterialTextureCatalog& catalog, const MaterialGraphSet& set,
                                      const MaterialTextureRecord& wanted) {
  for (const MaterialGraph& graph : set.graphs) {
    // Both must match: a graph of the same package that was captured from a different source is
    // passed over.
    if (graph.package != wanted.package || graph.sourceSha256 != wanted.sourceSha256) continue;
    for (const MaterialNode& node : graph.nodes) {
      if (node.exportIndex == wanted.exportIndex && node.className == MaterialClass::Texture)
        return catalog.Resolve(graph, node.exportIndex);
    }
  }
  // A texture can be in the catalog without being a node of a captured graph. Run turns this error
  // into the status, and the selection stays, so the user can step on.
  throw DataError("Selected frame is not a captured graph node; frame playback requires source animation binding");
}

}  // namespace

MaterialTextureInspection::MaterialTextureInspection(InspectionPlace place)
    : InspectionPanel(Materials, std::move(place)) {}

void MaterialTextureInspection::ConfigureCompatibleDelivery(const std::optional<Uri>& astcOrigin,
                                                            const std::optional<Uri>& etc2Origin,
                                                            const AssetReleaseKey& key) {
  const DeviceFacts& facts = engine.device.facts;
  const std::string_view bank = MaterialTextureCompatibility::Preferred(Shows(facts, TextureFormat::Astc6x6),
                                                                        Shows(facts, TextureFormat::Etc2Rgba8));
  const std::optional<Uri>& origin = bank == MaterialTextureCatalog::Astc ? astcOrigin : etc2Origin;
  // There is no fallback to the other bank. The throw comes before ConfigureDelivery, so an
  // earlier delivery stays in place.
  if (!origin) throw NotSupportedError(L::T("Для устройства не настроен подходящий банк текстур"));
  ConfigureDelivery(*origin, key);
}

// ---- Reading

Task<> MaterialTextureInspection::OpenLocal(CancelToken token) {
  status = L::T("Загрузка материалов…");
  // The size of the manifest is not known beforehand, so it is only limited; the graph file below
  // must have the size that the catalog records.
  const Bytes manifest = co_await LocalAssetReader::Read(root, "material-manifest.json",
                                                         UIDeliveryData::MaxManifestBytes, /*exact=*/false, token);
  const auto catalog = co_await RunOnWorker([manifest] {
    return std::make_shared<const MaterialTextureCatalog>(FromJson<MaterialDeliveryManifest>(AsText(manifest)));
  });
  const DeliveredFile& blob = catalog->Graphs();
  const Bytes text = co_await LocalAssetReader::Read(root, blob.path, blob.bytes, /*exact=*/true, token);
  const auto read = co_await RunOnWorker([catalog, text, blob] {
    // The bytes are verified before they are parsed.
    VerifyBytes(text, blob);
    MaterialGraphSet set = FromJson<MaterialGraphSet>(AsText(text));
    Demand(!set.graphs.empty() && set.graphs.size() <= MostGraphs, "Invalid captured material graph set");
    // Constructed only for its checks: one invalid graph rejects the whole set.
    for (const MaterialGraph& graph : set.graphs) const MaterialGraphReader valid(graph);
    return std::make_shared<const Folder>(Folder{*catalog, std::move(set)});
  });
  // Until here only locals have changed. After a Close, the members that Drop has emptied must not
  // be filled again.
  token.ThrowIfCancelled();
  folder = read;
  records = folder->catalog.Textures();
  selected = 0;
  co_await LoadSelected(token);
}

Task<> MaterialTextureInspection::OpenRelease(std::shared_ptr<ReleaseFetcher> releases,
                                              std::shared_ptr<AssetReleaseStore> store, bool offline,
                                              CancelToken token) {
  // Stored before the token is checked: if the panel was closed meanwhile, Run still finds the
  // session and releases it through ReleaseDelivery.
  session = co_await MaterialContentSession::Open(std::move(releases), std::move(store), offline, token);
  token.ThrowIfCancelled();
  // Appends, and so relies on Drop having emptied `records` when the panel was last closed.
  for (int i = 0; i < session->TextureCount(); ++i) records.push_back(session->Texture(i));
  selected = 0;
  co_await LoadSelected(token);
}

Task<> MaterialTextureInspection::LoadSelected(CancelToken token) {
  // This reference may be used only before the first wait, since Close clears `records`. Later
  // code uses the copy in `record`.
  const MaterialTextureRecord& wanted = records[selected];
  const DeviceFacts& facts = engine.device.facts;
  // Format and size are judged from the record alone, before any file of the texture is fetched or
  // read.
  MaterialTextureCompatibility::Require(wanted.textureEncoding, Shows(facts, TextureFormat::Astc6x6),
                                        Shows(facts, TextureFormat::Etc2Rgba8));
  if (std::max(wanted.width, wanted.height) > facts.maxTextureSize)
    throw NotSupportedError(L::T("Размер текстуры превышает возможности устройства"));
  MaterialTextureRecord record;
  if (authenticated)
    record = co_await EnsureSelected(token);
  else
    record = Captured(folder->catalog, folder->graphs, wanted);

  status = L::T("Загрузка текстуры…");
  // `root` is the prepared folder or the downloader's cache, so both sources share this path.
  Owned<Texture> loaded = co_await MaterialTextureLoader::Load(root, record, /*linear=*/false, Wrap::Clamp, token);
  token.ThrowIfCancelled();
  texture = std::move(loaded);
  status = L::F("{0}×{1} · {2} mip-уровней · проверка текстуры, отображение шейдера ещё не проверено", record.width,
                record.height, record.Mips().size());
}

Task<MaterialTextureRecord> MaterialTextureInspection::EnsureSelected(CancelToken token) {
  // Its lifetime marks the download as running. A forwarded report can arrive after EnsureTexture
  // has completed; the weak pointer has then expired, and the report cannot overwrite a later
  // status.
  const auto preparing = std::make_shared<char>();
  const auto report = [this, still = std::weak_ptr(preparing), token](MaterialDownloadProgress progress) {
    if (!still.expired() && !token.IsCancelled())
      status = L::F("Подготовка текстуры: {0}/{1} файлов", progress.readyBlobs, progress.totalBlobs);
  };
  MaterialTextureRecord record = co_await session->EnsureTexture(selected, MainThread::Forward(report), token);
  token.ThrowIfCancelled();
  co_return record;
}

Task<> MaterialTextureInspection::Select(int delta) {
  const int count = int(records.size());
  if (IsBusy() || count == 0) return Task<>::Done();
  // Adding `count` keeps the sum from going negative: with 3 textures, a step of -1 from index 0
  // gives (0 - 1 + 3) % 3 = 2. `delta` must therefore not be below -count.
  selected = (selected + delta + count) % count;
  // Removes the old picture at once, so that it is not shown beside the status of the next
  // texture, even if that one fails to load.
  texture = {};
  return Run([this](CancelToken token) { return LoadSelected(std::move(token)); });
}

// Leaves the session alone, because a cancelled operation may still be using it; ReleaseDelivery
// resets it later. `selected` needs no reset, as both ways of opening set it to 0.
void MaterialTextureInspection::Drop() {
  folder.reset();
  records.clear();
}

Task<> MaterialTextureInspection::ReleaseDelivery() {
  // The session goes first, since it reads through the downloader that the base class disposes of.
  session.reset();
  return InspectionPanel::ReleaseDelivery();
}

void MaterialTextureInspection::DrawControls() {
  if (records.empty()) return;
  // Shown counting from 1: index 0 of 12 records reads "1/12".
  const std::string place = Concat(selected + 1, '/', records.size(), " · ", records[selected].object);
  if (const int step = DrawStepper(L::T("< Текстура"), place, L::T("Текстура >"))) Select(step).Detach();
}

}  // namespace orvessa
