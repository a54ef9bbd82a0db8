/*
 * Prepares the files of a model and builds its template from one of four sources: a mobile bundle,
 * a starter armor resource, a job of the bound content or the packaged catalog. Preparation is
 * optional and shared through `preparations`, keyed by job. Loading goes from LoadNetworkAvatar to
 * LoadSource, which picks the source and registers the template together with a callback that
 * frees what it was made from. Many steps suspend, so the session or the bundles are held in
 * locals, and compared again where a change would matter.
 */
#include "host/models/model_files.h"

#include "content/release/game_release_snapshot.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "host/geometry/bank_geometry.h"
#include "host/host_configuration.h"
#include "import/astc/astc_content_files.h"
#include "import/astc/editor_astc_decode_scope.h"
#include "import/pacing/gltf_import_slim.h"
#include "import/pacing/visual_publication_scheduler.h"
#include "measure/asset_load_diagnostics.h"
#include "measure/game_performance.h"
#include "models/bundles/mobile_bundle_resources.h"
#include "models/catalogs/external_model_content.h"
#include "models/catalogs/local_model_catalog.h"
#include "models/catalogs/starter_armor.h"
#include "models/templates/avatar_hair_attachment.h"
#include "models/templates/avatar_skin_bounds.h"
#include "models/templates/avatar_template_resources.h"
#include "protocol/localization.h"
#include "runtime/resources.h"

