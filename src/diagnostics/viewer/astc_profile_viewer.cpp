/*
 * Fetches an ASTC profile, or opens the stored one, loads its geometry and aims the viewer's
 * camera at it. `ShowASTCProfile` removes the old content, then runs `Prepare` for the files and
 * `Show` for the scene, on one cancel token. `request` exists just as long as this runs, so it
 * also tells whether the viewer is loading. Errors and cancellation end as a text in the host's
 * status.
 */
#include "diagnostics/viewer/astc_profile_viewer.h"

#include <algorithm>

#include "diagnostics/viewer/model_bounds.h"
#include "engine/device/device_facts.h"
#include "engine/render/texture_format.h"
#include "protocol/localization.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

constexpr float DistanceForSize = 1.2f, NearestStart = 1, FarthestStart = 6, Farthest = 12, LowestCamera = 0.3f;

}  // namespace

ASTCProfileViewer::ASTCProfileViewer(HostState& host, const HostSettings& settings, const DeviceFacts& facts,
                                     FilePath persistentRoot, Stage stage)
    : host(host),
      settings(settings),
      facts(facts),
      persistentRoot(persistentRoot),
      stage(std::move(stage)),
      loader(persistentRoot) {}

// The tasks use the downloader, so they are cancelled and stopped before it is disposed of.
ASTCProfileViewer::~ASTCProfileViewer() {
  Cancel();
  StopTasks();
  if (downloader) downloader->Dispose();
}

Task<> ASTCProfileViewer::ShowASTCProfile(bool offline) {
  if (host.modelLoading || host.regionLoading || !settings.astcProfile) co_return;
  const HostOperation operation(host);
  const CancelToken token = request.emplace(host.lifetime.Token()).Token();
  host.modelLoading = true;
  // Ends the loading state however the coroutine is left: by success, cancellation or error.
  const Subscription ending([this] {
    host.modelLoading = false;
    request.reset();
  });
  try {
    // Checked before anything is unloaded, so a device without this format keeps what it is
    // showing.
    if (!facts.textures.contains(TextureFormat::Astc6x6))
      throw NotSupportedError(L::T("Устройство не поддерживает ASTC6×6"));
    // The old content goes first, so that it does not share memory with the new. A later failure
    // therefore leaves the stage empty.
    stage.unload();
    Unload();
    co_await Show(co_await Prepare(offline, token), token);
    host.status = L::T("ASTC-профиль · качество, ориентация и память требуют проверки");
  } catch (const CancelledError&) {
    host.status = L::T("Загрузка ASTC отменена");
  } catch (const std::exception& error) {
    host.status = L::T("Не удалось открыть ASTC: ") + error.what();
    LogException("[Content] The ASTC profile did not open", error);
  }
}

void ASTCProfileViewer::Cancel() {
  // Works on a copy, because `request` is reset when the operation ends, which must not destroy
  // the source while it is being cancelled.
  if (const std::optional<CancelSource> running = request) running->Cancel();
}

void ASTCProfileViewer::Unload() {
  root = {};
  import.reset();
}

Task<PreparedASTCProfile> ASTCProfileViewer::Prepare(bool offline, CancelToken token) {
  const ReleaseSource& source = *settings.astcProfile;
  // Created at the first use and kept for later calls.
  if (!downloader) {
    downloader = std::make_shared<AssetBlobDownloader>(source.origin, persistentRoot / "ASTCProfileCache",
                                                       DownloaderOptions{.network = settings.network});
  }
  host.status = offline ? L::T("Открываем сохранённый ASTC-профиль…") : L::T("Проверяем ASTC-профиль…");
  const auto store = std::make_shared<AssetReleaseStore>(persistentRoot / "ASTCProfileState", source.key);
  const auto session = co_await ContentDeliverySession::Open("world", std::make_shared<ReleaseFetcher>(downloader),
                                                             store, offline, token);

  // Marks that this coroutine is still running. Progress is forwarded to the main thread and may
  // arrive late; the expired weak pointer then keeps it from overwriting a newer status.
  const auto preparing = std::make_shared<char>();
  const auto report = [this, still = std::weak_ptr(preparing)](ContentFileProgress progress) {
    if (!still.expired())
      host.status = L::F("Подготовка ASTC: {0}/{1} частей файла", progress.readyChunks, progress.totalChunks);
  };
  co_return co_await ASTCProfileDelivery::Prepare(session, settings.astcProfileJob, token, MainThread::Forward(report));
}

Task<> ASTCProfileViewer::Show(PreparedASTCProfile profile, CancelToken token) {
  token.ThrowIfCancelled();
  host.status = L::T("Создание 3D-профиля…");
  // Declared before the candidate, so that on an error the candidate is destroyed first. The
  // members are replaced only after the load has succeeded.
  LoadedImport loaded;
  Owned<SceneObject> candidate(SceneObject::Create("ASTCProfileCandidate"));
  loaded = co_await loader.Load(std::move(profile),
                                {.parent = *candidate, .astcIsYFlipped = settings.astcProfileYFlip, .token = token});
  // The cancellation may have come while the geometry was loading.
  token.ThrowIfCancelled();
  import = std::move(loaded);
  root = std::move(candidate);

  const Bounds bounds = BoundsOf(*root);
  SceneObject& target = SceneObject::Create("ASTCInspectionTarget", &*root);
  target.SetPosition(bounds.center);
  // The diagonal of the bounds sets the distance: a diagonal of 3 gives 3.6, one of 0.5 gives 0.6
  // and is raised to 1, one of 10 gives 12 and is lowered to 6.
  const float distance = std::clamp(glm::length(2.0f * bounds.extents) * DistanceForSize, NearestStart, FarthestStart);
  stage.setTarget(target, distance, Farthest, LowestCamera);
}

}  // namespace orvessa
