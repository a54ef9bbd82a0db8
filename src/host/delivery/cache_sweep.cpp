/*
 * Sweeps the caches against a list of files to keep, built from the installed release and the
 * bound sessions; with no such list, nothing is removed. SweepStaleCache runs both the listing and
 * the removal on a worker, while the detached ShowProgress polls the counters of the same janitor
 * and publishes them in host.activity. The release identity goes into the preferences after a
 * completed sweep, and a later call with the same identity returns at once.
 */
#include "host/delivery/cache_sweep.h"

#include <algorithm>

#include "content/delivery/content_delivery_session.h"
#include "content/local/game_storage_paths.h"
#include "content/release/media_bank.h"
#include "content/update/game_cache_janitor.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "runtime/log.h"
#include "runtime/preferences.h"

namespace orvessa {
namespace {

using Keep = GameCacheJanitor::AssetKeep;
using Sessions = std::vector<std::shared_ptr<ContentDeliverySession>>;

constexpr double ReportSeconds = 0.25;

// Nothing while the release is not completely installed: the files of the one before may still be needed.
std::optional<Keep> FilesToKeep(const GameReleaseSnapshot& release, AssetBlobDownloader& downloader,
                                const Sessions& bound) {
  GameInstallationStore& installation = downloader.Installation();
  if (!installation.IsStartupComplete(InstalledReleaseOf(release, "ru"))) return std::nullopt;
  Keep keep;
  for (const auto& [hash, bytes] : installation.ReadInstalledBlobs()) keep.blobs.insert(hash);
  // An empty record would leave little more than job descriptors protected, so it stops the sweep
  // instead of widening it.
  if (keep.blobs.empty()) return std::nullopt;
  // Descriptors of the bound jobs are kept by hash as well, whether or not the installation record
  // names them.
  for (const auto& session : bound) {
    if (!session) continue;
    for (const ContentDeliveryJob& job : session->Jobs()) keep.blobs.insert(job.descriptor.sha256);
  }
  for (const GameReleaseRole& role : release.Index().Roles()) {
    // For version 7 and hash ab, the role "ui" gives content/ui/7/ab, and the catalog gives
    // databases/7/ab.
    keep.roots.insert(Concat(role.role == "catalog" ? "databases" : "content/" + role.role, "/", role.version, "/",
                             role.manifestSha256));
  }
  return keep;
}

// Removes the files and returns a summary for the log.
std::string Sweep(GameCacheJanitor& janitor, const GameReleaseIndex& index, AssetBlobDownloader& downloader,
                  const Keep& keep, const FilePath& media, const CancelToken& token) {
  // A bank that the release lacks keeps its default result here: its cache is not swept, yet the
  // log line still has all three entries.
  GameCacheJanitor::Result textures, audio;
  const GameCacheJanitor::Result assets = janitor.SweepAssets(downloader, keep, token);
  if (index.Contains(TextureMediaBank.role))
    textures = janitor.SweepTextureBank(media, index.Role(TextureMediaBank.role).manifestSha256, token);
  if (index.Contains(AudioMediaBank.role))
    audio = janitor.SweepAudioBank(media, index.Role(AudioMediaBank.role).manifestSha256, token);
  return Concat(" assets=", assets.ToString(), " textures=", textures.ToString(), " audio=", audio.ToString());
}

}  // namespace

Task<> CacheSweep::SweepStaleCache(GameSnapshot release, std::shared_ptr<GameContentCoordinator> owner,
                                   CancelToken token) {
  const std::string identity = release->Identity().ToString();
  if (Prefs().GetText(CacheSweepKey) == identity) co_return;
  const std::shared_ptr<AssetBlobDownloader> downloader = owner->Downloader();
  const Sessions bound{host.content.models.session, host.content.regions.session, host.content.collisions.session};
  const auto plan = [=] { return FilesToKeep(*release, *downloader, bound); };
  std::optional<Keep> keep = co_await RunOnWorker(plan, token);
  if (!keep) co_return;

  ReportGameContent(host, {GameUpdateStage::Preparing, L::T("Удаление устаревших файлов…")});
  const double started = Clock::System().Now();
  const auto janitor = std::make_shared<GameCacheJanitor>();
  const CancelSource running;
  host.activity.cacheSweep.emplace();
  // Runs on each way out, exceptions included. Cancelling ends the detached loop at its next
  // check, so it cannot fill cacheSweep again after the reset.
  const Subscription ending([&] {
    running.Cancel();
    host.activity.cacheSweep.reset();
  });
  ShowProgress(janitor, running.Token()).Detach();
  auto work = [=, keep = *std::move(keep), media = paths.DataRoot() / GameStoragePaths::MediaCache] {
    return Sweep(*janitor, release->Index(), *downloader, keep, media, token);
  };
  try {
    const std::string results = co_await RunOnWorker(std::move(work), token);
    LogInfo("OVCacheSweep release=", identity, results, " in ", int((Clock::System().Now() - started) * 1000), " ms");
    // Reached after a whole sweep; a cancelled or failed one leaves the old identity, and the work
    // is repeated.
    Prefs().Set(CacheSweepKey, identity);
    Prefs().Save();
  } catch (const CancelledError&) {
    // Cancellation must reach the caller, while other errors end here, so that a failed sweep does
    // not stop the start.
    throw;
  } catch (const std::exception& error) {
    LogWarning("OVCacheSweep failed · ", ErrorName(error), ": ", error.what());
  }
}

Task<> CacheSweep::ShowProgress(std::shared_ptr<const GameCacheJanitor> janitor, CancelToken over) {
  // Starting at -1 lets the first result, even 0%, count as a change.
  for (int shown = -1;;) {
    co_await Delay(ReportSeconds, over);
    over.ThrowIfCancelled();
    // The worker may move the counters between the two reads; the cap keeps the share within 100%.
    const int planned = janitor->Planned(), processed = std::min(janitor->Processed(), planned);
    if (planned < 1) continue;
    host.activity.cacheSweep = {processed, planned};
    // Multiplied in 64 bits, as 30,000,000 files times 100 would overflow an int. 45 of 200 gives
    // 22, rounded down.
    const int percent = static_cast<int>(processed * std::int64_t(100) / planned);
    // The activity above gets the exact counts each round, but the text is rebuilt when the whole
    // percentage changes.
    if (std::exchange(shown, percent) == percent) continue;
    const std::string line =
        L::F("Очистка кэша после обновления: {0}% ({1} из {2})", percent,
             Format(Culture::Current(), "{0:N0}", processed), Format(Culture::Current(), "{0:N0}", planned));
    ReportGameContent(host, {GameUpdateStage::Preparing, line, 0, GameUpdateProgress::Unknown, processed, planned});
  }
}

}  // namespace orvessa
