/*
 * Shows one cell of a region's collision geometry at a time, building each new cell out of sight
 * and swapping it in only when it is complete. Open reads and checks the metadata and chooses a
 * cell; it then goes through ShowCell, LoadCell and AddPiece, as does every later choice of a cell
 * or representation. All of them share `request`, which is both the busy mark and the source for
 * cancelling, and is set before the first suspension. Failures end up in the status text, while a
 * cancelled request ends quietly.
 */
#include "diagnostics/inspection/collision_inspection.h"

#include "content/delivery/content_delivery_session.h"
#include "content/local/packed_asset_reader.h"
#include "diagnostics/inspection/collision_cell_files.h"
#include "engine/gltf/import.h"
#include "host/geometry/geometry_import.h"
#include "import/geometry/runtime_shader_resources.h"
#include "import/pacing/import_load_diagnostics.h"
#include "runtime/format.h"
#include "runtime/json.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

// Applies to each metadata file on its own, not to their sum.
constexpr std::int64_t MostMetadataBytes = 8 * Mebibyte;
constexpr int PiecesInStep = 16;  // number of pieces between two frames, and between two progress reports

// These texts are for the makers of the content, and are not translated.
constexpr const char* NothingLoaded = "Геометрия столкновений не загружена";                            // untranslated
constexpr const char* Ready = "Ячейки готовы к проверке; физика не включена";                           // untranslated
constexpr const char* Failed = "Ошибка геометрии: ";                                                    // untranslated
constexpr const char* Loading = "Загрузка ячейки {0}…";                                                 // untranslated
constexpr const char* Fetching = "Ячейка {0}: файлы {1}/{2}…";                                          // untranslated
constexpr const char* Placing = "Ячейка {0}: модели {1}/{2}…";                                          // untranslated
constexpr const char* Complete = "Ячейка {0}: {1} моделей, {2} частей окружения · физика не включена";  // untranslated
constexpr const char* BadIndexPath = "Некорректный путь collision index";                               // untranslated
constexpr const char* BadMetadata = "Некорректные метаданные коллизий";                                 // untranslated
constexpr const char* BadGeometry = "Не удалось загрузить GLB геометрии";                               // untranslated
constexpr const char* BadScene = "Не удалось создать геометрию ячейки";                                 // untranslated

// The invariant culture keeps the numbers in the status the same whatever language the device
// uses.
template <class... A>
std::string Say(std::string_view text, const A&... arguments) {
  return Format(Culture::Invariant(), text, arguments...);
}

Task<Bytes> Read(const std::string& path, std::int64_t limit, const CancelToken& token) {
  return RunOnWorker(
      [path, limit, token] {
        return PackedAssetReader::Read(GeometryImport::ToUri(path), limit, /*exact=*/false, token);
      },
      token);
}

// The bytes move into the worker's function, so they outlive the parsing. No token goes along: a
// cancellation during the parsing is noticed at the caller's next check.
template <class T>
Task<Snapshot<T>> Decode(Bytes text) {
  return RunOnWorker([text = std::move(text)] { return std::make_shared<const T>(FromJson<T>(AsText(text))); });
}

// "a/b/index.json" gives "a/b". A path without a slash comes back whole, which is why Open rejects
// such a path when there is a session.
std::string FolderOf(std::string_view path) { return std::string(path.substr(0, path.rfind('/'))); }

// Relies on CollisionStreamingData::Validate having run, since the optional list is read without a
// test.
bool HasGeometry(const CollisionStreamingCell& cell) {
  return !cell.environmentFragments->empty() || !cell.sourceActors.empty();
}

