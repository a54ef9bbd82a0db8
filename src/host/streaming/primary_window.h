#pragma once

#include <string>
#include <string_view>

#include "host/streaming/residency.h"
#include "runtime/task.h"

namespace orvessa {

// The streaming of the main region: its first chunks, and its passes.
class PrimaryWindow final : public MainTasks {
 public:
  PrimaryWindow(const StreamState& stream, StreamWork& work, StreamFailures& failures, Residency& residency)
      : stream(stream), work(work), failures(failures), residency(residency) {}
  ~PrimaryWindow() { StopTasks(); }

  // What must be there before somebody is put at the position.
  Task<ChunkIds> InitialNetworkChunks(Vec3 position, CancelToken token);
  Task<> PublishInitialNetworkChunks(ChunkIds initial, CancelToken token, RegionChunkStreamer::Progress progress);

  // One pass, in the place of the one that runs. It never fails: a floor that does not come marks the stream.
  Task<> StreamNetworkWindow(ChunkIds required, ChunkIds nearby, WindowInterest interest);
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
