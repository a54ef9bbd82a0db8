/*
 * Runs the app's update as a chain of tasks. RequestApkUpdate starts a single check, which stores
 * the updater, the package's address and the offer; StartApkUpdate relies on all three and lets
 * RunAttempt download, verify and install in this order. The updater works on its own and is
 * polled for its state. A change of the stage or of the install permission marks the interface
 * dirty, which is how the screen learns of it.
 */
#include "client/update/app_update.h"

#include "client/update/apk_update_delivery.h"
#include "content/release/game_content_coordinator.h"
#include "engine/device/updater.h"
#include "host/content_host.h"
#include "protocol/deployment.h"
#include "protocol/localization.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

constexpr double PollSeconds = 0.25, PermissionPollSeconds = 0.5;
constexpr std::size_t KeyIdInFolderName = 16;

// Releases are numbered separately for each origin and each key.
FilePath StateFolder(const FilePath& root, const ReleaseSource& source) {
  return GameContentCoordinator::StateDirectoryForOrigin(root / "ApkReleaseState", source.origin) /
         ("key-" + source.key.keyId.substr(0, KeyIdInFolderName));
}

}  // namespace

AppUpdate::~AppUpdate() {
  // The tasks end first, as they use this object's fields. The updater's download is not one of
  // these tasks and has to be cancelled separately.
  StopTasks();
  lifetime.Cancel();
  CancelDownload();
}

void AppUpdate::RequestApkUpdate() {
  // While the host has no source yet, requested stays false and a later frame tries again. Once it
  // is set, even a failed check is not repeated.
  if (requested || !host.GameDelivery()) return;
  requested = true;
  check = CheckApkUpdate(*host.GameDelivery());
}

Task<> AppUpdate::CheckApkUpdate(ReleaseSource source) {
  try {
    updater = device.updater;
    if (!updater) throw NotSupportedError("This device does not install updates");
    const std::int64_t installed = updater->VersionCode();
    const ApkUpdateManifest manifest = co_await FetchManifest(source);
    std::optional<ApkUpdateOffer> found = ApkUpdateRules::Decide(manifest, installed);
    updater->Cleanup(found ? manifest.file : "");
    if (!found) co_return;

    // Resolved before the offer is stored: if this throws, there is no offer and the sign-in is
    // not blocked.
    packageUrl = source.origin.Resolve(manifest.file).value().Text();
    offer = std::move(found);
    SetStage(ApkUpdateStage::Available);
    LogInfo("APK update offered: ", installed, " -> ", manifest.versionCode, offer->Required() ? " (required)" : "");
  } catch (const std::exception& error) {
    LogWarning("APK update check skipped: ", error.what());
  }
}

Task<ApkUpdateManifest> AppUpdate::FetchManifest(ReleaseSource source) {
  // Everything the worker needs from the host is copied into the lambda here, so the worker does
  // not read the host itself.
  const auto open = [source, root = host.paths.PersistentRoot(), network = host.configuration.Settings().network] {
    return std::make_shared<ApkUpdateDelivery>(source.origin, source.key, root / "ApkReleaseCache",
                                               StateFolder(root, source), network);
  };
  const std::shared_ptr<ApkUpdateDelivery> delivery = co_await RunOnWorker(open, lifetime.Token());
  co_return co_await delivery->Fetch(Deployment::Current().packageName, lifetime.Token());
}

Task<> AppUpdate::StartApkUpdate() {
  if (!offer) return Task<>::Done();
  // An earlier attempt may still be polling, and two of them would write the same stage and
  // progress.
  StopTasks();
  return RunAttempt();
}

Task<> AppUpdate::RunAttempt() {
  failure.clear();
  systemFallback = false;
  try {
    const std::string path = updater->Path(offer->manifest.file);
    // A cancelled download is no failure: the screen returns to the offer, and nothing is
    // verified.
    if (!co_await DownloadApk(path)) co_return SetStage(ApkUpdateStage::Available);
    VerifyApk(path);
    co_await InstallApk(path);
  } catch (const CancelledError&) {
    // An attempt that was ended must not report a failure, which could overwrite the stage of the
    // attempt that replaced it.
    throw;
  } catch (const std::exception& error) {
    // Only DataErrors, which are thrown here, have a text meant for the player.
    failure = IsExactly<DataError>(error) ? error.what() : L::T("Не удалось обновить игру");
    SetStage(ApkUpdateStage::Failed);
    // SetStage marks nothing if the stage is Failed already, for instance when Path throws in a
    // retry, yet the text may be new.
    ui.toolkitDirty = true;
    LogWarning("APK update failed: ", error.what());
  }
}

