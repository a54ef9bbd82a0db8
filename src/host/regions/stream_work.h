#pragma once

#include <variant>

#include "host/regions/stream_state.h"
#include "runtime/semaphore.h"

namespace orvessa {

// All that a plan of the main region depends on. While it stays the same, nothing is planned.
struct WindowInterest {
  IdDigest required, circle{}, resident{};
  ResidencyLimits limits{};
  bool operator==(const WindowInterest&) const = default;
};

// Who works, and when the next choice is made. One piece of work runs at a time, for the main region or for a
// neighbour; beside it, files are fetched for an entry or ahead of need. Whoever makes work needless cancels it here:
// it is forgotten at once, and ends after its next wait. Loads that it has begun go on for the next. Main thread.
class StreamWork {
 public:
  struct WindowRequest {
    CancelSource source;
    // Of a streaming pass; the first chunks of a world have neither.
    std::optional<ChunkIds> required{};
    std::optional<WindowInterest> interest{};
  };
  struct NeighbourRequest {
    CancelSource source;
    std::string job;
    CoverageStep step;
    bool visualOnly = false;  // the camera asks, not the feet
  };

  explicit StreamWork(const Frame& frame) : frame(frame) {}

  // ---- What runs. Each of these three ends the request before it. `by` is for the log.
  void BeginWindow(WindowRequest request, std::string_view by);
  void BeginNeighbour(NeighbourRequest request, std::string_view by);
  void BeginFiles(const CancelSource& source);
  // Gives whether it was still wanted.
  bool End(const CancelSource& source);

  // Null unless that is what runs.
  const WindowRequest* Window() const { return std::get_if<WindowRequest>(&running); }
  const NeighbourRequest* Neighbour() const { return std::get_if<NeighbourRequest>(&running); }
  bool PassPending() const { return Window() && Window()->required; }
  bool WalksIntoNeighbour() const { return Neighbour() && !Neighbour()->visualOnly; }
  bool PreparesFiles() const { return files.has_value(); }
  bool PreparesFiles(const CancelSource& source) const { return files == source; }
  // Ground is on its way.
  bool NetworkStreamPending() const { return PassPending() || WalksIntoNeighbour() || PreparesFiles(); }
  bool IsFree() const { return !Window() && !Neighbour() && !PreparesFiles(); }
  // For one pass over the budget: what was cancelled may still be ending.
  Semaphore residencyGate{1};

  // ---- What is needless
  void CancelNetworkWindowWork(std::string_view by);
  void CancelAdjacentNetworkRequest();
  void CancelRequests(std::string_view by);  // both
  const std::string& CancelledBy() const { return cancelledBy; }
  void CancelFiles();
  // Files ahead of need give way to every request.
  void BeginCircularPreparation(const CancelSource& source) { ahead = source; }
  void CancelCircularPreparation() const { ahead.Cancel(); }

  // ---- The next choice
  bool IsChoiceDue() const { return frame.now >= nextUpdate; }
  void ChooseAtOnce() { nextUpdate = 0; }
  void ChooseAfter(double seconds) { nextUpdate = frame.now + seconds; }
  bool IsPlanned(const WindowInterest& interest) const { return interest == planned; }
  void PlanAgain() { planned.reset(); }
  void PlanAgainAtOnce();

 private:
  const Frame& frame;
  std::variant<std::monostate, WindowRequest, NeighbourRequest> running;
  std::optional<CancelSource> files;
  CancelSource ahead;
  std::string cancelledBy;
  std::optional<WindowInterest> planned;
  double nextUpdate = 0;
};

}  // namespace orvessa
