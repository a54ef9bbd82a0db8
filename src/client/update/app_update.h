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

class ContentHost;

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

// Checks once a run whether the content server has a newer package of the app, and guides the device's updater through
// download and installation. The updater verifies the size and hash given in the signed manifest; a file is passed to
// an installer only after its package, version and signer were verified, too.
class AppUpdate final : public MainTasks {
 public:
  AppUpdate(Device& device, Clock& clock, UiState& ui, const ContentHost& host)
      : device(device), clock(clock), ui(ui), host(host) {}
  ~AppUpdate();

  // Call in every frame: starts the check as soon as the host knows where releases come from. Does nothing without an
  // updater.
  void RequestApkUpdate();
  bool Checking() const { return !check.IsCompleted(); }
  // Every offer blocks the sign-in, whether it is required or not.
  bool ApkUpdateBlocking() const { return offer.has_value(); }

  // ---- What the player can do
  // Starts with the download; ends an attempt that is still running.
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
  // Returns false if the player has cancelled the download.
  Task<bool> DownloadApk(std::string path);
  void VerifyApk(const std::string& path);
  Task<> InstallApk(std::string path);
  void SetStage(ApkUpdateStage next);
  bool RefreshMayInstall();

  Device& device;
  Clock& clock;
  UiState& ui;
  const ContentHost& host;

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
