#pragma once

#include <variant>

#include "host/regions/stream_state.h"
#include "runtime/semaphore.h"

namespace orvessa {

// Everything that a plan of the main region depends on. While it is unchanged, no new plan is made.
struct PlanInterest {
  IdDigest required, circle{}, resident{};
  ResidencyLimits limits{};
  bool operator==(const PlanInterest&) const = default;
};

// The running work, and the time of the next choice. One request runs at a time, for the main region or for a
// neighbour; in addition, files are downloaded for an entry or in advance. Work that is no longer needed is cancelled
// here: it is forgotten at once, and ends after its next wait. Loads that it has started continue for the next request.
// Main thread.
class StreamWork {
 public:
  struct MainRequest {
    CancelSource source;
    // Set for a streaming pass, but not for the first chunks of a world.
    std::optional<ChunkIds> required{};
    std::optional<PlanInterest> interest{};
  };
  struct NeighbourRequest {
    CancelSource source;
    std::string job;
    CoverageStep step;
    bool visualOnly = false;  // needed only for the view, not for walking
  };

  explicit StreamWork(const Frame& frame) : frame(frame) {}

  // ---- Running work. Each of the next three functions cancels the previous request. `by` names the reason in the log.
  void BeginMain(MainRequest request, std::string_view by);
  void BeginNeighbour(NeighbourRequest request, std::string_view by);
  void BeginFiles(const CancelSource& source);
  // Ends the request; returns whether it was still current.
  bool End(const CancelSource& source);

  // Return null unless such a request is running.
  const MainRequest* Main() const { return std::get_if<MainRequest>(&running); }
  const NeighbourRequest* Neighbour() const { return std::get_if<NeighbourRequest>(&running); }
  bool PassPending() const { return Main() && Main()->required; }
  bool WalksIntoNeighbour() const { return Neighbour() && !Neighbour()->visualOnly; }
  bool PreparesFiles() const { return files.has_value(); }
  bool PreparesFiles(const CancelSource& source) const { return files == source; }
  // True while ground is being loaded.
  bool NetworkStreamPending() const { return PassPending() || WalksIntoNeighbour() || PreparesFiles(); }
  bool IsFree() const { return !Main() && !Neighbour() && !PreparesFiles(); }
  // Held during a pass over the budget, because a cancelled pass may still be ending.
  Semaphore residencyGate{1};

  // ---- Cancelling
  void CancelMainRequest(std::string_view by);
  void CancelAdjacentNetworkRequest();
  void CancelRequests(std::string_view by);  // cancels both
  const std::string& CancelledBy() const { return cancelledBy; }
  void CancelFiles();
  // Downloads in advance are cancelled by every request.
  void BeginCircularPreparation(const CancelSource& source) { ahead = source; }
  void CancelCircularPreparation() const { ahead.Cancel(); }

  // ---- The next choice
  bool IsChoiceDue() const { return frame.now >= nextUpdate; }
  void ChooseAtOnce() { nextUpdate = 0; }
  void ChooseAfter(double seconds) { nextUpdate = frame.now + seconds; }
  bool IsPlanned(const PlanInterest& interest) const { return interest == planned; }
  void PlanAgain() { planned.reset(); }
  void PlanAgainAtOnce();

 private:
  const Frame& frame;
  std::variant<std::monostate, MainRequest, NeighbourRequest> running;
  std::optional<CancelSource> files;
  CancelSource ahead;
  std::string cancelledBy;
  std::optional<PlanInterest> planned;
  double nextUpdate = 0;
};

}  // namespace orvessa
