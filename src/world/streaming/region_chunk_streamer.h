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

// One loaded chunk. Its end releases the chunk, so no load that nobody wants any more can leave anything behind.
class StreamLease {
 public:
  virtual ~StreamLease() = default;
  // Makes it part of the world.
  virtual void Publish() = 0;
};

// Keeps a set of chunks resident. A newer request ends the older one at once, and takes over the loads that both
// need. Any of its callbacks may ask it for something else. Main thread.
class RegionChunkStreamer final : public MainTasks {
 public:
  static constexpr int MaximumParallelLoads = 3;  // for one request
  static constexpr int MaximumGlobalLoads = 6;    // for all streamers, but each may always have one

  using Lease = std::unique_ptr<StreamLease>;
  using Loader = std::function<Task<Lease>(std::string id, CancelToken token)>;
  using Naming = std::function<ChunkIds()>;
  using Progress = std::function<void(int ready, int total)>;

  // `preserved` names the chunks that stay though they are not desired any more; without it none does.
  explicit RegionChunkStreamer(Loader loader, Naming preserved = {});
  ~RegionChunkStreamer();

  // Releases what is not desired, then loads the rest in its order. With `loads` the loads outlive `lifetime`, for
  // the next request. One that was superseded ends as cancelled.
  Task<> Update(ChunkIds desired, CancelToken lifetime, Progress progress = {}, CancelToken loads = {});
  // Ends the request and lets its loads run.
  void Interrupt();
  // Ends its loads too.
  void CancelPending();
  // And releases every chunk. It is final.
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
