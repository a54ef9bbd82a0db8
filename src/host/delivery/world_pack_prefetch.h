#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "host/host_state.h"

namespace orvessa {

class AssetBlobDownloader;

// Downloads the pack of every region, once for each version of the world, and deletes the files of single chunks that
// the packs replace.
class WorldPackPrefetch final : public MainTasks {
 public:
  static constexpr const char* WorldPackPrefetchKey = "mobile.worldpacks.ready";
  // Shows a download outside the program, for example as a system notification, while the function exists. A total
  // below 1 is unknown.
  using Notice = std::function<void(std::string line, std::int64_t readyBytes, std::int64_t totalBytes)>;

  explicit WorldPackPrefetch(HostState& host) : host(host) {}
  ~WorldPackPrefetch() { StopTasks(); }

  // Downloads the packs of the bound world. Throws only when cancelled; other failures are logged, and the next start
  // tries again.
  Task<> PrefetchWorldPacks(std::shared_ptr<AssetBlobDownloader> downloader, CancelToken token);

  // Without it the download is shown only inside the program.
  std::function<Notice(std::string title)> openNotice;

 private:
  Task<> Prefetch(std::shared_ptr<AssetBlobDownloader> downloader, CancelToken token);
  void Show(GameUpdateProgress progress, const std::string& noticeLine);
  void ShowStep(GameUpdateProgress progress) { Show(progress, progress.detail); }
  void ShowDownload(const GameUpdateProgress& plan);

  HostState& host;
  Notice notice;
  bool running = false;
};

}  // namespace orvessa
