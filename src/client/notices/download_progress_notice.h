#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "engine/base.h"
#include "engine/device/connection_notice.h"
#include "host/delivery/size_text.h"
#include "runtime/thread.h"

namespace orvessa {

// Keeps the app alive behind others for the length of one download, and shows how far that is in the service's
// notification. Without the service, or when it refuses, reports go nowhere. Nothing here throws.
class DownloadProgressNotice {
 public:
  static constexpr double PauseSeconds = 2;  // between two changes of the notification

  DownloadProgressNotice(std::shared_ptr<engine::ConnectionNotice> service, std::string title,
                         double pauseSeconds = PauseSeconds);
  ~DownloadProgressNotice() { Dispose(); }

  // From any thread and as often as one likes: it never waits for the service. A total below 1 is unknown.
  void Report(std::string line, std::int64_t readyBytes, std::int64_t totalBytes);
  // Takes the notification away and lets the service go. After the last report.
  void Dispose();

  static std::string Size(std::int64_t bytes) { return SizeText(bytes); }

 private:
  class Poster;

  std::shared_ptr<Poster> poster;  // shared with the thread, which may outlive the notice
  std::unique_ptr<Thread> thread;
};

}  // namespace orvessa
