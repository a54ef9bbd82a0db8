/*
 * Runs the delivery of game content from opening the storage to content that is ready to play, and
 * the checks and refreshes that follow. Start and RefreshWorldCatalog both end in Deliver, which
 * updates, binds, sweeps and prefetches in that order. A Busy object spans each run, gives it one
 * cancel token and guards the shared flags in the host state. Requests for the next start are kept
 * in the preferences until a delivery has completed.
 */
#include "host/delivery/delivery_startup.h"

#include "content/local/game_storage_paths.h"
#include "content/release/role_version_memo.h"
#include "content/transfer/network_failure_report.h"
#include "content/update/content_update.h"
#include "engine/device/device_facts.h"
#include "host/delivery/cache_sweep.h"
#include "host/delivery/content_binding.h"
#include "host/delivery/startup_files.h"
#include "import/pacing/committed_engine_load_gate.h"
#include "measure/load_profiler.h"
#include "measure/startup_timeline.h"
#include "models/bundles/mobile_bundle_resources.h"
#include "models/catalogs/model_metadata_cache.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/preferences.h"

namespace orvessa {
namespace {

// A refresh waits up to 30 seconds for running loads to finish, looking again every 32
// milliseconds.
constexpr double RefreshPatienceSeconds = 30, RefreshPollSeconds = 0.032;

GameReleaseCapabilities CapabilitiesOf(int versionCode) {
  using Capabilities = GameReleaseCapabilities;
  // The geometry-only threshold is tested first, so a version code that passes both gets that
  // renderer.
  return versionCode >= Capabilities::FirstVersionCodeOf(Capabilities::GeometryOnlyABI)
             ? Capabilities::WithGeometryOnlyRenderer(versionCode)
         : versionCode >= Capabilities::FirstVersionCodeOf(Capabilities::SourceWorldABI)
             ? Capabilities::WithSourceWorldRenderer(versionCode)
             : Capabilities(versionCode, 1, Capabilities::CatalogABI());
}

// The coordinator is disposed after the content has closed, even when closing fails. Both
// arguments are held by value, so this can run on after DeliveryStartup is gone.
Task<> FinishGameContent(Task<> closing, std::shared_ptr<GameContentCoordinator> coordinator) {
  co_await ToWorker();
  try {
    co_await closing;
  } catch (const std::exception& error) {
    LogWarning(L::T("Закрытие ресурсов: "), error.what());
  }
  coordinator->Dispose();
}

}  // namespace

// Marks a start, check or refresh as running, and holds its cancel token. Only one runs at a time.
class DeliveryStartup::Busy {
 public:
  explicit Busy(DeliveryStartup& owner, const CancelToken& caller = {}) : owner(owner), operation(owner.host) {
    owner.host.gameUpdateBusy = true;
    owner.host.gameContentProgress.reset();
    ++owner.host.gameContentRevision;
    // The token ends with either the caller's or the host's lifetime. CancelGameContentUpdate
    // reaches the run through this same source.
    token = owner.gameUpdateRequest.emplace(caller, owner.host.lifetime.Token()).Token();
  }
  ~Busy() {
    // Without a source, a later cancel request finds nothing to do. The revision is raised after
    // the flag, so whoever sees the new number also sees the idle state.
    owner.gameUpdateRequest.reset();
    owner.host.gameUpdateBusy = false;
    ++owner.host.gameContentRevision;
  }

  CancelToken token;

