#pragma once

#include <cstdint>
#include <string>

namespace engine {

/// Downloads a newer package of the app and has the system install it.
class Updater {
 public:
  enum class DownloadPhase { Idle, Running, Done, Failed, Cancelled };
  enum class InstallPhase { Idle, Copying, Waiting, Confirm, Success, Failed, Aborted };

  virtual ~Updater() = default;

  virtual std::int64_t VersionCode() = 0;
  /// The SHA-256 of each certificate of the installed build, separated by commas.
  virtual std::string Signers() = 0;
  /// The path at which the package file of that name is kept.
  virtual std::string Path(const std::string& name) = 0;
  /// Three lines on a package file: its package name, its version code, its signers.
  virtual std::string Archive(const std::string& path) = 0;

  /// The download succeeds only when the file has exactly that size and hash.
  virtual void Download(const std::string& url, const std::string& path, std::int64_t bytes,
                        const std::string& sha256) = 0;
  virtual void CancelDownload() = 0;
  virtual void ResetDownload() = 0;
  virtual DownloadPhase DownloadState() = 0;
  virtual std::int64_t Received() = 0;
  /// Why the download failed: "space", "hash", "size", "http:404" and the like.
  virtual std::string DownloadError() = 0;

  virtual bool CanInstall() = 0;
  virtual void OpenInstallSettings() = 0;
  virtual void Install(const std::string& path) = 0;
  virtual void InstallWithSystem(const std::string& path) = 0;
  virtual InstallPhase InstallState() = 0;
  /// "status:NUMBER:detail" when the system's installer refused.
  virtual std::string InstallError() = 0;
  /// Removes all package files but the one named `keep`.
  virtual void Cleanup(const std::string& keep) = 0;
};

}  // namespace engine
