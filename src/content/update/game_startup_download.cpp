/*
 * Gathers the blobs needed at startup and fetches those that are absent, first from archives and
 * then singly. Add and AddResource fill the set and refuse contradicting entries; Ensure hands it
 * to a Run, which keeps a list of missing indexes. DropPresent shortens that list before and after
 * the archives are installed, and Fetch works through what is left. The Run refers to the set
 * instead of copying it, so the set must stay alive and unchanged until Ensure has finished.
 */
#include "content/update/game_startup_download.h"

#include "content/cache/incoming_file.h"
#include "content/parallel_steps.h"
#include "content/trust/release_names.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr int MaxResourceKeyLength = 8192;
constexpr int ParallelArchives = 2, ParallelTransfers = 4;
// Fewer missing blobs than this are fetched singly.
constexpr std::size_t BlobsWorthArchives = 64;

}  // namespace

class GameStartupDownload::Run final : public WorkerTasks {
 public:
  Run(const GameStartupDownload& set, Sources sources, GameProgressSink progress)
      : set(set), sources(std::move(sources)), progress(std::move(progress)) {}

  Task<> Ensure(CancelToken token) {
    // Checked before anything is downloaded, so an inventory that does not fit the set fails
    // early.
    if (sources.requireArchives) CheckChannelInventory();
    for (int index = 0; index < set.FileCount(); ++index) missing.push_back(index);
    co_await DropPresent(token);
    // Where archives are compulsory a single missing blob is enough; otherwise 63 missing blobs
    // are fetched singly and 64 bring the archives in.
    if (sources.archives && missing.size() >= (sources.requireArchives ? 1 : BlobsWorthArchives)) {
      SelectArchives();
      co_await RunParallelSteps(Count(selected), ParallelArchives, std::bind_front(&Run::Install, this), token);
      // An archive may have been unavailable or passed over, so the blobs are checked again
      // instead of being assumed present.
      co_await DropPresent(token);
    }
    if (sources.requireArchives && !missing.empty())
      throw IoError("Channel archives did not provide all required files");
    if (!sources.archivesOnly) {
      co_await RunParallelSteps(Count(missing), FilesUnderWay, std::bind_front(&Run::Fetch, this), token);
    }
    token.ThrowIfCancelled();
    Report(true);
  }

 private:
  static int Count(const std::vector<int>& indexes) { return static_cast<int>(indexes.size()); }

  // True when the member is one of the required blobs.
  bool Wants(const DeliveredFile& member, const char* contradiction) const {
    const auto place = set.places.find(member.path);
    if (place == set.places.end()) return false;
    // A path that matches with a different identity is an error, not an unwanted member.
    Demand(set.blobs[place->second].Reference() == member, contradiction);
    return true;
  }

  void CheckChannelInventory() const {
    Demand(sources.archives != nullptr, "Channel has no archives");
    int offered = 0;
    for (const DownloadArchive& archive : sources.archives->Archives()) {
      for (const DeliveredFile& member : archive.files)
        offered += Wants(member, "Channel inventory differs from selected game files");
    }
    Demand(offered == set.FileCount(), "Channel inventory is incomplete");
  }

  Task<> DropPresent(CancelToken token) {
    std::vector<int> absent;
    const auto forget = [&] {
      std::vector<std::string> hashes;
      for (const int index : absent) hashes.push_back(set.blobs[index].Hash());
      sources.downloader->Installation().Forget(std::move(hashes));
    };
    // Also runs when the check is interrupted, otherwise missing blobs would count as present from then on.
    AtExit stopped([&] { LogFailure("OVVerify lost files not noted", forget); });
    for (const int index : missing) {
      token.ThrowIfCancelled();
      const AssetBlobIdentity& blob = set.blobs[index];
      const auto installed = sources.installed.find(blob.Hash());
      // A recorded installation counts only if its size agrees too; otherwise the downloader is
      // asked.
      if ((installed != sources.installed.end() && installed->second == blob.Bytes()) ||
          co_await sources.downloader->IsCached(blob, token)) {
        CountPresent(blob);
      } else {
        absent.push_back(index);
      }
    }
    // From here on forget is called directly, so that its failure reaches the caller and it does
    // not run twice.
    stopped.Dismiss();
    forget();
    // Moved only now, because forget still reads the list.
    missing = std::move(absent);
    Report(true);
  }

  // An archive is worthwhile when it is at most a quarter larger than the blobs needed from it.
  void SelectArchives() {
    auto paths = std::make_shared<std::unordered_set<std::string>>();
    for (const int index : missing) paths->insert(set.blobs[index].Path());
    needed = paths;
    for (int index = 0; const DownloadArchive& archive : sources.archives->Archives()) {
      std::int64_t useful = 0;
      for (const DeliveredFile& member : archive.files) {
        // Wants comes first, so a contradicting member is refused even if its blob is already
        // present.
        if (Wants(member, "Archive member differs from the authenticated game manifest") &&
            needed->contains(member.path)) {
          useful += member.bytes;
        }
      }
      // With 100 useful bytes an archive of 125 is taken and one of 126 is not. Compulsory
      // archives are taken at any size, provided they hold something needed.
      if (useful > 0 && (sources.requireArchives || archive.bytes <= useful + useful / 4)) selected.push_back(index);
      ++index;
    }
  }