 private:
  DeliveryStartup& owner;
  const HostOperation operation;
};

DeliveryStartup::DeliveryStartup(HostState& host, const HostSettings& settings, GameStoragePaths& paths,
                                 const DeviceFacts& facts)
    : packs(host),
      host(host),
      settings(settings),
      paths(paths),
      facts(facts),
      binding(std::make_unique<ContentBinding>(host, paths)),
      sweep(std::make_unique<CacheSweep>(host, paths)) {}

DeliveryStartup::~DeliveryStartup() {
  // The running operation is cancelled and the tasks are stopped before the content is released,
  // so that no bind can install anything afterwards.
  CancelGameContentUpdate();
  StopTasks();
  if (gameContent) FinishGameContent(binding->Release(), gameContent).Detach();
}

Task<> DeliveryStartup::Start() {
  const Busy busy(*this);
  try {
    co_await StartGameDelivery(busy.token, {});
  } catch (const CancelledError&) {
    SetGameContentNotice(host, L::T("Подготовка отменена. Скачанные файлы сохранены."));
    throw;
  }
}

Task<> DeliveryStartup::RetryGameContentStartup() {
  // Does nothing when the state does not allow a retry.
  if (!GameContentCanRetry()) co_return;
  try {
    // Start has already shown the notice for a cancellation, which is why that handler is empty.
    // Other errors get theirs here.
    co_await Start();
  } catch (const CancelledError&) {
  } catch (const std::exception& error) {
    SetGameContentNotice(host, L::T("Не удалось подготовить ресурсы: ") + error.what());
  }
}

Task<> DeliveryStartup::CheckGameContentUpdates() {
  if (!gameContent || !IsIdle()) co_return;
  const Busy busy(*this);
  try {
    // Looks for a release without applying it. The result stays in newerReleaseWaits, from which
    // the notice is chosen.
    co_await FindCandidate(busy.token);
    SetGameContentNotice(host, HasGameContentUpdate()
                                   ? L::T("Обновление найдено. При следующем запуске файлы загрузятся до входа в игру.")
                                   : L::T("Установлена актуальная версия ресурсов."));
  } catch (const CancelledError&) {
    SetGameContentNotice(host, L::T("Проверка отменена. Скачанные файлы сохранены."));
  } catch (const std::exception& error) {
    SetGameContentNotice(host, L::T("Не удалось проверить обновление: ") + error.what());
  }
}

void DeliveryStartup::CancelGameContentUpdate() {
  // Cancels through a copy, because the run may end inside the call and reset its source.
  if (const std::optional<CancelSource> request = gameUpdateRequest) request->Cancel();
}

bool DeliveryStartup::GameContentApplyRequested() const { return host.usesGameDelivery && Prefs().GetInt(ApplyKey); }

void DeliveryStartup::ScheduleGameContentUpdate() {
  if (!HasGameContentUpdate() || host.gameUpdateBusy) return;
  // Stays set until a delivery completes, so an interrupted start does not lose the request.
  Prefs().Set(ApplyKey, 1);
  Prefs().Save();
  SetGameContentNotice(
      host,
      L::T("Обновление будет применено после перезапуска игры. Текущая сессия продолжает использовать свою версию."));
}

void DeliveryStartup::ScheduleFullGameContentVerification() {
  if (!host.usesGameDelivery || host.gameUpdateBusy) return;
  Prefs().Set(VerifyKey, 1);
  Prefs().Save();
  SetGameContentNotice(host, L::T("Полная проверка файлов включена для следующего запуска игры."));
}

Task<bool> DeliveryStartup::RefreshWorldCatalog(Question callerCanApply, CancelToken token, Question callerCurrent) {
  if (!gameContent || !IsIdle()) co_return false;
  const GameSnapshot before = host.content.gameSnapshot;
  const bool wasReady = host.metadataReady;
  const Busy busy(*this, token);
  try {
    co_await FindCandidate(busy.token);
    // The co_await has to stand inside the try block: returning the task itself would let its
    // errors pass the handler below.
    co_return co_await ApplyCandidate(std::move(callerCanApply), busy.token, std::move(callerCurrent));
  } catch (const std::exception&) {
    // Deliver clears metadataReady early. If the same snapshot is still bound, the old content
    // remains usable and gets its flag back; after a swap, the flag stays as the run left it.
    if (host.content.gameSnapshot == before) host.metadataReady = wasReady;
    throw;
  }
}

// Returns false when there is nothing newer or the moment does not suit. A cancelled token, or a
// caller that is no longer current, ends it with CancelledError instead.
Task<bool> DeliveryStartup::ApplyCandidate(Question callerCanApply, CancelToken token, Question callerCurrent) {
  const auto requireCurrent = [=] {
    if (token.IsCancelled() || (callerCurrent && !callerCurrent())) throw CancelledError(token);
  };
  const Question mayApply = [=, this] {
    requireCurrent();
    // An empty callerCanApply means no here, whereas an empty mayApply in a bind request means
    // yes.
    return CanApplyWorldCatalog() && callerCanApply && callerCanApply();
  };
  requireCurrent();
  if (!HasGameContentUpdate()) {
    SetGameContentNotice(host, L::T("Каталог карт актуален. Новые территории в выпуске пока не опубликованы."));
    co_return false;
  }

  const auto inWorld = [this] { return host.networkWorld || host.networkWorldPreparing; };
  // Waiting makes sense for loads, which end by themselves. Being in the world, or entering it,
  // skips or ends the wait.
  if (!inWorld() && !mayApply()) {
    SetGameContentNotice(host, L::T("Завершение предыдущей загрузки перед обновлением карт…"));
    const double deadline = Clock::System().Now() + RefreshPatienceSeconds;
    while (!mayApply() && !inWorld() && Clock::System().Now() < deadline) co_await Delay(RefreshPollSeconds, token);
  }
  // Asked again, as the loop may also have ended by the deadline or by entering the world.
  if (!mayApply()) {
    SetGameContentNotice(
        host, host.networkWorld
                  ? L::T("Найден новый каталог карт. Выйдите из мира, чтобы безопасно применить обновление.")
                  : L::T("Найден новый каталог карт. Дождитесь текущей загрузки и повторите проверку карт."));
    co_return false;
  }
  // The question goes along and is put once more right before the swap, because the download in
  // between can take long.
  co_await StartGameDelivery(token, mayApply);
  token.ThrowIfCancelled();
  SetGameContentNotice(host, L::T("Каталог карт обновлён. Ресурсы нужной области загрузятся при входе."));
  co_return true;
}

// The single pending operation is the refresh itself.
bool DeliveryStartup::CanApplyWorldCatalog() const {
  const CommittedEngineLoadGate::Counts imports = CommittedEngineLoadGate::State();
  return !host.networkWorld && !host.networkWorldPreparing && !host.modelLoading && !host.regionLoading &&
         host.pendingOperations == 1 && imports.active == 0 && imports.waiting == 0;
}

Task<> DeliveryStartup::FindCandidate(CancelToken token) {
  const GameSnapshot candidate = co_await gameContent->CheckForUpdate(token, Reporter());
  const GameSnapshot& bound = host.content.gameSnapshot;
  // Any other identity counts as newer; no order between releases is compared. With nothing bound,
  // each candidate counts.
  host.activity.newerReleaseWaits = !bound || candidate->Identity() != bound->Identity();
}

// Wraps Deliver so that the timeline is logged once with its outcome: ready, cancelled or failed
// with the error's name. Errors continue to the caller.
Task<> DeliveryStartup::StartGameDelivery(CancelToken token, Question mayApply) {
  const auto timeline = std::make_shared<StartupTimeline>();
  timeline->Mark(Concat("launch", static_cast<std::int64_t>(LoadProfiler::Now())));
  try {
    co_await Deliver(timeline, std::move(token), std::move(mayApply));
    timeline->Log("ready");
  } catch (const CancelledError&) {
    timeline->Log("cancelled");
    throw;
  } catch (const std::exception& error) {
    timeline->Log(Concat("failed:", ErrorName(error)));
    throw;
  }
}

Task<> DeliveryStartup::Deliver(std::shared_ptr<StartupTimeline> timeline, CancelToken token, Question mayApply) {
  // A retry or refresh reuses the coordinator that the first successful opening stored.
  if (!gameContent) co_await OpenStorage(token);
  timeline->Mark("storage");
  ModelMetadataCache::Preload(paths.DataRoot() / GameStoragePaths::DerivedCache);
  host.metadataReady = false;

  // The update may outlive this object, but the token is cancelled before that.
  ContentUpdate::Options options{.fullVerification = Prefs().GetInt(VerifyKey) != 0, .progress = Reporter()};
  options.mark = [timeline](std::string_view stage) { timeline->Mark(stage); };
  options.mayApply = mayApply;
  options.bind = [this, timeline, mayApply](GameSnapshot release, bool installed, CancelToken run) {
    return binding->BindGameContent({gameContent, std::move(release), installed, mayApply, timeline, std::move(run)});
  };
  // Phones ask for the bundles of their device variant; other devices pass an empty variant.
  const std::string variant = facts.isPhone ? MobileBundleResources::DeviceVariant() : "";
  const auto update =
      std::make_shared<ContentUpdate>(gameContent, std::bind_front(PrepareStartupFiles, gameContent, variant));
  const ContentUpdate::Result result = co_await update->Run(std::move(options), token);
  host.content.gameSnapshot = result.release;
  host.activity.newerReleaseWaits = false;

  // Has to follow the update, since the sweep keeps the files of the release that is installed and
  // bound by now. Its own failures are logged there, but a cancellation ends the delivery.
  co_await sweep->SweepStaleCache(result.release, gameContent, token);
  timeline->Mark("sweep");
  co_await packs.PrefetchWorldPacks(gameContent->Downloader(), token);
  timeline->Mark("worldpacks");
  token.ThrowIfCancelled();

  // Cleared after all steps above, so a run that fails or is cancelled leaves both requests for
  // the next start. An offline result also leaves the verification pending.
  Prefs().Set(ApplyKey, 0);
  if (!result.offline) Prefs().Set(VerifyKey, 0);
  Prefs().Save();
  host.metadataReady = true;
  ReportGameContent(host,
                    {GameUpdateStage::MetadataReady, L::T("Игровые файлы готовы. Можно входить в игру.") +
                                                         (result.prepared ? result.prepared->ChangeSummary() : "")});
}

Task<> DeliveryStartup::OpenStorage(CancelToken token) {
  NetworkFailureReport::SetGameFolder(settings.game->origin);
  // Older data is moved before the coordinator opens its folders under the data root.
  co_await paths.MigrateLegacy(Reporter(), token);
  // Captures copies of the settings, so the worker does not touch this object.
  const auto open = [root = paths.DataRoot(), source = *settings.game, network = settings.network,
                     versionCode = settings.gameApplicationVersionCode,
                     build = facts.appVersion + "/" + facts.buildId] {
    // The memo is tied to the build: app version 1.4 with build id 77 gives "1.4/77".
    const RoleVersionMemo memo(root / GameStoragePaths::DerivedCache / "role-versions-v1.txt", build);
    return std::make_shared<GameContentCoordinator>(
        std::make_shared<AssetBlobDownloader>(source.origin, root / GameStoragePaths::AssetCache,
                                              DownloaderOptions{.network = network}),
        GameContentCoordinator::StateDirectoryForOrigin(root / GameStoragePaths::ReleaseState, source.origin),
        source.key, CapabilitiesOf(versionCode), memo.Wrap(GameRoleVersion));
  };
  // Assigned after a successful opening; if it throws, gameContent stays empty and the next
  // attempt opens again.
  gameContent = co_await RunOnWorker(open, token);
}

GameProgressSink DeliveryStartup::Reporter() {
  return MainThread::Forward(Guarded([this](GameUpdateProgress progress) {
    // Reports are forwarded to the main thread and may arrive after their run has ended; they are
    // then dropped, so they cannot replace the final notice.
    if (host.gameUpdateBusy) ReportGameContent(host, std::move(progress));
  }));
}

}  // namespace orvessa
