/*
 * Runs the fetch callbacks of a batch of files on several workers, and wakes each chunk's loader
 * once the last of its files is there. The constructor merges files of equal identity and counts
 * the distinct files of each chunk; Run hands file indexes to Fetch, which lowers those counts. An
 * error or a cancel is passed to the chunks that still wait, whereas Release completes them
 * normally.
 */
#include "world/streaming/world_chunk_file_prefetch.h"

#include "runtime/demand.h"
#include "runtime/numbers.h"
#include "runtime/wait.h"

namespace orvessa {

WorldChunkFilePrefetch::WorldChunkFilePrefetch(std::vector<Chunk> chunks, const CancelToken& token) : stop(token) {
  std::unordered_map<std::string, std::size_t> places;
  for (Chunk& chunk : chunks) {
    const auto [entry, isNew] = waiters.try_emplace(chunk.key);
    if (!isNew || chunk.key.empty()) throw ArgumentError("Unique chunk keys required");
    // The pointers to waiters kept below stay valid, since an unordered_map does not move its
    // elements when it grows.
    Waiter& waiter = entry->second;
    waiter.ready.Task().Ignore();  // its loader may never wait for it
    for (File& file : chunk.files) {
      Demand(!file.identity.empty(), "Chunk file identity required");
      Demand(file.bytes >= 0, "Chunk file size invalid");
      const auto [place, isFirst] = places.try_emplace(file.identity, files.size());
      if (isFirst) {
        totalBytes = AddChecked(totalBytes, file.bytes);
        files.push_back({std::move(file), {}});
      }
      std::vector<Waiter*>& waiting = files[place->second].waiting;
      // Chunks are handled one after another, so a file repeated within one chunk finds its own
      // waiter at the back. Adding it again would count one file twice.
      if (!waiting.empty() && waiting.back() == &waiter) continue;
      waiting.push_back(&waiter);
      ++waiter.remaining;
    }
    // No Fetch will ever reach a chunk without files, so it is completed here.
    if (waiter.remaining == 0) waiter.ready.SetResult();
  }
}

Task<> WorldChunkFilePrefetch::Run(int workers) {
  if (workers < 1 || workers > MostWorkers) throw RangeError("1 to 32 workers are required", "workers");
  co_await ToWorker();
  try {
    co_await ForEach(FileCount(), workers, std::bind_front(&WorldChunkFilePrefetch::Fetch, this), stop.Token());
  } catch (const CancelledError&) {
    FailPending(std::current_exception());
    throw CancelledError(stop.Token(), "World chunk file preparation canceled");
  }
}

Task<> WorldChunkFilePrefetch::Fetch(int index) {
  try {
    co_await files[index].file.ensure(stop.Token());
  } catch (const std::exception&) {
    if (stop.IsCancelled()) throw;
    // Comes before the stop, so the waiting chunks get the real error and not the cancel that
    // follows from it.
    FailPending(std::current_exception());
    stop.Cancel();
    throw;
  }
  for (Waiter* waiter : files[index].waiting)
    if (--waiter->remaining == 0) waiter->ready.SetResult();
}

void WorldChunkFilePrefetch::FailPending(const std::exception_ptr& error) const {
  for (const auto& [key, waiter] : waiters) waiter.ready.SetError(error);
}

Task<> WorldChunkFilePrefetch::WhenReady(const std::string& key, const CancelToken& token) const {
  const auto found = waiters.find(key);
  return found == waiters.end() ? Task<>::Done() : found->second.ready.Task().Until(token);
}

void WorldChunkFilePrefetch::Release() {
  for (const auto& [key, waiter] : waiters) waiter.ready.SetResult();
  stop.Cancel();
}

}  // namespace orvessa
