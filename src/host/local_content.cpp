/*
 * Gathers the catalogs of models, regions and collisions from the configured sources and hands
 * them to the host. Open runs the steps in order on one local BoundContent and moves it into the
 * host only at the end, so a step that throws leaves the host's previous content in place. A
 * source is either delivered, through a session from OpenContent, or packaged, through a local
 * folder. The packaged model sources are checked against the models' session, so that must be
 * settled before they run.
 */
#include "host/local_content.h"

#include "content/delivery/content_delivery_session.h"
#include "content/local/local_asset_reader.h"
#include "host/delivery/content_jobs.h"
#include "host/packaged_manifests.h"
#include "models/catalogs/local_armor_catalog.h"
#include "models/catalogs/local_model_catalog.h"
#include "models/catalogs/world_npc_catalog.h"
#include "models/previews/packaged_preview.h"
#include "protocol/localization.h"
#include "runtime/json.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

// Fixed job id for the model of the animation bank. If an earlier source has already added this
// id, AddAnimationBank fails.
constexpr const char* SelectiveModel = "model-2a209676896c33775e8ef2e2d935f72e";

// The reader owns its copy of the root, so it can outlive the string that it was made from.
CatalogReader ReaderOf(std::string root) { return std::bind_front(&LocalAssetReader::Read, std::move(root)); }

}  // namespace

LocalContent::~LocalContent() {
  // Tasks are stopped before the downloaders are disposed of, since a running task may still be
  // using one.
  StopTasks();
  for (const auto& downloader : downloaders) downloader->Dispose();
}

std::string LocalContent::PackagedRoot(std::string_view directory) const {
  return Concat(settings.packagedRoot, '/', directory);
}

Task<> LocalContent::Open() {
  const CancelToken token = host.lifetime.Token();
  BoundContent content{.contentUsesASTC = settings.contentUsesASTC, .contentASTCYFlip = settings.contentASTCYFlip};
  Manifest sample;
  // Needed as soon as either models or world has no release source. With both configured, the
  // manifest is not read at all.
  if (!settings.models || !settings.world) sample = co_await ReadManifest(host.contentRoot, token);

  content.models.jobs = UsableJobs(sample, Job::Models);
  // Replaces the whole role, jobs and session together, so nothing of the sample is left beside
  // delivered models.
  if (settings.models) content.models = co_await OpenContent("models", Job::Models, *settings.models);
  co_await AddModelFolder(&content, &AdditionalModelRules, {settings.additionalModelDirectory, ""});
  co_await AddModelFolder(&content, &CharacterModelRules, settings.characterModels);
  co_await AddWorldNPCs(&content);
  co_await AddModelFolder(&content, &ArmorModelRules, settings.armorModels);
  co_await AddModelCatalog(&content);
  if (const PackagedFolder& armor = settings.armorBindings; !armor.directory.empty())
    content.armorBindings =
        co_await LocalArmorCatalog::Open(armor.sha256, ReaderOf(PackagedRoot(armor.directory)), token);
  co_await AddAnimationBank(&content);
  co_await AddNativeNPCs(&content);
  co_await AddLegacyNPC(&content);

  content.regions.jobs = UsableJobs(sample, Job::Maps);
  if (settings.world) content.regions = co_await OpenContent("world", Job::Maps, *settings.world);

  // Set before the branch because the packaged case reads its manifest from here.
  host.collisionContentRoot = PackagedRoot(settings.collisionDirectory);
  if (settings.collision) {
    content.collisions = co_await OpenContent("collision", Job::Collisions, *settings.collision);
  } else {
    content.collisions.jobs = UsableJobs(co_await ReadManifest(host.collisionContentRoot, token), Job::Collisions);
  }

  // Index 0 is the fallback when a configured id is not found, so there has to be at least one
  // model. Regions are not required here.
  Demand(!content.models.jobs.empty(), L::T("Проверенные модели отсутствуют"));
  host.selectedModel = content.models.jobs.IndexOf(settings.modelJobId).value_or(0);
  host.selectedRegion = content.regions.jobs.IndexOf(settings.regionJobId).value_or(0);
  // The content must be in place before the event, so that listeners find it. The host is marked
  // ready only after the optional world locations have loaded as well.
  host.content = std::move(content);
  host.ContentBound.Raise();
  if (loadWorldLocations) co_await loadWorldLocations();
  host.metadataReady = true;
  host.status = L::T("Каталоги готовы. 3D загружается после выбора персонажа или открытия просмотра.");
}

