/*
 * Finds a release to start with, completes its files and makes it the active one. Run leads
 * through the stages; SelectAndPrepare gets a release from Select and, unless its receipt is good,
 * has Prepare fill in the files. A non-null `prepared` in the Result tells Run that a new receipt
 * is due. The receipt is written after the activation, so a run that fails earlier leaves the old
 * one in place. The work is done on a worker, except that `bind` and `mayApply` get the main
 * thread if Run was called there.
 */
#include "content/update/content_update.h"

#include <algorithm>

#include "content/release/plain_game_release.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/main_thread.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

// The texts of other languages are prepared when the roles are bound.
constexpr const char* ReceiptLocale = "ru";
constexpr double RepublishPause = 0.25;

void Mark(const ContentUpdate::Options& options, std::string_view stage) {
  if (options.mark) options.mark(stage);
}

// Both conditions must hold for a second attempt: the archive has changed or is unavailable, and
// the release's manifest yields Parts. Other I/O failures end the run at once.
bool IsBeingRepublished(const std::exception_ptr& error, const GameReleaseSnapshot& release) {
  return (ErrorAs<ArchiveChangedError>(error) || ErrorAs<ArchiveUnavailableError>(error)) &&
         PlainGameRelease::Parts(release.Authenticated().Release().ManifestBytes());
}

// Example: with 10 files required, 12 blobs installed and 8 in both, it reports 2 new and 4
// dropped. With nothing in `installed`, as in a full verification, all 10 count as new and none as
// dropped.
std::string BlobChanges(const GameStartupDownload& files, const InstalledBlobs& installed) {
  const auto kept =
      std::ranges::count_if(files.Blobs(), [&](const auto& blob) { return installed.contains(blob.Hash()); });
  return Concat(L::T("Блоки запуска: новых/изменённых "), files.FileCount() - kept,
                L::T("; исключено из обязательного набора "), std::ssize(installed) - kept);
}

}  // namespace

ContentUpdate::ContentUpdate(std::shared_ptr<GameContentCoordinator> owner, StartupLister lister)
    : coordinator(std::move(owner)), listStartupFiles(std::move(lister)) {
  if (!coordinator) throw NullArgumentError("coordinator");
  if (!listStartupFiles) throw NullArgumentError("listStartupFiles");
}

Task<ContentUpdate::Result> ContentUpdate::Run(Options options, CancelToken caller) {
  // Must be read before the first co_await, because ToWorker moves the coroutine off the calling
  // thread.
  const bool calledOnMain = MainThread::IsCurrent();
  coordinator->ThrowIfDisposed();
  const CancelSource linked(caller, coordinator->Lifetime());
  const CancelToken token = linked.Token();
  AssetBlobDownloader& downloader = *coordinator->Downloader();
  co_await ToWorker();
  Result result = co_await SelectAndPrepare(&options, token);

  ReportTo(options.progress, {GameUpdateStage::Preparing, L::T("Подготовка названий, описаний и иконок…")});
  if (options.bind) {
    if (calledOnMain) co_await ToMainThread();
    // The run may have been cancelled while it waited for the main thread; then `bind` must not
    // start.
    token.ThrowIfCancelled();
    co_await options.bind(result.release, !result.prepared, token);
    co_await ToWorker();
  }

  const GameSnapshot active = co_await coordinator->UsableActive(token);
  Mark(options, "active");
  if (!active || active->Identity() != result.release->Identity()) {
    const auto stillWanted = [&](GameSnapshot, CancelToken activation, GameProgressSink) {
      if (options.mayApply && !options.mayApply()) throw CancelledError(activation);
      return Task<>::Done();
    };
    if (calledOnMain && options.mayApply) co_await ToMainThread();
    result.release = co_await coordinator->PrepareAndActivate(result.release, stillWanted, token, options.progress);
    co_await ToWorker();
  }
  Mark(options, "activate");

  // Not cancelled any more: the old receipt is void now, and without the new one no offline start would be possible.
  if (const auto& files = result.prepared) {
    downloader.Installation().CommitStartup(InstalledReleaseOf(*result.release, ReceiptLocale), files->Blobs(),
                                            files->Resources());
  }
  // The ledger only saves time: an installed release starts on a full disk too.
  LogFailure("OVVerify ledger not saved", [&] { downloader.SaveVerificationIndex(); });
  Mark(options, "commit");
  // A run cancelled during the commit ends here with an error, although its release is active and
  // its receipt written. The next run can build on both.
  token.ThrowIfCancelled();
  co_return result;
}