// Returns the cell with geometry whose middle is nearest on the map; the first of several.
int ChooseCell(const CollisionStreamingIndex& index, std::optional<Vec3> focus) {
  int chosen = -1;
  float nearest = 0;
  for (int i = 0; i < std::ssize(index.cells); ++i) {
    const CollisionStreamingCell& cell = index.cells[i];
    if (!HasGeometry(cell)) continue;
    // Without a focus there is nothing to compare, so the first cell with geometry wins.
    if (!focus) return i;
    const float half = float(index.cellSizeMetres / 2);
    // The origin is the corner with the smallest glTF x and z, and the engine's x is the negated
    // one. With cells of 100 m, the origin (200, 300) has its middle at x = -(200 + 50) = -250 and
    // z = 300 + 50 = 350. Height is ignored.
    const Vec2 away(-float(cell.origin[0]) - half - focus->x, float(cell.origin[2]) + half - focus->z);
    const float distance = glm::dot(away, away);
    // The squared distance gives the same order as the distance itself. `nearest` means nothing
    // until a cell is chosen, hence the first test; on a tie the earlier cell stays.
    if (chosen >= 0 && distance >= nearest) continue;
    chosen = i;
    nearest = distance;
  }
  return chosen;
}

// Turns a failed read into false, which AddPiece reports as bad geometry. Other exceptions pass
// through.
Task<bool> LoadFile(LoadedImport import, std::string path, CancelToken token) {
  try {
    const SharedBytes glb = Share(co_await Read(path, ContentDeliveryIndex::MaxFileBytes, token));
    co_return co_await import->Load(glb, FilePath(path).stem().string(), {}, token);
  } catch (const IoError&) {
    co_return false;
  }
}

Task<bool> MakeInstance(LoadedImport import, Ref<SceneObject> parent) {
  co_return bool(co_await import->Instantiate(parent));
}

}  // namespace

// A cell that is being loaded. Whatever it has loaded is destroyed with it, unless the cell is shown.
struct CollisionInspection::CellLoad {
  CellLoad(Files files, CancelToken token)
      : files(std::move(files)),
        token(token),
        root(SceneObject::Create("SourceCollisionCell")),
        trace(ImportKind::Inspection, token) {
    // Keeps the half-built cell hidden while the previous one is still shown; LoadCell activates
    // it at the end.
    root->SetActive(false);
  }

  const Files files;
  const CancelToken token;
  std::map<std::string, LoadedImport> imports;  // by their names in the documents
  Owned<SceneObject> root;                      // declared after the imports, so that it is destroyed first
  ImportTrace trace;
  // Counts terrain fragments and actors together.
  int pieces = 0;
};

CollisionInspection::CollisionInspection() : status(NothingLoaded) {}

// ---- A region

Task<> CollisionInspection::Open(std::string indexUri, std::optional<Vec3> focus,
                                 std::shared_ptr<ContentDeliverySession> session, std::string jobID,
                                 std::string indexRelative) {
  // Nothing suspends between this test and setting `request`, so a second call cannot slip in
  // between.
  if (IsBusy()) co_return;
  const CancelToken token = request.emplace().Token();
  try {
    const std::size_t slash = indexRelative.rfind('/');
    Demand(!session || (slash != std::string::npos && slash >= 1), BadIndexPath);
    Unload();
    region.reset();
    selectedCell = -1;
    Region opened{.session = std::move(session), .job = std::move(jobID), .jobDirectory = FolderOf(indexRelative)};
    opened = co_await ReadRegion(std::move(opened), std::move(indexUri), std::move(indexRelative), token);
    token.ThrowIfCancelled();
    // Is -1 if no cell has geometry; the region is then open with nothing shown. The choice is
    // stored before its geometry is loaded, so if that fails, SetRepresentation tries the same
    // cell again.
    selectedCell = ChooseCell(*opened.index, focus);
    // The member is set only now, so that the other methods never see a region that is partly
    // read.
    region = std::move(opened);
    status = Ready;
  } catch (const CancelledError&) {
    Forget();
  } catch (const std::exception& error) {
    Forget();
    Fail(error);
  }
  // Must come before ShowCell, which returns at once while a request is set. After an error Forget
  // has made the selection -1, and no cell is loaded.
  request.reset();
  if (selectedCell >= 0) co_await ShowCell(selectedCell);
}

