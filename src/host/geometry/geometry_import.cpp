/*
 * Turns one GLB of a job into scene objects by trying routes in a fixed order: the texture bank,
 * then the ASTC companion, then the pictures embedded in the file. The bank declines by returning
 * null; after that the job's list of outputs and its kind decide. Each route ends in Counted,
 * which keeps a weak pointer, so living imports can be counted without being kept alive. Requests
 * stop when the caller cancels or the host ends.
 */
#include "host/geometry/geometry_import.h"

#include "content/local/local_asset_reader.h"
#include "content/local/packed_asset_reader.h"
#include "host/geometry/astc_profile_geometry_loader.h"
#include "host/geometry/bank_geometry.h"
#include "host/geometry/model_passes.h"
#include "host/host_configuration.h"
#include "import/geometry/armor_import_policy.h"
#include "import/pacing/glb_read_buffers.h"
#include "measure/asset_load_diagnostics.h"
#include "measure/game_performance.h"
#include "measure/stall_stage_log.h"
#include "protocol/localization.h"
#include "world/ground/world_ground_source.h"

namespace orvessa {
namespace {

// ToUri runs before the worker starts, so a relative path throws straight from this call. The
// lambda owns its URI and token, as it must not depend on the caller's references.
Task<Bytes> ReadWhole(const std::string& path, const CancelToken& token) {
  return RunOnWorker([uri = GeometryImport::ToUri(path), token] {
    return PackedAssetReader::Read(uri, MaxBlobBytes, /*exact=*/false, token);
  });
}

ASTCContentBinding::Capabilities CapabilitiesOf(int versionCode) {
  if (versionCode < GameReleaseCapabilities::FirstVersionCodeOf(GameReleaseCapabilities::GeometryOnlyABI)) return {};
  return GameReleaseCapabilities::WithGeometryOnlyRenderer(versionCode);
}

}  // namespace

GeometryImport::GeometryImport(HostState& host, ContentJobs& jobs, BankGeometry& bank, const HostSettings& settings,
                               const FilePath& persistentRoot)
    : host(host),
      jobs(jobs),
      bank(bank),
      settings(settings),
      astc(std::make_unique<ASTCProfileGeometryLoader>(persistentRoot)) {}

GeometryImport::~GeometryImport() { StopTasks(); }

Task<LoadedImport> GeometryImport::LoadGeometry(Session session, std::shared_ptr<Job> job, Output geometry,
                                                Ref<SceneObject> parent, CancelToken requestToken) {
  const auto flow = AssetLoadDiagnostics::BeginFlow(job->id);
  GamePerformance::Increment("world.geometry_load_requests");
  const auto stall = StallStageLog::Begin("gallery.LoadGeometry", "await_wall", geometry.path);
  // Either the caller or the end of the host cancels the load.
  const CancelSource wanted(requestToken, host.lifetime.Token());
  const CancelToken token = wanted.Token();

  if (LoadedImport import = co_await bank.LoadBankGeometry(session, job, geometry, parent, token))
    co_return Counted(std::move(import));
  if (const Output* companion = job->FindOutput(Concat(geometry.path, ASTCCompanionSuffix)))
    co_return co_await LoadASTC(session, job, geometry, *companion, parent, token);
  // From here on the GLB's own pictures are used, so ASTC content without a companion must stop
  // now.
  Demand(!host.content.contentUsesASTC, "Expected ASTC companion is missing");

  const std::string path = co_await jobs.ContentFile(job->verifiedCatalog ? nullptr : session, job, geometry, token);
  // Other kinds are loaded by path alone; without verified bytes Load skips the actor passes.
  if (!job->verifiedCatalog && job->kind != Job::Models) co_return co_await Load(path, parent, token);
  auto stage = AssetLoadDiagnostics::Measure(AssetLoadStage::GlbRead, token);
  const std::string root = session && !job->verifiedCatalog ? session->Root().string() : jobs.LocalRoot(*job);
  SharedBytes glb = co_await GlbReadBuffers::ReadVerified(root, geometry, token);
  stage.Complete();
  // Ends the stage here, so that the import that follows is not counted as reading.
  stage.Dispose();
  co_return co_await Load(path, parent, token, std::move(glb));
}

Task<LoadedImport> GeometryImport::LoadASTC(Session session, std::shared_ptr<Job> job, Output geometry,
                                            Output companion, Ref<SceneObject> parent, CancelToken token) {
  Demand(host.content.contentUsesASTC, "ASTC content requires an explicit texture orientation setting");
  const HostOperation operation(host);
  // Clearing the session sends a verified catalog through the packaged branch below, and makes the
  // isWorld test compare against null.
  if (job->verifiedCatalog) session = nullptr;
  PreparedASTCContent content;
  {
    auto stage = AssetLoadDiagnostics::Measure(AssetLoadStage::AstcPrepare, token);
    const auto stall = StallStageLog::Begin("gallery.ASTC.prepare", "await_wall", geometry.path);
    if (session)
      content = co_await ASTCContentFiles::Prepare(session, job->id, geometry.path, token);
    else
      content = {jobs.LocalRoot(*job), co_await BindPackaged(job, geometry, companion, token)};
    stage.Complete();
  }
  token.ThrowIfCancelled();

  // For packaged content the session is null, so a map counts as world only while the regions
  // session is null too.
  const bool isWorld = job->kind == Job::Maps && session == host.content.regions.session;
  const auto stall = StallStageLog::Begin("gallery.ASTC.LoadContent", "await_wall", geometry.path);
  Task<LoadedImport> loading;
  {
    const auto scope = GamePerformance::Measure("World.AstcLoadSyncStart");
    loading = astc->LoadContent(content.root, content.binding, {parent, host.content.contentASTCYFlip, isWorld, token});
  }
  LoadedImport import = co_await std::move(loading);
  if (isWorld) WorldGroundSource::Bind(parent, geometry.path, geometry.sha256, companion.sha256);
  co_return Counted(std::move(import));
}

Task<Snapshot<ASTCContentBinding>> GeometryImport::BindPackaged(std::shared_ptr<Job> job, Output geometry,
                                                                Output companion, CancelToken token) {
  const std::string root = jobs.LocalRoot(*job);
  auto reading = StallStageLog::Begin("gallery.ASTC.readMetadata", "await_wall", companion.path);
  Bytes metadata = co_await LocalAssetReader::ReadVerified(root, companion, token), profile;
  reading.Dispose();
  // Schema 2 metadata needs the source profile as a second file; otherwise the profile stays
  // empty.
  if (GeometryOnlyContent::IsSchema2(metadata)) {
    const Output* file = job->FindOutput(Concat(geometry.path, SourceProfileSuffix));
    Demand(file != nullptr, "Geometry-only profile missing from selected job");
    const auto stall = StallStageLog::Begin("gallery.ASTC.readProfile", "await_wall", file->path);
    profile = co_await LocalAssetReader::ReadVerified(root, *file, token);
  }
  // The worker gets its own copies of everything, including the capabilities looked up here, and
  // so reads no members of this object or the job.
  auto bind = [metadata = std::move(metadata), profile = std::move(profile), files = job->outputs, path = geometry.path,
               able = CapabilitiesOf(settings.gameApplicationVersionCode)] {
    const std::int64_t started = Nanoseconds();
    const auto stall = StallStageLog::Begin("gallery.ASTC.binding", "sync_elapsed", path);
    const auto binding = std::make_shared<const ASTCContentBinding>(metadata, profile, files, path, able);
    return std::tuple(binding, stall.Capture(), Nanoseconds() - started);
  };
  const auto [binding, worked, ticks] = co_await RunOnWorker(std::move(bind));
  // The worker only captures its stall record and the elapsed nanoseconds; both are reported here,
  // after the await.
  StallStageLog::Emit(worked);
  GamePerformance::AddTicks("World.AstcBinding", ticks);
  co_return binding;
}

Task<LoadedImport> GeometryImport::Load(std::string path, Ref<SceneObject> parent, CancelToken requestToken,
                                        SharedBytes verifiedBytes) {
  const HostOperation operation(host);
  const CancelSource wanted(requestToken, host.lifetime.Token());
  SharedBytes glb = verifiedBytes;
  if (!glb) glb = Share(co_await ReadWhole(path, wanted.Token()));

  ImportRun run(ImportKind::Gallery, wanted.Token());
  // Verified bytes mark an actor. The passes hold a reference to the run and are declared after
  // it, so they are destroyed first. With an empty CurveSource and no call to Prepare, they change
  // materials only.
  std::optional<ModelPasses> passes;
  if (verifiedBytes) passes.emplace(run, glb, CurveSource());
  co_await run.Load(glb, path, {.animations = ArmorImportPolicy::Animation(path)}, {},
                    {"gallery.Load.invoke", "gallery.Load.await",
                     L::T("Некорректный GLB: ") + FilePath(path).filename().string(), "World.GltfLoadSyncStart"});
  // Materials are finished before the instance is made, so it never starts out with the unadjusted
  // ones.
  if (passes) co_await passes->Apply();
  co_await run.Instantiate(parent, {"gallery.Instantiate.invoke", "gallery.Instantiate.await",
                                    L::T("Ошибка создания 3D-сцены"), "World.GltfInstantiateSyncStart"});
  co_return Counted(run.Finish());
}

LoadedImport GeometryImport::Counted(LoadedImport import) {
  // Drops expired entries first, so the list does not grow with each load.
  ImportCount();
  imports.push_back(import);
  GamePerformance::Increment("world.imports_loaded");
  return import;
}

// Null returns early, so releasing the same pointer twice is counted once. The import is freed
// only when no other owner is left.
void GeometryImport::ReleaseImport(LoadedImport& import) {
  if (!import) return;
  const auto scope = GamePerformance::Measure("World.ReleaseImport");
  import.reset();
  GamePerformance::Increment("world.imports_released");
}

int GeometryImport::ImportCount() {
  std::erase_if(imports, [](const auto& import) { return import.expired(); });
  return static_cast<int>(imports.size());
}

Task<std::string> GeometryImport::Text(std::string path, CancelToken token) {
  const HostOperation operation(host);
  const CancelSource wanted(token, host.lifetime.Token());
  co_return DecodeUtf8Lossy(co_await ReadWhole(path, wanted.Token()));
}

std::string GeometryImport::ToUri(const std::string& path) {
  // The jar: prefix is tested on its own because such a URI may lack "://", as in
  // jar:file:/a.apk!/b.glb. A relative path such as models/b.glb is rejected, and an absolute one
  // becomes a file URI.
  if (path.find("://") != path.npos || path.starts_with("jar:")) return path;
  if (!FilePath(path).is_absolute()) throw FormatError("An absolute path is required");
  return Uri::OfFile(path).Text();
}

}  // namespace orvessa
