#pragma once

#include <memory>
#include <optional>
#include <string>

#include "client/update/apk_download_progress.h"
#include "client/update/apk_update_rules.h"
#include "engine/device/device.h"
#include "host/host_configuration.h"
#include "runtime/task.h"
#include "ui/ui_state.h"

namespace orvessa {

class AssetGallery;

enum class ApkUpdateStage {
  None,
  Available,
  Downloading,
  Verifying,
  NeedsPermission,
  Installing,
  Confirming,
  Failed,
  Installed,
};

// Asks once a run whether the content server has a newer package of the app, and leads the device's updater through
// download and installation. The updater holds the file to the size and hash of the signed manifest; only a file whose
// package, version and signer were then found right is handed to an installer.
class AppUpdate final : public MainTasks {
 public:
  AppUpdate(Device& device, Clock& clock, UiState& ui, const AssetGallery& host)
      : device(device), clock(clock), ui(ui), host(host) {}
  ~AppUpdate();

  // In every frame: checks as soon as the host knows where releases come from. Without an updater nothing is fetched.
  void RequestApkUpdate();
  bool Checking() const { return !check.IsCompleted(); }
  // Every offer stops the sign-in, required or not.
  bool ApkUpdateBlocking() const { return offer.has_value(); }

  // ---- What the player can do
  // From the download on; an attempt that still runs is ended.
  Task<> StartApkUpdate();
  void CancelDownload();
  void OpenInstallSettings();
  // Does nothing unless OffersSystemInstaller.
  void InstallApkWithSystem();

  // ---- What the screen shows
  const std::optional<ApkUpdateOffer>& Offer() const { return offer; }
  ApkUpdateStage Stage() const { return stage; }
  const ApkDownloadProgress& Progress() const { return progress; }
  bool MayInstall() const { return mayInstall; }
  const std::string& Failure() const { return failure; }
  bool OffersSystemInstaller() const { return systemFallback; }

 private:
  Task<> CheckApkUpdate(ReleaseSource source);
  Task<ApkUpdateManifest> FetchManifest(ReleaseSource source);
  Task<> RunAttempt();
  // False when the player has cancelled it.
  Task<bool> DownloadApk(std::string path);
  void VerifyApk(const std::string& path);
  Task<> InstallApk(std::string path);
  void SetStage(ApkUpdateStage next);
  bool RefreshMayInstall();

  Device& device;
  Clock& clock;
  UiState& ui;
  const AssetGallery& host;

  bool requested = false;
  CancelSource lifetime;
  Task<> check = Task<>::Done();
  std::shared_ptr<Updater> updater;
  std::optional<ApkUpdateOffer> offer;
  std::string packageUrl;

  ApkUpdateStage stage = ApkUpdateStage::None;
  ApkDownloadProgress progress;
  std::string failure;
  bool systemFallback = false, mayInstall = false;
};

}  // namespace orvessa