Task<CollisionInspection::Region> CollisionInspection::ReadRegion(Region opened, std::string indexUri,
                                                                  std::string indexRelative, CancelToken token) {
  // From here on the index is a file on the device in the session case too, and is read in the
  // same way.
  if (opened.session) indexUri = (co_await opened.session->EnsureFile(opened.job, indexRelative, token)).string();
  opened.index = co_await Decode<CollisionStreamingIndex>(co_await Read(indexUri, MostMetadataBytes, token));
  // The code below, ChooseCell and LoadCell use the optional lists and the indices in them without
  // further tests.
  CollisionStreamingData::Validate(*opened.index);
  opened.directory = FolderOf(indexUri);
  const auto actors =
      co_await Decode<std::vector<CollisionActorTransform>>(co_await Metadata("actors.json", opened, token));
  const auto geometry =
      co_await Decode<CollisionRegionGeometry>(co_await Metadata("collision-region.json", opened, token));
  token.ThrowIfCancelled();
  opened.actors = std::make_shared<const CollisionActorCatalog>(*actors, *geometry);
  for (const CollisionStreamingCell& cell : opened.index->cells)
    opened.actors->Select(cell.sourceActors, Representation::Both);  // checks that each actor is named only once
  co_return opened;
}

// With a session, the file is fetched from the job's folder: an index "a/b/index.json" leads to
// "a/b/actors.json". Without one, it is read beside the index, and any failure is reported as bad
// metadata with its cause attached.
Task<Bytes> CollisionInspection::Metadata(std::string file, Region from, CancelToken token) {
  if (from.session) {
    const FilePath path = co_await from.session->EnsureFile(from.job, from.jobDirectory + "/" + file, token);
    co_return co_await Read(path.string(), MostMetadataBytes, token);
  }
  try {
    co_return co_await Read(from.directory + "/" + file, MostMetadataBytes, token);
  } catch (const CancelledError&) {
    // A cancellation must keep its type, or Open would show it as an error.
    throw;
  } catch (const std::exception&) {
    throw DataError(BadMetadata, std::current_exception());
  }
}

void CollisionInspection::Forget() {
  region.reset();
  selectedCell = -1;
}

void CollisionInspection::ResetRegion() {
  // The copy keeps the source usable even if the cancelled operation clears `request` while Cancel
  // runs. The object stays busy until that operation has ended.
  if (const std::optional<CancelSource> running = request) running->Cancel();
  Forget();
  Unload();
}

void CollisionInspection::Unload() {
  // The scene objects go before the imports they were made from.
  root = {};
  loaded.clear();
}

void CollisionInspection::Fail(const std::exception& error) {
  status = Concat(Failed, error.what());
  LogException("[Inspection] The collision geometry cannot be shown", error);
}

void CollisionInspection::OnDestroy() { ResetRegion(); }

// ---- A cell

Task<> CollisionInspection::SetRepresentation(Representation value) {
  if (IsBusy() || !region || value < Representation::MeshSections || value > Representation::Both) co_return;
  // Stays in force even if no cell is selected or the loading fails, and then applies to the next
  // cell.
  representation = value;
  if (selectedCell >= 0) co_await ShowCell(selectedCell);
}

Task<> CollisionInspection::ShowCell(int cellIndex) {
  // CellCount is 0 without a region, so the range test also protects the use of `region` below.
  if (IsBusy() || cellIndex < 0 || cellIndex >= CellCount()) co_return;
  const CancelToken token = request.emplace().Token();
  try {
    // The region is passed by value: ResetRegion may clear the member while the cell is loading.
    co_await LoadCell(*region, cellIndex, representation, token);
  } catch (const CancelledError&) {
    // The previous cell stays visible.
  } catch (const std::exception& error) {
    Fail(error);
  }
  request.reset();
}

