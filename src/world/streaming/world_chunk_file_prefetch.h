#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "measure/base.h"
#include "runtime/task.h"

namespace orvessa {

// Fetches the files of a batch of chunks on workers, each once and in the order of the list. Every chunk's loader
// waits for its own files only. Any thread.
class WorldChunkFilePrefetch final : public WorkerTasks {
 public:
  static constexpr int DefaultWorkers = 6, MostWorkers = 32;

  struct File {
    std::string identity;
    std::int64_t bytes = 0;
    std::function<Task<>(CancelToken)> ensure;
  };
  struct Chunk {
    std::string key;
    std::vector<File> files;
  };

  WorldChunkFilePrefetch(std::vector<Chunk> chunks, const CancelToken& token);

  // Call once. The first failure stops the rest, and is reported by the task and to every chunk that still waits.
  Task<> Run(int workers);
  // Completes when the chunk's files are there; at once for a chunk that is not part of the batch.
  Task<> WhenReady(const std::string& key, const CancelToken& token) const;
  // Stops the work and lets all waiting chunks continue.
  void Release();

  int FileCount() const { return int(files.size()); }
  std::int64_t TotalBytes() const { return totalBytes; }

 private:
  struct Waiter {
    TaskSource<> ready;
    std::atomic<int> remaining = 0;
  };
  struct Wanted {
    File file;
    std::vector<Waiter*> waiting;
  };

  Task<> Fetch(int index);
  void FailPending(const std::exception_ptr& error) const;

  std::unordered_map<std::string, Waiter> waiters;
  std::vector<Wanted> files;
  std::int64_t totalBytes = 0;
  CancelSource stop;
};

}  // namespace orvessa
