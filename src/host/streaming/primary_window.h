#pragma once

#include <string>
#include <string_view>

#include "host/streaming/stream_state.h"
#include "runtime/task.h"

namespace orvessa {

class HostWorld;

// The streaming of the main region: its first chunks, its passes, and the short teleport that needs neither.
class PrimaryWindow final : public MainTasks {
 public:
  explicit PrimaryWindow(HostWorld& world) : world(world) {}
  ~PrimaryWindow() { StopTasks(); }

  // What must be there before somebody is put at the position.
  Task<ChunkIds> InitialNetworkChunks(Vec3 position, CancelToken token);
  Task<> PublishInitialNetworkChunks(ChunkIds initial, CancelToken token, RegionChunkStreamer::Progress progress);

  // One pass, in the place of the one that runs. It never fails: a floor that does not come marks the stream.
  Task<> StreamNetworkWindow(ChunkIds required, ChunkIds nearby, WindowInterest interest);
  // Loads that have begun go on, for the next pass. `by` is for the log.
  void CancelNetworkWindowWork(std::string_view by);

  bool CanKeepPublishedNetworkWorldVisible(Vec3 position) const;
  bool TryReusePublishedNetworkWorld(Vec3 position);

 private:
  void EndRequest(const CancelSource& source);
  void LogNetworkPass(std::string_view outcome, std::int64_t started, std::string_view reason = {}) const;
  void ShowResidency();

  HostWorld& world;
  std::string cancelledBy;
};

}  // namespace orvessa