  Task<> Install(int number, CancelToken token) {
    const std::string place = Concat(number + 1, L::T(" из "), selected.size());
    const std::string label = L::T("Архив ") + place;
    ReportTo(progress, {GameUpdateStage::Downloading, L::T("Загрузка и распаковка архива ") + place});
    // Each installation gets the same set of paths, that of all the missing blobs, not only those
    // counted for this archive.
    ArchiveInstall install{sources.archives, selected[number], needed};
    install.transferProgress = [&](std::int64_t received, std::int64_t total) {
      ReportTo(progress, {GameUpdateStage::Downloading, label + L::T(": загрузка"), received, total});
    };
    install.extractionProgress = [&](int done, int wanted) {
      ReportTo(progress, {GameUpdateStage::Preparing, Concat(label, L::T(": распаковка "), done, L::T(" из "), wanted),
                          0, GameUpdateProgress::Unknown, done, wanted});
    };
    try {
      co_await sources.installer->InstallArchive(std::move(install), token);
    } catch (const ArchiveUnavailableError&) {
      // The blobs stay missing then; the second DropPresent finds that out and leaves them to
      // Fetch, unless only archives may be used.
      if (sources.requireArchives) throw;
    }
  }

  Task<> Fetch(int number, CancelToken token) {
    const int index = missing[number];
    // The semaphore is shared by all fetches of this run, however many of them are under way.
    co_await sources.downloader->Fetch(set.blobs[index], token, true, set.scopes[index], &transfers);
    // Taken after the wait, so the lock is not held while the coroutine is suspended.
    const std::lock_guard lock(reporting);
    CountPresent(set.blobs[index]);
    Report(false);
  }

  // Needs the lock only during Fetch; DropPresent calls it while no steps run in parallel. A blob
  // is counted when it is found or fetched, and a found one leaves the missing list, so it is not
  // counted again.
  void CountPresent(const AssetBlobIdentity& blob) {
    readyBytes += blob.Bytes();
    ++readyFiles;
  }

  void Report(bool force) {
    // Unforced reports may be dropped by the pace; the forced one at the end of Ensure delivers
    // the final counts.
    if (!pace.Due(force)) return;
    ReportTo(progress, {GameUpdateStage::Downloading,
                        Concat(L::T("Подготовка игровых файлов: "), readyFiles, L::T(" из "), set.FileCount()),
                        readyBytes, set.totalBytes, readyFiles, set.FileCount()});
  }

  const GameStartupDownload& set;
  const Sources sources;
  const GameProgressSink progress;
  std::vector<int> missing, selected;  // indexes of blobs, and of archives
  Snapshot<std::unordered_set<std::string>> needed;
  Semaphore transfers{ParallelTransfers};
  std::mutex reporting;  // guards the members below, while several blobs are downloaded at once
  ReportPace pace;
  std::int64_t readyBytes = 0;
  int readyFiles = 0;
};

bool GameStartupDownload::IsStartupJob(std::string_view role, const ContentDeliveryJob& job, std::string_view variant) {
  // The world role needs its location index, the models role its content index and, for astc or
  // etc2 devices, the visuals of that format. Other roles have no startup job.
  if (role == "world") return job.kind == "world-index" && job.id == "world-location-index";
  if (role != "models" || job.kind != "model-index") return false;
  return job.id == "models-content-index" ||
         ((variant == "astc" || variant == "etc2") && job.id == Concat("mobile-visuals-", variant));
}

void GameStartupDownload::Add(const DeliveredFile& blob, std::string scopePrefix) {
  ValidateScopePrefix(scopePrefix);
  // Built before the path is registered, so that a throw here leaves no path without a blob.
  AssetBlobIdentity identity(blob);
  // FileCount() is the index that the blob is about to get; blobs and scopes grow together, so it
  // fits both.
  if (const auto [place, added] = places.emplace(blob.path, FileCount()); !added) {
    return Demand(blobs[place->second].Reference() == blob, "Conflicting startup blob");
  }
  blobs.push_back(std::move(identity));
  scopes.push_back(std::move(scopePrefix));
  totalBytes += blob.bytes;
}

void GameStartupDownload::AddResource(std::string_view key, std::string hash) {
  Demand(!key.empty() && Length16(key) <= MaxResourceKeyLength && IsHash(hash), "Invalid resource identity");
  // Stored under the hash of the key. Adding the same pair again is harmless, while a second hash
  // for one key is refused.
  Demand(resources.try_emplace(FastSha256::Hash(AsBytes(key)).Hex(), hash).first->second == hash,
         "Conflicting resource identity");
}

// Counts by key. If A, B and C were installed and B, C and D are required now, with another hash
// for B, then two are kept: one is new, one changed and one dropped.
void GameStartupDownload::CompareResources(const InstalledResources& previous) {
  std::size_t kept = 0, changed = 0;
  for (const auto& [key, hash] : resources) {
    const auto before = previous.find(key);
    if (before == previous.end()) continue;
    ++kept;
    changed += before->second != hash;
  }
  changeSummary = Concat(L::T(" Обязательные файлы запуска: новых "), resources.size() - kept, L::T(", изменено "),
                         changed, L::T(", исключено из набора "), previous.size() - kept, ".");
}

Task<> GameStartupDownload::Ensure(Sources sources, CancelToken token, GameProgressSink progress) {
  if (!sources.downloader || (sources.archives && !sources.installer)) throw NullArgumentError("sources");
  co_await ToWorker();
  // A pointer of its own, because the sources are moved into the Run while the ledger is saved
  // after it.
  const std::shared_ptr<AssetBlobDownloader> downloader = sources.downloader;
  // Saves the ledger, so that the next run need not hash the downloaded files again. A failure to save it must not hide
  // the original one.
  AtExit keep([&] { LogFailure("OVVerify ledger not saved", [&] { downloader->SaveVerificationIndex(); }); });
  co_await std::make_shared<Run>(*this, std::move(sources), std::move(progress))->Ensure(token);
  // After a success there is no earlier error to hide, so a failure to save is passed on to the
  // caller.
  keep.Dismiss();
  downloader->SaveVerificationIndex();
}

}  // namespace orvessa
