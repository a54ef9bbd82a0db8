/*
 * Lists the models, regions and collision shapes that are available and reads the geometry of a
 * model on request. Start launches one start-up task, which fills the lists in state from packaged
 * manifests or from delivery sessions and sets metadataReady at its end. ReadModel and
 * OpenNetworkWorld wait for that task first. Since it keeps its errors to itself, its completion
 * does not prove success. Work on content is tied to lifetime, which the destructor cancels.
 */
#include "host/asset_gallery.h"

#include <algorithm>

#include "content/delivery/content_delivery_session.h"
#include "content/local/local_asset_reader.h"
#include "content/local/packed_asset_reader.h"
#include "engine/engine.h"
#include "engine/resources.h"
#include "host/packaged_manifests.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

// Turns a file address into a path. Text that does not parse as an address, or that names no file,
// comes back unchanged.
std::string FolderOf(const std::string& address) {
  const std::optional<Uri> uri = Uri::Parse(address);
  const std::optional<FilePath> folder = uri ? uri->File() : std::nullopt;
  return folder ? folder->string() : address;
}

// An unknown id gives 0, and so does an empty list, so the result is an index only if the list has
// entries.
int IndexOrFirst(const std::vector<Job>& jobs, const std::string& id) {
  const auto found = std::ranges::find(jobs, id, &Job::id);
  return found == jobs.end() ? 0 : int(found - jobs.begin());
}

// To start without something that the application has asked for would hide its absence until much later.
void RefuseWhatHasNoReader(const HostSettings& settings) {
  const std::pair<bool, const char*> sources[] = {
      {settings.game.has_value(), "Game content delivery"},
      {!settings.worldNPCs.directory.empty(), "Packaged world NPC content"},
      {!settings.modelCatalog.directory.empty(), "The packaged model catalog"},
      {!settings.armorBindings.directory.empty(), "The packaged armor binding catalog"},
      {!settings.animationBank.directory.empty(), "The packaged animation bank"},
      {!settings.nativeNPC.directory.empty(), "The packaged NPC preview"},
      {!settings.legacyNPC.directory.empty(), "The legacy NPC preview"},
      {settings.material || settings.ui || settings.catalog, "Delivery for the inspection panels"},
      {settings.astcProfile || settings.contentUsesASTC, "ASTC content"},
  };
  // Stops at the first configured source, so the message names one of them even if several are
  // set.
  for (const auto& [configured, name] : sources)
    if (configured) throw NotSupportedError(Concat(name, " is not supported by this build"));
}

}  // namespace

AssetGallery::AssetGallery(Engine& engine, const FilePath& dataFolder)
    : configuration(FolderOf(engine.resources.PackagedRoot())), paths(dataFolder) {
  state.status = L::T("Загрузка ресурсов…");
}

// Tasks are stopped and cancelled before the reader and the downloaders that they may be using are
// closed.
AssetGallery::~AssetGallery() {
  StopTasks();
  lifetime.Cancel();
  PackedAssetReader::Close();
  for (const auto& downloader : downloaders) downloader->Dispose();
}

std::string AssetGallery::PackagedRoot(std::string_view directory) const {
  return Concat(configuration.Settings().packagedRoot, '/', directory);
}

// May be called once; a second call throws. The content root must be set before RunStartup, which
// reads the manifest from it.
void AssetGallery::Start() {
  if (std::exchange(configuration.started, true)) throw InvalidOperationError("The content host has started already");
  state.contentRoot = PackagedRoot(configuration.Settings().contentDirectory);
  startup = RunStartup();
}

// When no retry is possible, the caller gets the task of the present start-up, so awaiting the
// result works in both cases.
Task<> AssetGallery::RetryGameContentStartup() {
  if (GameContentCanRetry()) startup = RunStartup();
  return startup;
}