Task<RoleContent> LocalContent::OpenContent(std::string role, const char* kind, ReleaseSource source) {
  // The role with a capital becomes a prefix, not a folder: "world" gives WorldAssetCache and
  // WorldReleaseState. Roles therefore share neither cache nor release state.
  const std::string folder = persistentRoot / (ToUpper(role.substr(0, 1)) + role.substr(1));
  const auto downloader = std::make_shared<AssetBlobDownloader>(source.origin, folder + "AssetCache",
                                                                DownloaderOptions{.network = settings.network});
  // Stored before the first wait, so that the destructor disposes of it even if opening the
  // session fails.
  downloaders.push_back(downloader);
  const auto store = std::make_shared<AssetReleaseStore>(folder + "ReleaseState", source.key);
  auto session = co_await ContentDeliverySession::Open(role, std::make_shared<ReleaseFetcher>(downloader), store,
                                                       settings.contentOfflineCache, host.lifetime.Token());
  co_return ContentJobs::RoleJobs(std::move(session), kind);
}

Task<> LocalContent::AddModelFolder(BoundContent* content, const ModelFolderRules* rules, PackagedFolder folder) {
  // An empty directory means that the source is not configured. The other Add steps follow the
  // same rule and leave the content unchanged.
  if (folder.directory.empty()) co_return;
  // The rules supply the error text here, since one function serves several kinds of folder.
  Demand(!content->models.session, rules->needsLocalContent);
  const std::string root = PackagedRoot(folder.directory);
  Manifest manifest = co_await ReadManifest(root, host.lifetime.Token(), rules->largestManifest, folder.sha256);
  AppendModels(content->models.jobs, std::move(manifest), root, *rules);
}

Task<> LocalContent::AddWorldNPCs(BoundContent* content) {
  if (settings.worldNPCs.directory.empty()) co_return;
  Demand(!content->models.session, "Packaged world NPCs require local content");
  const std::string root = PackagedRoot(settings.worldNPCs.directory);
  content->worldNPCs = co_await WorldNPCCatalog::Open(settings.worldNPCs.sha256, ReaderOf(root), host.lifetime.Token());
  // Fails on a mismatch in either direction: ASTC textures with the setting off, or any other
  // encoding with it on.
  Demand((content->worldNPCs->Encoding() == "ASTC") == settings.contentUsesASTC,
         "World NPC texture encoding differs from player setting");
  for (const WorldNPCModel& model : content->worldNPCs->Models()) {
    // Add does the real work inside the check, and its false result for a repeated id becomes the
    // error.
    Demand(content->models.jobs.Add({model.id, Job::Models, Job::Converted, model.files, root, true}),
           "Repeated world NPC model: " + model.id);
  }
}

Task<> LocalContent::AddModelCatalog(BoundContent* content) {
  if (settings.modelCatalog.directory.empty()) co_return;
  // The catalog cannot be combined with delivered models or with the folder of armor models, so
  // both are ruled out before anything is read.
  Demand(!content->models.session && settings.armorModels.directory.empty(),
         "Model catalog conflicts with the configured model source");
  content->modelCatalog = co_await LocalModelCatalog::Open(
      settings.modelCatalog.sha256, ReaderOf(PackagedRoot(settings.modelCatalog.directory)),
      ReaderOf(PackagedRoot(settings.modelBankDirectory)), host.lifetime.Token());
  Demand((content->modelCatalog->Encoding() == "ASTC") == settings.contentUsesASTC,
         "Model catalog texture encoding differs from the player setting");
  // Catalog models do not become jobs, so Add cannot notice a clash. The ids of the jobs gathered
  // so far are compared with the catalog instead.
  for (const auto& job : content->models.jobs)
    Demand(!content->modelCatalog->Contains(job->id), "Repeated packaged/catalog model: " + job->id);
}

