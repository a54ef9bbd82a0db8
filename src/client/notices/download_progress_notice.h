#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "engine/base.h"
#include "engine/device/connection_notice.h"
#include "host/delivery/size_text.h"
#include "runtime/thread.h"

namespace orvessa {

// Keeps the app alive in the background for the duration of one download, and shows the progress in the service's
// notification. Without the service, or if it refuses, reports are dropped. Nothing here throws.
class DownloadProgressNotice {
 public:
  static constexpr double PauseSeconds = 2;  // between two changes of the notification

  DownloadProgressNotice(std::shared_ptr<engine::ConnectionNotice> service, std::string title,
                         double pauseSeconds = PauseSeconds);
  ~DownloadProgressNotice() { Dispose(); }

  // Can be called from any thread and at any rate: never waits for the service. A total below 1 means that it is
  // unknown.
  void Report(std::string line, std::int64_t readyBytes, std::int64_t totalBytes);
  // Removes the notification and releases the service. Call after the last report.
  void Dispose();

  static std::string Size(std::int64_t bytes) { return SizeText(bytes); }

 private:
  class Poster;

  std::shared_ptr<Poster> poster;  // shared with the thread, which may outlive the notice
  std::unique_ptr<Thread> thread;
};

}  // namespace orvessa
