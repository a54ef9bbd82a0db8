#pragma once

#include <limits>
#include <map>
#include <optional>
#include <string>
#include <unordered_map>

#include "host/regions/region_state.h"
#include "runtime/semaphore.h"
#include "world/streaming/world_residency_budget.h"

namespace orvessa {

// A step that the player is about to take.
struct CoverageStep {
  Vec3 from, to;
  bool operator==(const CoverageStep&) const = default;
};

// All that a plan of the main region depends on. While it stays the same, nothing is planned.
struct WindowInterest {
  IdDigest required, circle{}, resident{};
  ResidencyLimits limits{};
  bool operator==(const WindowInterest&) const = default;
};

// What the parts of the streaming share. Times are those of the engine's frame. Main thread.
struct StreamState {
  // The work that runs for the main region, or for a neighbour. Cancelled, it is forgotten here at once and ends
  // after its next wait.
  struct WindowRequest {
    CancelSource source;
    std::optional<ChunkIds> required{};  // of a streaming pass; the first chunks of a world have none
  };
  struct NeighbourRequest {
    CancelSource source;
    std::string job;
    CoverageStep step;
    bool visualOnly = false;  // the camera asks, not the feet
  };

  std::optional<Vec3> position;  // the player's
  std::optional<CoverageStep> coverage;
  std::map<std::string, SharedRegion> neighbours;  // by job

  std::optional<WindowRequest> windowRequest;
  std::optional<NeighbourRequest> neighbourRequest;
  std::optional<WindowInterest> windowInterest;  // none: plan in any case
  Semaphore residencyGate{1};                    // for one pass over the budget at a time
  bool residencyReleased = false;                // memory is given back at the end of this frame

  double nextUpdate = 0;   // of the choice of chunks; 0: in the next frame
  double viewRetryAt = 0;  // after a chunk of the view has failed, only floor is loaded until then
  double memoryPressureUntil = 0;
  double farClip = 0;  // metres at which the fog hides everything; 0: there is no such fog

  bool failed = false;
  std::string failure;  // for the player
  int recoveries = 0;   // tries since the last pass that went well

  // Of the last selection.
  double fitDistance = std::numeric_limits<double>::infinity();  // beyond it the budget has no room
  std::unordered_map<std::string, std::int64_t> chunkCosts;      // by NetworkChunkKey

  bool PassPending() const { return windowRequest && windowRequest->required; }
  bool WalksIntoNeighbour() const { return neighbourRequest && !neighbourRequest->visualOnly; }
  void ForgetRegion() {
    coverage.reset();
    failed = false;
    failure.clear();
    recoveries = 0;
    viewRetryAt = 0;
    fitDistance = std::numeric_limits<double>::infinity();
    chunkCosts.clear();
  }
  void PlanAgainAtOnce() {
    windowInterest.reset();
    nextUpdate = 0;
  }
};

inline std::string NetworkChunkKey(const std::string& job, const std::string& chunk) { return job + '/' + chunk; }

}  // namespace orvessa