namespace orvessa {
namespace {

// Takes the first output that ends in .glb. It returns a copy, which does not depend on the job's
// list.
std::optional<Output> GeometryOf(const Job& job) {
  const auto found = std::ranges::find_if(job.outputs, [](const Output& file) { return file.path.ends_with(".glb"); });
  return found == job.outputs.end() ? std::nullopt : std::optional(*found);
}

}  // namespace

ModelFiles::ModelFiles(HostState& host, ContentJobs& jobs, BankGeometry& bank, GeometryImport& geometry,
                       const HostSettings& settings)
    : host(host),
      jobs(jobs),
      bank(bank),
      geometry(geometry),
      settings(settings),
      // Destroys the templates of the previous bundles, so that they do not count against the budgets of the new ones.
      unbinding(host.ContentUnbinding.Subscribe([this] {
        // `this->` selects the member, since the constructor's parameter of the same name is not
        // captured. Without bound bundles nothing is closed here.
        if (this->host.content.mobileVisuals) AvatarTemplateResources::CloseOwner(this);
      })) {}

// Tasks are stopped first. In the other order a load that is still running could register a
// template after its owner was closed.
ModelFiles::~ModelFiles() {
  StopTasks();
  AvatarTemplateResources::CloseOwner(this);
}

bool ModelFiles::IsMobile(const std::string& id) const {
  return host.content.mobileVisuals && host.content.mobileVisuals->Index().Find(id);
}

bool ModelFiles::NetworkAvatarFilesInFlight(const std::string& jobId) const {
  const auto found = preparations.find(jobId);
  return found != preparations.end() && !found->second.IsCompleted();
}

// Finished entries must go first, because try_emplace keeps an existing entry: an old result for
// this job would block the new one. Work that is still running is kept, and the new work is then
// not recorded.
void ModelFiles::ShareAvatarFilePreparation(const std::string& jobId, Task<> work) {
  std::erase_if(preparations, [](const auto& entry) { return entry.second.IsCompleted(); });
  work.Ignore();
  preparations.try_emplace(jobId, std::move(work));
}

Task<> ModelFiles::PrepareNetworkAvatarFiles(std::string jobId, CancelToken token) {
  token.ThrowIfCancelled();
  if (NetworkAvatarFilesInFlight(jobId)) {
    try {
      // The entry exists, as the check above has just found it, so the index operator inserts
      // nothing.
      co_return co_await preparations[jobId].Until(token);
    } catch (const std::exception&) {
      // Ends here if this caller was cancelled. Otherwise the shared work failed, perhaps only
      // because its starter was cancelled: when A starts a job, B joins and A cancels, B goes on
      // below with its own attempt.
      token.ThrowIfCancelled();
    }
  }
  const Task<> own = PrepareCore(jobId, token);
  ShareAvatarFilePreparation(jobId, own);
  co_await own;
}

Task<> ModelFiles::PrepareCore(std::string jobId, CancelToken token) {
  const GeometryImport::Session session = host.content.models.session;
  const std::shared_ptr<Job> job = host.content.models.jobs.Find(jobId);
  // Nothing to prepare is not an error. Starter armor is read from a resource and mobile models
  // from bundles, so neither has job files to fetch.
  if (!session || !job || StarterArmor::Contains(jobId) || IsMobile(jobId) || host.lifetime.IsCancelled()) co_return;
  const auto flow = AssetLoadDiagnostics::BeginFlow(jobId);
  const HostOperation operation(host);
  const CancelSource wanted(token, host.lifetime.Token());
  co_await jobs.BindJob(session, job, token);
  const std::optional<Output> file = GeometryOf(*job);
  // A true result from the bank ends the preparation; the ASTC companion is considered only after
  // a false one.
  if (!file || co_await bank.Prepare(session, job, *file, wanted.Token())) co_return;

  if (!job->FindOutput(Concat(file->path, ASTCCompanionSuffix))) {
    co_await jobs.ContentFile(session, job, *file, token);
  } else if (host.content.contentUsesASTC) {
    auto stage = AssetLoadDiagnostics::Measure(AssetLoadStage::AstcPrepare, token);
    co_await ASTCContentFiles::Prepare(session, jobId, file->path, wanted.Token());
    // Not reached when Prepare throws, so a failed or cancelled stage is not marked complete.
    stage.Complete();
  }
}

Task<Ref<SceneObject>> ModelFiles::LoadNetworkAvatar(std::string jobId, Ref<SceneObject> parent, CancelToken token) {
  const auto flow = AssetLoadDiagnostics::BeginFlow(jobId);
  const Ref<SceneObject> made = co_await LoadSource(jobId, parent, std::move(token));
  // Hair comes before Freeze, which thus works on the finished template.
  if (jobId.starts_with("character-")) AvatarHairAttachment::Attach(*made);
  AvatarSkinBounds::Freeze(*made);
  co_return made;
}

Task<Ref<SceneObject>> ModelFiles::LoadSource(std::string jobId, Ref<SceneObject> parent, CancelToken token) {
  // Starter armor wins even if a bundle contains the same id.
  if (!StarterArmor::Contains(jobId) && IsMobile(jobId)) co_return co_await LoadMobileAvatar(jobId, parent, token);
  // Owned by this coroutine until Release, so a failed import does not leave a half-built object
  // in the scene.
  Owned<SceneObject> made(SceneObject::Create(jobId, parent.WasSet() ? &*parent : nullptr));
  LoadedImport import =
      co_await (StarterArmor::Contains(jobId) ? LoadStarterArmor(jobId, made, token) : LoadJob(jobId, made, token));
  GltfImportSlim::Track(import);
  // The callback keeps its own copy of the import, which lives as long as the template's
  // registration.
  AvatarTemplateResources::Register(this, made, [import]() mutable { GeometryImport::ReleaseImport(import); });
  co_return made.Release();
}

Task<Ref<SceneObject>> ModelFiles::LoadMobileAvatar(std::string id, Ref<SceneObject> parent, CancelToken token) {
  const std::shared_ptr<MobileBundleResources> owner = host.content.mobileVisuals;
  ResourceLease<Ref<SceneObject>> lease = co_await owner->AcquireAsync(id, token);
  const VisualPublicationScheduler::Scope slot = co_await VisualPublicationScheduler::WaitAsync(token);
  // The bundles may have been replaced during either wait. Nothing below suspends, so the clone is
  // made and registered while its bundles are still the bound ones.
  if (owner != host.content.mobileVisuals) throw CancelledError();

  const auto scope = GamePerformance::Measure("Actors.NativeTemplateInstantiate");
  Owned<SceneObject> made(lease.Value()->Clone(parent.WasSet() ? &*parent : nullptr));
  made->name = std::move(id);
  // The lease moves into the callback: the bundle's resources stay leased until the template is
  // retired.
  AvatarTemplateResources::Register(this, made, [lease = std::move(lease)]() mutable { lease.Dispose(); });
  co_return made.Release();
}

Task<LoadedImport> ModelFiles::LoadStarterArmor(std::string jobId, Ref<SceneObject> into, CancelToken token) {
  std::optional<Bytes> glb = ReadResource("StarterArmor/" + jobId, "glb");
  if (!glb) throw InvalidOperationError("Starter armor resource missing: " + jobId);
  return geometry.Load(Concat(settings.packagedRoot, "/", jobId, ".glb"), into, std::move(token),
                       Share(std::move(*glb)));
}

Task<LoadedImport> ModelFiles::LoadJob(std::string jobId, Ref<SceneObject> into, CancelToken token) {
  const GeometryImport::Session session = host.content.models.session;
  std::shared_ptr<Job> job = host.content.models.jobs.Find(jobId);
  // The job made from the catalog is not added to the bound jobs, so the next load of this id asks
  // the catalog again.
  if (!job) job = co_await CatalogJob(jobId, token);
  co_await jobs.BindJob(session, job, token);
  const std::optional<Output> file = GeometryOf(*job);
  // Unlike preparation, which just returns, a load cannot go on without geometry.
  Demand(file.has_value(), "Model job has no geometry: " + jobId);
  co_return co_await geometry.LoadGeometry(session, job, *file, into, token);
}

Task<std::shared_ptr<Job>> ModelFiles::CatalogJob(std::string jobId, CancelToken token) {
  const std::shared_ptr<LocalModelCatalog> catalog = host.content.modelCatalog;
  if (!catalog || !catalog->Contains(jobId))
    throw InvalidOperationError(L::T("Модель ещё не включена в APK: ") + jobId);
  const Snapshot<ModelCatalogSelection> selection = co_await catalog->Load(jobId, token);
  // With the root "P", the directory "bank" and the selection "m1", the files are below
  // "P/bank/m1".
  const std::string root = Concat(settings.packagedRoot, "/", settings.modelBankDirectory, "/", selection->root);
  co_return std::make_shared<Job>(
      Job{jobId, Job::Models, Job::Converted, selection->files, root, /*verifiedCatalog=*/true});
}

std::string ModelFiles::MobilePreparationRelease() const {
  const BoundContent& content = host.content;
  // Mobile bundles must not be bound: LoadSource would prefer them, and the tool would get a
  // bundled model instead of the source.
  if (!Engine::Current().device.facts.isEditor || !host.metadataReady || host.modelLoading || host.regionLoading ||
      !content.gameSnapshot || !content.externalModels || content.mobileVisuals)
    throw InvalidOperationError("Preparation needs an Editor gallery with authenticated source models ready");
  return content.gameSnapshot->Identity().ManifestSHA256();
}

Task<Ref<SceneObject>> ModelFiles::LoadMobilePreparationSource(std::string expectedRelease, std::string id,
                                                               Ref<SceneObject> parent,
                                                               std::shared_ptr<IEditorASTCDecoder> decoder,
                                                               CancelToken token) {
  // Declared first, so that it covers the whole load and is destroyed last.
  const EditorASTCDecodeScope decoding(std::move(decoder));
  Demand(MobilePreparationRelease() == expectedRelease && host.content.externalModels->ContainsModel(id),
         "Mobile preparation input is absent from the pinned release");
  const GeometryImport::Session session = host.content.models.session;
  const Ref<SceneObject> made = co_await LoadNetworkAvatar(std::move(id), parent, token);
  // From here each failure retires the template, including a throw from MobilePreparationRelease.
  // Dismiss hands it over to the caller.
  AtExit retire([&] { AvatarTemplateResources::Retire(made); });
  token.ThrowIfCancelled();
  // The load suspends, so both session and release are compared again; the first check holds only
  // for the start.
  Demand(session == host.content.models.session && MobilePreparationRelease() == expectedRelease,
         "Source release changed during mobile preparation");
  made->SetActive(false);
  retire.Dismiss();
  co_return made;
}

}  // namespace orvessa