// Errors end here, in the status line and the log, so whoever awaits the start-up must look at
// metadataReady to learn how it went. A cancellation leaves the status as it was.
Task<> AssetGallery::RunStartup() {
  try {
    RefuseWhatHasNoReader(configuration.Settings());
    co_await OpenLocalContent();
  } catch (const CancelledError&) {
    // The host is ending.
  } catch (const std::exception& error) {
    state.status = Concat(L::T("Не удалось открыть ресурс: "), error.what());
    if (UsesGameDelivery()) {
      state.gameContentNotice = state.status;
      ++state.gameContentRevision;
    }
    LogException("[Content] The start-up failed", error);
  }
}

Task<> AssetGallery::OpenLocalContent() {
  const HostSettings& settings = configuration.Settings();
  Manifest sample;
  // The packaged manifest is needed only if models or regions have no release source. With both
  // configured it is not read, and OpenRole replaces both lists below.
  if (!settings.models || !settings.world) sample = co_await ReadManifest(state.contentRoot, lifetime.Token());

  state.models.jobs = UsableJobs(sample, Job::Models);
  if (settings.models) state.models = co_await OpenRole("models", Job::Models, *settings.models);
  co_await AddPackagedModels();

  state.regions.jobs = UsableJobs(sample, Job::Maps);
  if (settings.world) state.regions = co_await OpenRole("world", Job::Maps, *settings.world);

  state.collisionContentRoot = PackagedRoot(settings.collisionDirectory);
  if (settings.collision) {
    state.collisions = co_await OpenRole("collision", Job::Collisions, *settings.collision);
  } else {
    const Manifest shapes = co_await ReadManifest(state.collisionContentRoot, lifetime.Token());
    state.collisions.jobs = UsableJobs(shapes, Job::Collisions);
  }

  // Models are required, while a missing list of regions lets the start-up succeed.
  Demand(!state.models.jobs.empty(), L::T("Проверенные модели отсутствуют"));
  state.selectedModel = IndexOrFirst(state.models.jobs, settings.modelJobId);
  state.selectedRegion = IndexOrFirst(state.regions.jobs, settings.regionJobId);
  // Comes after every step that can wait or throw, so that whoever sees it set finds the lists
  // filled and the selections made.
  state.metadataReady = true;
  state.status = L::T("Каталоги готовы. 3D загружается после выбора персонажа или открытия просмотра.");
}

Task<> AssetGallery::AddPackagedModels() {
  const HostSettings& settings = configuration.Settings();
  const std::pair<const ModelFolderRules*, PackagedFolder> folders[] = {
      {&AdditionalModelRules, {settings.additionalModelDirectory, ""}},
      {&CharacterModelRules, settings.characterModels},
      {&ArmorModelRules, settings.armorModels},
  };
  for (const auto& source : folders) {
    const ModelFolderRules& rules = *source.first;
    if (source.second.directory.empty()) continue;
    // These models lie in packaged folders of their own. With a session ReadModel would ask that
    // session for their files and ignore localRoot, so the two cannot be mixed.
    Demand(!state.models.session, rules.needsLocalContent);
    const std::string root = PackagedRoot(source.second.directory);
    Manifest manifest = co_await ReadManifest(root, lifetime.Token(), rules.largestManifest, source.second.sha256);
    AppendModels(state.models.jobs, std::move(manifest), root, rules);
  }
}

// Opens the delivered release of one role and lists its jobs of the given kind. For "models" the
// two folders are ModelsAssetCache and ModelsReleaseState, side by side below the persistent root.
// The jobs have no outputs yet; ReadModel binds them when one is first read.
Task<RoleContent> AssetGallery::OpenRole(std::string role, const char* kind, ReleaseSource source) {
  const std::string folder = paths.PersistentRoot() / (ToUpper(role.substr(0, 1)) + role.substr(1));
  const auto downloader = std::make_shared<AssetBlobDownloader>(
      source.origin, folder + "AssetCache", DownloaderOptions{.network = configuration.Settings().network});
  // Kept so that the destructor can dispose of it.
  downloaders.push_back(downloader);
  const auto store = std::make_shared<AssetReleaseStore>(folder + "ReleaseState", source.key);
  RoleContent content;
  content.session =
      co_await ContentDeliverySession::Open(role, std::make_shared<ReleaseFetcher>(downloader), store,
                                            configuration.Settings().contentOfflineCache, lifetime.Token());
  for (const ContentDeliveryJob& job : content.session->Jobs())
    if (job.kind == kind) content.jobs.push_back({.id = job.id, .kind = kind, .status = Job::Converted});
  co_return content;
}

