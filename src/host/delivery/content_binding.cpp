/*
 * Opens the parts of a release into a private BoundContent and then swaps it with host.content.
 * The four Open steps run in order, because later ones use what earlier ones stored: visuals need
 * the models session and its metadata, and the display needs the catalog and the UI atlases.
 * Whichever set is not in use at the end, the new one after a failure or else the previous one,
 * goes to Close. Between binds, a language change replaces just the display provider, through
 * FollowContentLocale.
 */
#include "host/delivery/content_binding.h"

#include <algorithm>

#include "audio/bank/audio_bank.h"
#include "content/local/game_storage_paths.h"
#include "content/release/game_role_content.h"
#include "content/trust/signed_json.h"
#include "content/update/game_download_plan.h"
#include "data/catalog/catalog_content_session.h"
#include "data/catalog/display_data_provider.h"
#include "data/catalog/ui_content_session.h"
#include "data/languages/localization_service.h"
#include "host/delivery/content_jobs.h"
#include "import/texture_bank/texture_bank.h"
#include "measure/startup_timeline.h"
#include "models/bundles/mobile_bundle_resources.h"
#include "models/catalogs/external_model_content.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "ui/icons/icon_texture_cache.h"
#include "world/regions/world_location_catalog.h"

namespace orvessa {
namespace {

// Language that a complete installation has prepared.
constexpr const char* InstalledLocale = "ru";
// Largest declared size accepted for the map index, 2,097,152 bytes. A larger one is refused
// before its content is read.
constexpr std::int64_t MaxLocationIndexBytes = 2 * Mebibyte;

// The wanted language if the catalog has it, otherwise "ru". Both OpenTexts and
// FollowContentLocale choose through this, so they agree on the result for the same catalog.
std::string CatalogLocale(const CatalogContentSession& catalog) {
  const std::string_view wanted = LocalizationService::ContentLocale();
  return std::string(catalog.HasLocale(wanted) ? wanted : InstalledLocale);
}

// Needs the snapshot, catalog and UI of `content` to be set already.
std::shared_ptr<MobileDisplayDataProvider> DisplayOf(const BoundContent& content, std::string locale) {
  return std::make_shared<MobileDisplayDataProvider>(content.gameSnapshot->Identity().ManifestSHA256(),
                                                     std::move(locale), content.gameCatalog, content.gameUI);
}

Task<Snapshot<WorldLocationCatalog>> ReadLocations(std::shared_ptr<ContentDeliverySession> world,
                                                   std::vector<std::string> regions, CancelToken token) {
  using Locations = WorldLocationCatalog;
  co_await ToWorker();
  const std::vector<ContentDeliveryJob>& jobs = world->Jobs();
  // The count comes first: without such a job, find would return the end, which must not be
  // dereferenced.
  Demand(std::ranges::count(jobs, Locations::JobKind, &ContentDeliveryJob::kind) == 1 &&
             std::ranges::find(jobs, Locations::JobKind, &ContentDeliveryJob::kind)->id == Locations::JobId,
         L::T("Внешнему миру требуется точный индекс карт"));
  const Snapshot<ContentJobIndex> job = co_await world->LoadJob(Locations::JobId, token);
  const CatalogDeliveryFile& file = job->Files().front();
  Demand(job->Files().size() == 1 && file.path.ends_with(Locations::FileName) && file.bytes <= MaxLocationIndexBytes,
         L::T("Неверный индекс карт выпуска"));
  const Bytes bytes = co_await GameDownloadPlan::Read(world, job->ID(), file, token);
  co_return std::make_shared<const Locations>(FromSignedJson<WorldLocationManifest>(bytes), regions);
}

template <class Bank>
Task<std::shared_ptr<Bank>> OpenMediaBank(MediaBank kind, const char* otherVersion,
                                          std::shared_ptr<GameContentCoordinator> coordinator, GameSnapshot release,
                                          FilePath mediaCache, CancelToken token) {
  // Ends the opening when either the caller cancels or the coordinator's lifetime is over.
  const CancelSource wanted(token, coordinator->Lifetime());
  co_await ToWorker();
  const GameRoleSnapshot& role = GameRoleContent(coordinator).MediaBankRole(release, kind);
  const std::string& version = role.Reference().version;
  const AssetBlobDownloader& downloader = *coordinator->Downloader();
  // The manifest is named after the role's version, so version 12 asks for 12.json, and its hash
  // and size are taken from the accepted release rather than from the server's answer.
  std::shared_ptr<Bank> bank = co_await Bank::OpenRemote(
      downloader.ConfiguredOrigin().Resolve(kind.originFolder).value(), mediaCache / kind.cacheFolder,
      {version + ".json", role.Release().ManifestHash(), std::ssize(role.Release().ManifestBytes())}, wanted.Token(),
      PartialBanks::Refused, downloader.Options());
  wanted.Token().ThrowIfCancelled();
  // The bank states its own version too, and it has to agree with the role that led to it.
  Demand(bank->Version() == version, otherVersion);
  co_return bank;
}

// Started detached, so no caller could receive an error; it is logged instead. The parameter keeps
// the display alive until it has retired.
Task<> RetireDisplay(std::shared_ptr<MobileDisplayDataProvider> display) {
  try {
    co_await display->Retire();
  } catch (const std::exception& error) {
    LogWarning("Display retire: ", error.what());
  }
}

// Closes the parts that may have running work; the others are freed when nobody uses them any more.
Task<> Close(BoundContent content) {
  // Any part may be null, as a failed bind arrives here half filled. Moving the bundles out drops
  // this reference at the end of the statement, before the switch to the worker.
  if (const auto bundles = std::move(content.mobileVisuals)) bundles->Dispose();
  if (content.gameTextureBank) content.gameTextureBank->Dispose();
  if (content.gameAudioBank) content.gameAudioBank->Dispose();
  co_await ToWorker();
  // The display was built on the catalog, so it retires before the catalog closes.
  if (content.gameDisplay) co_await content.gameDisplay->Retire();
  if (content.gameCatalog) co_await content.gameCatalog->Close();
}

}  // namespace

ContentBinding::ContentBinding(HostState& host, const GameStoragePaths& paths)
    : host(host), paths(paths), languageChanged(L::Changed().Subscribe([this] { FollowContentLocale(); })) {}

Task<> ContentBinding::BindGameContent(Request request) {
  BoundContent next{.gameSnapshot = request.release, .contentUsesASTC = true, .contentASTCYFlip = true};
  std::exception_ptr failure;
  try {
    // The steps get pointers into this coroutine's frame. That holds because each is awaited
    // before the next begins and before the frame goes away.
    co_await OpenJobs(&request, &next);
    co_await OpenVisuals(&request, &next);
    co_await OpenSounds(&request, &next);
    co_await OpenTexts(&request, &next);
    request.token.ThrowIfCancelled();
    // Asked after the long downloads, since the situation may have changed during them. Nothing
    // suspends between these checks and the swap in Install, so the answers still hold there.
    if (request.mayApply && !request.mayApply()) throw CancelledError(request.token);
    if (host.networkWorld || host.modelLoading || host.regionLoading)
      throw InvalidOperationError(L::T("Обновление применяется после выхода из игрового мира"));
  } catch (const std::exception&) {
    // C++ does not allow co_await inside a handler, so the exception is stored, the opened parts
    // are closed below, and then it is thrown again.
    failure = std::current_exception();
  }
  co_await Close(failure ? std::move(next) : Install(std::move(next)));
  if (failure) std::rethrow_exception(failure);
  request.timeline->Mark("bind.install");
}

// Not a coroutine itself: the overlay and host.content are already cleared when the call returns,
// and the returned task carries the old content with it.
Task<> ContentBinding::Release() {
  if (host.content.gameDisplay && host.content.gameDisplay == MobileDisplayOverlay::Current())
    MobileDisplayOverlay::Activate(nullptr);
  return Close(std::exchange(host.content, {}));
}

Task<> ContentBinding::OpenJobs(const Request* request, BoundContent* next) {
  const GameRoleContent roles(request->coordinator);
  const CancelToken token = request->token;
  const auto models = co_await roles.OpenContent(request->release, "models", false, token);
  request->timeline->Mark("bind.models");
  const auto world = co_await roles.OpenContent(request->release, "world", false, token);
  request->timeline->Mark("bind.world");

  const auto listJobs = [=] {
    return std::pair(ContentJobs::RoleJobs(models, Job::Models), ContentJobs::RoleJobs(world, Job::Maps));
  };
  std::tie(next->models, next->regions) = co_await RunOnWorker(listJobs, token);
  // An empty list of models or maps fails the bind here, before the metadata and the banks are
  // opened.
  Demand(!next->models.jobs.empty() && !next->regions.jobs.empty(),
         L::T("Выпуск не содержит игровых моделей или карт"));

  next->externalModels =
      co_await ExternalModelContent::Open(models, token, paths.DataRoot() / GameStoragePaths::DerivedCache);
  next->worldNPCs = next->externalModels->NPCs();
  request->timeline->Mark("bind.modelMetadata");
  // The region ids come from the map jobs listed above, so this has to follow them.
  next->worldLocations = co_await ReadLocations(world, next->regions.jobs.IDs(), token);
  request->timeline->Mark("bind.locations");
}

Task<> ContentBinding::OpenVisuals(const Request* request, BoundContent* next) {
  next->mobileVisuals = co_await MobileBundleResources::Open(next->models.session, request->token);
  const auto isReadyMade = [&](const std::string& id) { return next->mobileVisuals->Index().Find(id) != nullptr; };
  // The null test guards the lookup, which dereferences the bundles. One model id missing from the
  // index makes this false; an empty list of ids makes it true.
  next->mobileCrowdReady = next->mobileVisuals && std::ranges::all_of(next->externalModels->IDs(), isReadyMade);
  request->timeline->Mark("bind.mobileBundles");

  try {
    if (request->release->Index().Contains(TextureMediaBank.role))
      next->gameTextureBank = co_await OpenMediaBank<TextureBank>(
          TextureMediaBank, "Texture bank version differs from signed game role", request->coordinator,
          request->release, paths.DataRoot() / GameStoragePaths::MediaCache, request->token);
  } catch (const Error& error) {
    // A texture bank that cannot be reached is tolerated: gameTextureBank stays null and the bind
    // goes on. Any other error fails the bind.
    if (!TextureBank::IsUnavailable(std::current_exception())) throw;
    // A cancelled run must not continue just because its error looked like an unavailable bank.
    request->token.ThrowIfCancelled();
    LogWarning("OVTextureBank unavailable; signed model companions remain active · ", error.Message());
  }
  request->timeline->Mark("bind.textureBank");
}

// Unlike the texture bank, an audio bank that the release contains but that cannot be opened fails
// the whole bind.
Task<> ContentBinding::OpenSounds(const Request* request, BoundContent* next) {
  if (request->release->Index().Contains(AudioMediaBank.role))
    next->gameAudioBank = co_await OpenMediaBank<AudioBank>(
        AudioMediaBank, "Audio bank version differs from signed game role", request->coordinator, request->release,
        paths.DataRoot() / GameStoragePaths::MediaCache, request->token);
  request->timeline->Mark("bind.audioBank");
}

Task<> ContentBinding::OpenTexts(const Request* request, BoundContent* next) {
  const std::shared_ptr<AssetBlobDownloader> downloader = request->coordinator->Downloader();
  const GameRoleSnapshot& catalog = request->release->Role("catalog");
  next->gameCatalog = co_await CatalogContentSession::OpenFromAccepted(downloader, catalog.Release(),
                                                                       catalog.ScopePrefix(), false, request->token);
  request->timeline->Mark("bind.catalog");

  const auto openAtlases = [downloader, release = request->release] {
    const GameRoleSnapshot& role = release->Role("ui");
    return UIContentSession::OpenFromAccepted(downloader, role.Release(), role.ScopePrefix(), false);
  };
  next->gameUI = co_await RunOnWorker(openAtlases, request->token);
  request->timeline->Mark("bind.ui");

  const std::string locale = CatalogLocale(*next->gameCatalog);
  // A release installed before this start already has "ru" prepared, so preparation is skipped for
  // that pair alone. A fresh download, or another language, goes through it.
  if (!request->installed || locale != InstalledLocale) {
    const auto report = Guarded([this](int ready, int total, std::int64_t readyBytes, std::int64_t totalBytes) {
      ReportGameContent(host,
                        {GameUpdateStage::Preparing, Concat(L::T("Подготовка каталога: "), ready, L::T(" из "), total),
                         readyBytes, totalBytes, ready, total});
    });
    co_await next->gameCatalog->PrepareLocale(locale, request->token, MainThread::Forward(report));
  }
  request->timeline->Mark("bind.locale");
  next->gameDisplay = DisplayOf(*next, locale);
}

BoundContent ContentBinding::Install(BoundContent next) {
  // Listeners are told while the old content is still in host.content, so they can let go of it;
  // ContentBound follows once the new content is fully in place.
  host.ContentUnbinding.Raise();
  std::swap(host.content, next);
  // The indices referred to the lists just swapped out, and may be out of range in the new ones.
  host.selectedModel = host.selectedRegion = 0;
  MobileDisplayOverlay::Activate(host.content.gameDisplay);
  MobileIconTextureCache::Clear();
  host.content.gameDisplay->WarmIconIndex();
  FollowContentLocale();  // the language may have changed meanwhile
  host.ContentBound.Raise();
  return next;
}

void ContentBinding::FollowContentLocale() {
  BoundContent& content = host.content;
  if (!content.gameDisplay || host.lifetime.IsCancelled()) return;
  std::string locale = CatalogLocale(*content.gameCatalog);
  // Compares the language after the fallback: switching from "ru" to one that the catalog lacks
  // changes nothing.
  if (locale == content.gameDisplay->Locale()) return;
  const auto old = std::exchange(content.gameDisplay, DisplayOf(content, std::move(locale)));
  // The overlay moves along if it was showing the old display; an overlay set to something else is
  // left alone.
  if (old == MobileDisplayOverlay::Current()) MobileDisplayOverlay::Activate(content.gameDisplay);
  content.gameDisplay->WarmIconIndex();
  // Retired last, when neither host.content nor the overlay uses the old display.
  RetireDisplay(old).Detach();
}

}  // namespace orvessa
