#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "runtime/task.h"
#include "world/regions/region_stream_chunk.h"

namespace orvessa {

// One loaded chunk. The destructor releases it, so that a load that is no longer needed leaves nothing behind.
class StreamLease {
 public:
  virtual ~StreamLease() = default;
  // Adds the chunk to the world.
  virtual void Publish() = 0;
};

// Keeps a set of chunks loaded. A new request ends the previous one at once, and takes over the loads that both need.
// Callbacks may call the streamer again. Main thread.
class RegionChunkStreamer final : public MainTasks {
 public:
  static constexpr int MaximumParallelLoads = 3;  // per request
  static constexpr int MaximumGlobalLoads = 6;    // for all streamers, but each may always have one

  using Lease = std::unique_ptr<StreamLease>;
  using Loader = std::function<Task<Lease>(std::string id, CancelToken token)>;
  using Naming = std::function<ChunkIds()>;
  using Progress = std::function<void(int ready, int total)>;

  // `preserved` names the chunks that stay though they are not desired any more; without it none does.
  explicit RegionChunkStreamer(Loader loader, Naming preserved = {});
  ~RegionChunkStreamer();

  // Releases chunks that are not desired, then loads the missing ones in the order of `desired`. With `loads`, running
  // loads outlive `lifetime` for the next request. A superseded request ends as cancelled.
  Task<> Update(ChunkIds desired, CancelToken lifetime, Progress progress = {}, CancelToken loads = {});
  // Ends the request and lets its loads run.
  void Interrupt();
  // Ends the request and its loads.
  void CancelPending();
  // Ends the request and its loads and releases every chunk. The streamer cannot be used afterwards.
  void Close();

  int ResidentCount() const { return int(resident.size()); }
  ChunkIds Resident() const;
  bool IsResident(const std::string& id) const { return resident.contains(id); }
  bool HoldsAll(const ChunkIds& ids) const;
  int PendingRequestCount() const { return pendingRequests; }
  int LoadingCount() const { return loading; }

 private:
  struct Flight {
    CancelSource cancel;
    Task<Lease> load;
  };
  struct Request;

  Task<> Serve(Request* request);
  void ReleaseUnwanted(const Request& request);
  void Fill(Request& request);
  void Harvest(Request& request);
  Task<Lease> Run(std::string id, CancelToken token);
  void DiscardIf(const std::function<bool(const std::string& id, const Flight& flight)>& goes);
  Task<> Drain(Task<Lease> load);

  static inline int globalLoads = 0;

  const Loader load;
  const Naming preserved;
  std::map<std::string, Lease> resident;
  std::map<std::string, Flight> flights;  // running, or finished and not yet taken
  std::vector<Task<>> discarded;
  std::optional<CancelSource> operation;
  int pendingRequests = 0, loading = 0;
  bool closed = false;
};

}  // namespace orvessa