// The job's single file is the geometry; clips are read when they are played.
Task<> LocalContent::AddAnimationBank(BoundContent* content) {
  const PackagedFolder& folder = settings.animationBank;
  if (folder.directory.empty()) co_return;
  Demand(!content->models.session, "Packaged animation bank requires local preview");
  const std::string root = PackagedRoot(folder.directory);
  const Bytes text =
      co_await LocalAssetReader::Read(root, ModelAnimationManifest::FileName, Mebibyte, false, host.lifetime.Token());
  // The hash is checked on the raw bytes before they are decoded or parsed. The expected size is
  // taken from the text itself, so only the hash can differ.
  VerifyBytes(text, DeliveredFile::Of(folder.sha256, std::ssize(text)));
  const auto bank =
      std::make_shared<const ModelAnimationBank>(FromJson<ModelAnimationManifest>(SkipMark(DecodeUtf8(text))));
  const DeliveredFile& geometry = bank->Geometry();
  // The preview shares ownership of the bank, which therefore lives on with the job after this
  // function returns.
  Demand(content->models.jobs.Add(
             {.id = SelectiveModel,
              .kind = Job::Models,
              .status = Job::Converted,
              .outputs = {{geometry.path, geometry.sha256, geometry.bytes}},
              .localRoot = root,
              .preview = std::make_shared<const PackagedPreview>(PackagedPreview{bank, nullptr, nullptr, nullptr})}),
         "Eager and selective model duplicate");
}

Task<> LocalContent::AddNativeNPCs(BoundContent* content) {
  const PackagedFolder& folder = settings.nativeNPC;
  if (folder.directory.empty()) co_return;
  Demand(!content->models.session, "Packaged NPC preview requires local content");
  const auto npcs =
      co_await NativeNPCPreview::Open(PackagedRoot(folder.directory), folder.sha256, host.lifetime.Token());
  for (const Snapshot<NativeNPCPreview::Model>& model : npcs->Models()) {
    // Each preview holds the whole package as well as its own model, so the package stays alive as
    // long as one of these jobs does.
    const auto preview =
        std::make_shared<const PackagedPreview>(PackagedPreview{model->animationBank, npcs, model, nullptr});
    // The root depends on the model: one with an animation bank is read from the package's
    // animation root, any other from its ordinary root.
    Demand(content->models.jobs.Add(
               {.id = model->id,
                .kind = Job::Models,
                .status = Job::Converted,
                .outputs = {model->File()},
                .localRoot = model->animationBank ? npcs->AnimationRootFor(*model) : npcs->RootFor(*model),
                .preview = preview}),
           "Duplicate packaged NPC model");
  }
}

Task<> LocalContent::AddLegacyNPC(BoundContent* content) {
  const PackagedFolder& folder = settings.legacyNPC;
  if (folder.directory.empty()) co_return;
  Demand(!content->models.session, "Legacy inspector requires local content");
  const auto npc =
      co_await LegacyNPCPreview::Open(PackagedRoot(folder.directory), folder.sha256, host.lifetime.Token());
  // The id and the file come from the package itself, not from the settings. Only the last member
  // of the preview is set, whereas native NPCs use the ones before it.
  Demand(content->models.jobs.Add(
             {.id = npc->Source().id,
              .kind = Job::Models,
              .status = Job::Converted,
              .outputs = {npc->Source().File()},
              .localRoot = npc->Root(),
              .preview = std::make_shared<const PackagedPreview>(PackagedPreview{nullptr, nullptr, nullptr, npc})}),
         "Duplicate legacy model");
}

}  // namespace orvessa