// Needs regions too, so it can stay false after a start-up that succeeded with models alone.
bool AssetGallery::NetworkContentReady() const {
  return state.metadataReady && !state.models.jobs.empty() && !state.regions.jobs.empty();
}

bool AssetGallery::HasNetworkModel(std::string_view job) const {
  return std::ranges::find(state.models.jobs, job, &Job::id) != state.models.jobs.end();
}

Task<Bytes> AssetGallery::ReadModel(std::string id, CancelToken token) {
  // The read ends when either the caller gives up or the host is destroyed.
  const CancelSource either(token, lifetime.Token());
  const CancelToken wanted = either.Token();
  co_await startup.Until(wanted);  // from here on the list of jobs stands still
  const auto job = std::ranges::find(state.models.jobs, id, &Job::id);
  if (job == state.models.jobs.end()) throw InvalidOperationError(L::T("Модель ещё не включена в APK: ") + id);

  const std::shared_ptr<ContentDeliverySession> session = state.models.session;
  // The file list of a delivered job is loaded at its first read and kept in the job, so later
  // reads skip this step.
  if (session && job->outputs.empty()) {
    const Snapshot<ContentJobIndex> delivered = co_await session->LoadJob(id, wanted);
    job->outputs.clear();  // another reader may have bound it meanwhile
    for (const CatalogDeliveryFile& file : delivered->Files())
      job->outputs.push_back({file.path, file.sha256, file.bytes});
  }
  const auto found = std::ranges::find_if(job->outputs, [](const Output& file) { return file.path.ends_with(".glb"); });
  Demand(found != job->outputs.end(), "Model job has no geometry: " + id);

  ProfileMipFile geometry{found->path, found->sha256, found->bytes};
  // Models added from a packaged folder carry their own root; the others lie below the content
  // root.
  std::string root = job->localRoot.empty() ? state.contentRoot : job->localRoot;
  if (session) {
    // The session returns a path on disk, which is split into folder and name because ReadVerified
    // takes them apart. The hash and size stay those of the job's entry, so the delivered file is
    // held to them.
    const FilePath file = co_await session->EnsureFile(id, geometry.path, wanted);
    root = file.parent_path();
    geometry.path = file.filename();
  }
  co_return co_await LocalAssetReader::ReadVerified(root, geometry, wanted);
}

Task<> AssetGallery::EnsureNetworkFiles(Vec3, std::string, CancelToken, GameProgressSink) {
  // The error travels in the task, so the caller meets it on awaiting and not at the call.
  return Task<>::Failed(
      std::make_exception_ptr(NotSupportedError("Game content delivery is not supported by this build")));
}

// Ends with an exception on every path: when the start-up has not produced the lists, when there
// are regions, and otherwise with the tile that has no map.
Task<> AssetGallery::OpenNetworkWorld(Vec3 position, CancelToken token, PhaseSink progress, FractionSink completed) {
  co_await startup.Until(token);
  if (!state.metadataReady) throw InvalidOperationError(L::T("Ресурсы ещё загружаются"));
  token.ThrowIfCancelled();
  if (progress) progress(L::T("Выбор карты по позиции персонажа…"));
  if (!state.regions.jobs.empty()) throw NotSupportedError("Maps are not supported by this build");
  // The x axis changes sign on the way to server units: 3 becomes -3 times ServerUnitsInMetre,
  // while z keeps its sign.
  const WorldTile tile = WorldTile::At(position.x * -ServerUnitsInMetre, position.z * ServerUnitsInMetre);
  throw WorldRegionUnavailableError(tile.x, tile.y, "");
}

}  // namespace orvessa