Task<bool> AppUpdate::DownloadApk(std::string path) {
  const ApkUpdateManifest& manifest = offer->manifest;
  progress = ApkDownloadProgress(manifest.bytes, clock.Now());
  SetStage(ApkUpdateStage::Downloading);
  RefreshMayInstall();
  updater->ResetDownload();
  updater->Download(packageUrl, path, manifest.bytes, manifest.sha256);
  for (;;) {
    co_await Delay(PollSeconds, {}, clock);
    // Sampled before the state is examined, so the progress also holds the count of the last poll.
    progress.SampleApkSpeed(updater->Received(), clock.Now());
    // The permission is watched during the download too, because the screen shows or drops its
    // permission step accordingly.
    RefreshMayInstall();
    switch (updater->DownloadState()) {
      case Updater::DownloadPhase::Running: break;
      case Updater::DownloadPhase::Done: co_return true;
      case Updater::DownloadPhase::Cancelled: co_return false;
      default: throw DataError(ApkUpdateRules::DescribeDownloadError(updater->DownloadError()));
    }
  }
}

void AppUpdate::VerifyApk(const std::string& path) {
  SetStage(ApkUpdateStage::Verifying);
  const auto mismatch = ApkUpdateRules::CheckArchive(offer->manifest, updater->Archive(path), updater->Signers());
  if (!mismatch) return;
  updater->Cleanup("");
  throw DataError(*mismatch);
}

Task<> AppUpdate::InstallApk(std::string path) {
  // Waits without a time limit. A player who returns from the settings needs no further button,
  // and if the permission exists already, this stage is skipped.
  while (!RefreshMayInstall()) {
    SetStage(ApkUpdateStage::NeedsPermission);
    co_await Delay(PermissionPollSeconds, {}, clock);
  }
  SetStage(ApkUpdateStage::Installing);
  updater->Install(path);
  for (;;) {
    co_await Delay(PollSeconds, {}, clock);
    switch (updater->InstallState()) {
      case Updater::InstallPhase::Confirm: SetStage(ApkUpdateStage::Confirming); break;
      case Updater::InstallPhase::Success: co_return SetStage(ApkUpdateStage::Installed);
      case Updater::InstallPhase::Aborted: throw DataError(L::T("Установка отменена"));
      case Updater::InstallPhase::Failed:
        // Set only here, after VerifyApk has accepted the file, so the system's installer is not
        // offered for a failed download or a mismatch. RunAttempt clears it again.
        systemFallback = true;
        throw DataError(ApkUpdateRules::DescribeInstallError(updater->InstallError()));
      default: break;
    }
  }
}

void AppUpdate::CancelDownload() {
  // The updater is null until the check has stored one. The stage is not changed here: DownloadApk
  // finds the state Cancelled in its next poll and returns false.
  if (updater) LogFailure("APK update: the download was not cancelled", [&] { updater->CancelDownload(); });
}

void AppUpdate::OpenInstallSettings() {
  if (updater) LogFailure("APK update: the settings did not open", [&] { updater->OpenInstallSettings(); });
}

void AppUpdate::InstallApkWithSystem() {
  if (!systemFallback) return;
  try {
    updater->InstallWithSystem(updater->Path(offer->manifest.file));
  } catch (const std::exception& error) {
    failure = L::T("Системный установщик недоступен");
    LogWarning("APK system install: ", error.what());
  }
  // The stage stays Failed, so SetStage would not announce the new failure text.
  ui.toolkitDirty = true;
}

void AppUpdate::SetStage(ApkUpdateStage next) {
  if (std::exchange(stage, next) != next) ui.toolkitDirty = true;
}

bool AppUpdate::RefreshMayInstall() {
  const bool now = updater->CanInstall();
  if (std::exchange(mayInstall, now) != now) ui.toolkitDirty = true;
  return now;
}

}  // namespace orvessa
