#pragma once

#include <string>
#include <string_view>

#include "host/streaming/residency.h"
#include "runtime/task.h"

namespace orvessa {

// The streaming of the main region: its first chunks, and its passes.
class MainRegionPasses final : public MainTasks {
 public:
  MainRegionPasses(const StreamState& stream, StreamWork& work, StreamFailures& failures, Residency& residency)
      : stream(stream), work(work), failures(failures), residency(residency) {}
  ~MainRegionPasses() { StopTasks(); }

  // Returns the chunks that must be loaded before a player is placed at the position.
  Task<ChunkIds> InitialNetworkChunks(Vec3 position, CancelToken token);
  Task<> PublishInitialNetworkChunks(ChunkIds initial, CancelToken token, RegionChunkStreamer::Progress progress);

  // Runs one pass, which replaces the one that is running. Without `nearby`, the chunks around the required ones stay
  // as they are. Never throws: a missing floor marks the stream as failed.
  Task<> RunPass(ChunkIds required, std::optional<ChunkIds> nearby, PlanInterest interest);
  // For a region without a budget: in the viewer, or of packaged content. A failure marks the stream.
  Task<> StreamRegion(ChunkIds desired);

 private:
  void LogNetworkPass(std::string_view outcome, std::int64_t started, std::string_view reason = {}) const;
  void ShowResidency();

  const StreamState& stream;
  StreamWork& work;
  StreamFailures& failures;
  Residency& residency;
};

}  // namespace orvessa
