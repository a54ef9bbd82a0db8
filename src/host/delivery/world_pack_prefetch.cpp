/*
 * Lists the packs on a worker, fetches them through one plan and afterwards removes the files they
 * make redundant. The root of the world session, kept in the preferences, marks finished work: a
 * later call with the same root returns at once. The mark is written after the whole sequence has
 * succeeded, so a failure leaves it unset. Progress from the workers is forwarded to the main
 * thread and ends in `Show`, which updates the notice and the host state while `running` is set.
 */
#include "host/delivery/world_pack_prefetch.h"

#include <algorithm>
#include <set>

#include "content/update/game_download_plan.h"
#include "host/delivery/region_files.h"
#include "host/delivery/size_text.h"
#include "measure/perf_flags.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/preferences.h"

namespace orvessa {
namespace {

// The result of the listing: what to download, how many regions have a pack, and the relative
// paths that may be deleted once the packs are there.
struct PackListing {
  std::shared_ptr<GameDownloadPlan> plan = std::make_shared<GameDownloadPlan>();
  int packed = 0;
  std::set<std::string> stale;
};

struct Freed {
  int files = 0;
  std::int64_t bytes = 0;
};

Task<PackListing> ListPacks(std::shared_ptr<ContentDeliverySession> session, std::vector<std::string> regions,
                            CancelToken token, GameProgressSink progress) {
  co_await ToWorker();
  PackListing listing;
  std::set<std::string> wanted;  // files of regions without a pack, which may share pictures with others
  const int count = static_cast<int>(regions.size());
  for (int done = 0; const std::string& id : regions) {
    ++done;
    token.ThrowIfCancelled();
    // Jobs with other ids are skipped but still counted in `done`. Regions without a pack report
    // nothing either, so with three regions of which the second has none the text goes from 1 of 3
    // to 3 of 3.
    if (!id.starts_with("world-")) continue;
    const Snapshot<ContentJobIndex> job = co_await session->LoadJob(id, token);
    const std::optional<std::string> folder = RegionFiles::PackFolder(job->Files());
    if (!folder) {
      for (const CatalogDeliveryFile& file : job->Files()) wanted.insert(file.path);
      continue;
    }
    for (const std::string_view name : {RegionFiles::PackContainer, RegionFiles::PackManifest})
      listing.plan->Add(session, id, job->File(Concat(*folder, name)));
    ++listing.packed;
    // Everything outside the pack folder is stale except the two region documents. For folder "a",
    // "a/region.json" and "a/pack/pack.json" stay, while "a/chunks/1.glb" is marked.
    for (const CatalogDeliveryFile& file : job->Files()) {
      if (!file.path.starts_with(*folder + "/pack/") && !file.path.ends_with("/region.json") &&
          !file.path.ends_with("/region-streaming.json"))
        listing.stale.insert(file.path);
    }
    progress({GameUpdateStage::Downloading, L::F("Чтение списка карт мира: {0} из {1}", done, count), 0,
              GameUpdateProgress::Unknown, done, count});
  }
  // This has to wait until the loop is over, because a later region without a pack may still use a
  // path that an earlier region marked as stale.
  std::erase_if(listing.stale, [&](const std::string& path) { return wanted.contains(path); });
  co_return listing;
}

Freed DeleteStale(const FilePath& root, const std::set<std::string>& stale, AssetBlobDownloader& downloader,
                  const CancelToken& token) {
  Freed freed;
  for (const std::string& relative : stale) {
    token.ThrowIfCancelled();
    const FilePath path = root / relative;
    try {
      const std::optional<FileInfo> info = InfoOf(path);
      // A path that is missing, a link or a folder is left alone and not counted.
      if (!info || info->link || info->folder) continue;
      DeleteFile(path);
      // The records of the file are dropped after the deletion. If `DeleteFile` throws, these
      // lines are skipped and the records stay along with the file.
      ChunkedFileAssembler::ForgetEnsured(path);
      downloader.VerifiedFiles().Forget(path);
      ++freed.files;
      freed.bytes += info->size;
    } catch (const IoError&) {  // the file only wastes space
    } catch (const AccessError&) {
    }
  }
  downloader.SaveVerificationIndex();
  return freed;
}

}  // namespace

Task<> WorldPackPrefetch::PrefetchWorldPacks(std::shared_ptr<AssetBlobDownloader> downloader, CancelToken token) {
  const RoleContent& world = host.content.regions;
  // Leaving here writes no mark, so the packs are considered again on a later call.
  if (!PerfFlags::serverPacks || !world.session) {
    LogInfo("OVWorldPacks skipped · flag=", PerfFlags::serverPacks ? "True" : "False",
            " session=", world.session ? "True" : "False", " regions=", world.jobs.size());
    co_return;
  }
  const std::string root = world.session->Root();
  if (Prefs().GetText(WorldPackPrefetchKey) == root) {
    LogInfo("OVWorldPacks ready · ", root);
    co_return;
  }
  LogInfo("OVWorldPacks start · root=", root, " regions=", world.jobs.size());
  running = true;
  if (openNotice) notice = openNotice(L::T("Загрузка карт мира"));
  // Clears the display however the work ends. Once `running` is false, progress that was forwarded
  // but arrives late is ignored by `Show`.
  const Subscription ending([this] {
    running = false;
    notice = {};
    host.activity.worldPackDownload.reset();
  });
  try {
    co_await Prefetch(std::move(downloader), token);
    // Reached also when the world has no packs, so such a version is not listed again.
    Prefs().Set(WorldPackPrefetchKey, root);
    Prefs().Save();
  } catch (const std::exception& error) {
    // An error that comes while the token is cancelled is reported as the cancellation, not logged
    // as a failed download.
    token.ThrowIfCancelled();
    LogWarning("OVWorldPacks prefetch failed · ", ErrorName(error), ": ", error.what());
  }
}

Task<> WorldPackPrefetch::Prefetch(std::shared_ptr<AssetBlobDownloader> downloader, CancelToken token) {
  const std::shared_ptr<ContentDeliverySession> session = host.content.regions.session;
  const auto elapsedMs = [started = Clock::System().Now()] { return int((Clock::System().Now() - started) * 1000); };
  ShowStep({GameUpdateStage::Downloading, L::T("Чтение списка карт мира…")});
  // `Show` changes the host state and the notice, so reports from the listing worker are passed to
  // the main thread.
  const GameProgressSink listed = MainThread::Forward(Guarded(std::bind_front(&WorldPackPrefetch::ShowStep, this)));
  PackListing listing = co_await ListPacks(session, host.content.regions.jobs.IDs(), token, listed);
  if (listing.packed == 0) {
    LogInfo("OVWorldPacks none in this world version");
    co_return;
  }

  const std::int64_t megabytes = listing.plan->TotalBytes() / Mebibyte;
  LogInfo("OVWorldPacks plan regions=", listing.packed, " MB=", megabytes, " stale=", listing.stale.size(),
          " list=", elapsedMs(), " ms");
  ShowDownload({GameUpdateStage::Downloading, "", 0, listing.plan->TotalBytes(), 0, listing.plan->FileCount()});
  const GameProgressSink arrived =
      MainThread::Forward(Guarded(std::bind_front(&WorldPackPrefetch::ShowDownload, this)));
  co_await listing.plan->Ensure(token, arrived);

  // Deletion starts after `Ensure` has completed. If the download fails or is cancelled, the
  // single chunk files are still on the device.
  token.ThrowIfCancelled();
  ShowStep({GameUpdateStage::Downloading, L::T("Удаление старых файлов карт…")});
  auto clear = [=, stale = std::move(listing.stale)] {
    return DeleteStale(session->Root(), stale, *downloader, token);
  };
  const Freed freed = co_await RunOnWorker(std::move(clear), token);
  LogInfo("OVWorldPacks prefetched regions=", listing.packed, " files=", listing.plan->FileCount(), " MB=", megabytes,
          " deletedChunkFiles=", freed.files, " freedMB=", freed.bytes / Mebibyte, " in ", elapsedMs(), " ms");
}

void WorldPackPrefetch::Show(GameUpdateProgress progress, const std::string& noticeLine) {
  if (!running) return;
  if (notice) notice(noticeLine, progress.readyBytes, progress.totalBytes);
  // The host state gets 0 for an unknown total, while the notice above receives the raw value.
  host.activity.worldPackDownload = {progress.readyBytes, std::max<std::int64_t>(progress.totalBytes, 0),
                                     progress.detail, progress.detail};
  ReportGameContent(host, std::move(progress));
}

// The percentage multiplies before it divides, since integer division would otherwise give 0 until
// the end. With 512 MB of 2 GB ready it is 512 * 100 / 2048 = 25. A total below 1 shows 0 and
// avoids a division by zero.
void WorldPackPrefetch::ShowDownload(const GameUpdateProgress& plan) {
  GameUpdateProgress progress = plan;
  progress.detail = L::F("Загрузка карт мира: {0} из {1} ({2}%)", SizeText(plan.readyBytes), SizeText(plan.totalBytes),
                         plan.totalBytes < 1 ? 0 : plan.readyBytes * 100 / plan.totalBytes);
  Show(std::move(progress), L::T("Можно свернуть игру — загрузка продолжится"));
}

}  // namespace orvessa
