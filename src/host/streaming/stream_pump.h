#pragma once

#include "host/streaming/stream_state.h"

namespace orvessa {

class HostWorld;

// Looks through the main camera four times a second and decides what is loaded next. It starts work, and never waits.
class StreamPump {
 public:
  static constexpr double ChoiceSeconds = 0.25;

  explicit StreamPump(HostWorld& world) : world(world) {}

  // In every frame.
  void Update();
  void SetStreamingPaused(bool paused);
  void OnWorldMemoryPressure();
  // For a while it has had its choices to make, and nothing has been loaded, merged or taken apart.
  bool IsAtRest() const;

 private:
  bool IsBusy() const;
  bool IsDue() const;
  void Choose();
  void ChooseForNetworkWorld(const RegionFrustum& view);
  void TakeTurns(const ChunkIds& required, const RegionFrustum& view);
  void HandOver(ChunkIds selection);

  HostWorld& world;
  double busyAt = 0;
  bool primaryHadTurn = false;
};

}  // namespace orvessa
