#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "content/delivery/content_delivery_session.h"
#include "content/game_update_progress.h"

namespace orvessa {

// Files of role sessions that must be present, each listed once. A single caller fills the plan, then runs it;
// afterwards it may be extended and run again.
class GameDownloadPlan final : public WorkerTasks {
 public:
  int FileCount() const { return static_cast<int>(entries.size()); }
  std::int64_t TotalBytes() const { return totalBytes; }

  void Add(std::shared_ptr<ContentDeliverySession> session, std::string job, const CatalogDeliveryFile& file);
  Task<> AddFile(std::shared_ptr<ContentDeliverySession> session, std::string job, std::string relative,
                 CancelToken token);
  // Downloads and verifies every file, six at a time. The ledgers are saved even after a failure.
  Task<> Ensure(CancelToken token, GameProgressSink progress = {});

  // The verified bytes of a file of at most 32 MiB.
  static Task<Bytes> Read(std::shared_ptr<ContentDeliverySession> session, std::string job, CatalogDeliveryFile file,
                          CancelToken token);

 private:
  struct Entry {
    std::shared_ptr<ContentDeliverySession> session;
    std::string job, path, hash;
    std::int64_t bytes;
  };
  struct Run;

  Task<> EnsureEntry(Run* run, int index, CancelToken token);
  void SaveVerifiedStamps() const;

  std::vector<Entry> entries;
  std::map<std::pair<std::string, std::string>, std::size_t> places;  // by root of the session and path of the file
  std::int64_t totalBytes = 0;
  std::atomic<bool> running = false;
};

}  // namespace orvessa