bool ContentUpdate::UpdateServerUnreachable(const std::exception_ptr& error) {
  // CancelledError counts too, so Select tests its own token first; otherwise a run cancelled by
  // its caller could turn into an offline start.
  return ErrorAs<IoError>(error) || ErrorAs<CancelledError>(error);
}

Task<ContentUpdate::Result> ContentUpdate::Select(const Options* options, bool mayFallBack, CancelToken token) {
  // Kept outside the handler, because C++ allows no co_await in a catch block and the fallback has
  // to await.
  std::exception_ptr failure;
  try {
    co_return Result{co_await coordinator->CheckForUpdate(token, options->progress)};
  } catch (const Error&) {
    failure = std::current_exception();
    if (!mayFallBack || token.IsCancelled() || !UpdateServerUnreachable(failure)) throw;
  }
  const GameSnapshot active = co_await coordinator->UsableActive(token);
  // Without a good receipt there is nothing to fall back on, and the caller gets the original
  // failure of the check.
  if (!co_await coordinator->IsStartupReady(active, ReceiptLocale, token)) std::rethrow_exception(failure);
  const Error& error = *ErrorAs<Error>(failure);
  LogWarning("OVStartupTiming offline start · ", ErrorName(error), " · ", error.Message());
  ReportTo(options->progress,
           {GameUpdateStage::MetadataReady,
            L::T("Сервер обновлений недоступен — запуск с проверенными файлами из памяти телефона.")});
  co_return Result{active, true};
}

// Makes at most two rounds. The first may fall back to an offline start or end in a retry; the
// second may do neither, so it returns or throws. A retry goes through Select again and so asks
// for the release anew, instead of repeating the download with a manifest whose archive has been
// replaced.
Task<ContentUpdate::Result> ContentUpdate::SelectAndPrepare(const Options* options, CancelToken token) {
  for (bool first = true;; first = false) {
    Result result = co_await Select(options, first, token);
    Mark(*options, "check");
    // Offline no damaged file could be replaced, so the verification is postponed until a start that reaches the
    // server.
    const bool verify = options->fullVerification && !result.offline;
    if (verify && first) coordinator->Downloader()->RequireFullVerification();
    if (!verify && co_await coordinator->IsStartupReady(result.release, ReceiptLocale, token)) {
      Mark(*options, "receipt");
      ReportTo(options->progress, {GameUpdateStage::MetadataReady, L::T("Ресурсы актуальны. Открытие каталогов…")});
      co_return result;
    }
    Mark(*options, "receipt.missing");
    try {
      result.prepared = co_await Prepare(options, result.release, token);
      Mark(*options, "files");
      co_return result;
    } catch (const IoError&) {
      if (!first || token.IsCancelled() || !IsBeingRepublished(std::current_exception(), *result.release)) throw;
    }
    ReportTo(options->progress,
             {GameUpdateStage::CheckingRelease, L::T("На сервере обновляются ресурсы. Повторная проверка…")});
    co_await Delay(RepublishPause, token);
  }
}

// The receipt of the release in use stays meanwhile. Blobs are named by their hashes, so nothing of that release is
// overwritten, and it can still start offline when this fails.
Task<Snapshot<GameStartupDownload>> ContentUpdate::Prepare(const Options* options, GameSnapshot release,
                                                           CancelToken token) {
  GameStartupDownload::Sources sources{coordinator->Downloader(), coordinator->Archives(),
                                       PlainGameRelease::Archives(release->Authenticated().Release().ManifestBytes())};
  sources.requireArchives = sources.archives != nullptr;
  sources.installer->Retained().PruneArchiveTransfers(sources.archives.get());

  const auto files = std::make_shared<GameStartupDownload>();
  co_await listStartupFiles(release, files, token, options->progress);
  // The lister may have finished on another thread, and the next steps read from the disk.
  co_await ToWorker();
  GameInstallationStore& installation = sources.downloader->Installation();
  // In a full verification the list stays empty, so Ensure is not told of any blob as already
  // installed.
  if (!options->fullVerification) sources.installed = installation.ReadInstalledBlobs();
  ReportTo(options->progress, {GameUpdateStage::Preparing, BlobChanges(*files, sources.installed)});
  if (!options->fullVerification) {
    files->CompareResources(installation.ReadResources());
    ReportTo(options->progress, {GameUpdateStage::Preparing, std::string(Trim(files->ChangeSummary()))});
  }
  // `sources` is given away here, so BlobChanges has to read `installed` before this call.
  co_await files->Ensure(std::move(sources), token, options->progress);
  co_return files;
}

}  // namespace orvessa