Task<> CollisionInspection::LoadCell(Region from, int cellIndex, Representation shownAs, CancelToken token) {
  // The reference stays valid across suspensions because `from` holds the index.
  const CollisionStreamingCell& cell = from.index->cells[cellIndex];
  const CollisionActorCatalog::Instances actors = from.actors->Select(cell.sourceActors, shownAs);
  status = Say(Loading, cell.id);
  // All files are at hand before the first object is created. If anything later throws, `load`
  // takes the hidden objects and their imports with it.
  CellLoad load(co_await FilesOf(from, cellIndex, shownAs, token), token);

  for (const int place : *cell.environmentFragments) {
    const CollisionStreamingFragment& fragment = (*from.index->environmentFragments)[place];
    SceneObject& piece = SceneObject::Create("CollisionFragment", &*load.root);
    // Mirrors x from glTF to the engine: (10, 0, 20) becomes (-10, 0, 20).
    piece.SetLocalPosition({-fragment.origin[0], fragment.origin[1], fragment.origin[2]});
    co_await AddPiece(&load, fragment.file, piece);
  }
  for (int i = 0; i < std::ssize(actors); ++i) {
    const CollisionActorInstance& actor = *actors[i];
    // With 40 actors the status shows 1, 17 and 33.
    if (i % PiecesInStep == 0) status = Say(Placing, cell.id, i + 1, actors.size());
    SceneObject& piece = SceneObject::Create(
        Concat(actor.name, " · ", actor.isCollisionModel ? "collision model" : "mesh sections"), &*load.root);
    piece.SetLocal({actor.pose.position, actor.pose.rotation, actor.pose.scale});
    co_await AddPiece(&load, actor.file, piece);
  }

  // The last check before the swap. Nothing suspends after it, so a reset cannot fall between the
  // check and the new cell, and no frame is drawn without either cell.
  token.ThrowIfCancelled();
  Unload();
  root = std::move(load.root);
  // The names are no longer needed, but the imports must live as long as the objects made from
  // them.
  for (auto& [name, import] : load.imports) loaded.push_back(std::move(import));
  root->SetActive(true);
  selectedCell = cellIndex;
  load.trace.Complete();
  status = Say(Complete, cell.id, actors.size(), cell.environmentFragments->size());
}

// Returns the files by their names in the documents. Without a session they lie beside the index, and the map is empty.
Task<CollisionInspection::Files> CollisionInspection::FilesOf(Region from, int cellIndex, Representation shownAs,
                                                              CancelToken token) {
  if (!from.session) co_return Files{from.directory, {}};
  // Lives as long as this call. Reports are forwarded to the main thread and may arrive late; once
  // this is gone they are dropped, before touching `this`, and cannot overwrite a newer status.
  const auto fetching = std::make_shared<char>();
  const auto report = [this, still = std::weak_ptr(fetching), token,
                       id = from.index->cells[cellIndex].id](CollisionCellProgress progress) {
    if (!still.expired() && !token.IsCancelled()) status = Say(Fetching, id, progress.readyFiles, progress.totalFiles);
  };
  co_return Files{"", co_await CollisionCellFiles::Ensure(
                          from.session, from.job, Concat(from.jobDirectory, CollisionStreamingData::IndexSuffix),
                          from.index, from.actors, cellIndex, shownAs, token, MainThread::Forward(report))};
}

// `load` belongs to the frame of LoadCell, which awaits each call before the next one. Hence a
// file is never loaded twice at once, and a file used by several pieces is imported once.
Task<> CollisionInspection::AddPiece(CellLoad* load, std::string file, Ref<SceneObject> parent) {
  load->token.ThrowIfCancelled();
  // Adds a null entry for a new name. It is either filled below or the whole load fails, so
  // LoadCell never hands on a null import.
  LoadedImport import = load->imports[file];
  if (!import) {
    import = std::make_shared<gltf::Import>(load->trace.Agent(), RuntimeShaderResources::CreateMaterialGenerator());
    const std::string path = load->files.PathOf(file);
    // Only calls a coroutine that takes its arguments by value, so the running task does not
    // depend on this function object.
    const auto start = [import, path](CancelToken stop) { return LoadFile(import, path, std::move(stop)); };
    Demand(co_await load->trace.Load(start, ImportLoadDiagnostics::Commitment::Cancellable), BadGeometry);
    load->imports[file] = import;
  }
  load->token.ThrowIfCancelled();
  Demand(co_await load->trace.Instantiate([import, parent] { return MakeInstance(import, parent); }), BadScene);
  // Lets a frame pass after pieces 16, 32 and so on, so that a large cell does not hold up the
  // main thread in one go.
  if (++load->pieces % PiecesInStep == 0) co_await NextFrame(load->token);
}

}  // namespace orvessa
