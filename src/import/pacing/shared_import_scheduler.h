#pragma once

#include <atomic>
#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "engine/gltf/defer_agent.h"
#include "import/pacing/world_import_budget.h"
#include "settings/base.h"

namespace orvessa {

class SharedImportDeferAgent;

// Lets all imports share one budget of each frame. One of them has the frame's turn; the others queue by priority and
// age. Main thread.
class SharedImportScheduler {
 public:
  static constexpr int MaximumRegisteredImports = 64, StalePollFrames = 2;

  explicit SharedImportScheduler(Clock& clock = Clock::System());

  int RegistrationCount() const { return registered; }
  int PendingCount() const { return static_cast<int>(queue.size()); }

 private:
  friend SharedImportDeferAgent;

  struct Stamp {
    int frame;
    double seconds;
  };

  Stamp ReadStamp() const { return {MainThread::Frame(), clock.Now()}; }
  void Register();
  void Unregister(SharedImportDeferAgent& agent);
  bool Grants(SharedImportDeferAgent& agent, double duration, bool waiting, Stamp now);
  void Insert(SharedImportDeferAgent& agent, Stamp now);
  void Remove(SharedImportDeferAgent& agent);
  void SweepStale(int frame);

  Clock& clock;
  WorldImportBudget budget;
  std::vector<SharedImportDeferAgent*> queue;
  SharedImportDeferAgent* turnOwner = nullptr;
  int currentFrame = -1, registered = 0;
};

// Statistics on how one import ran and waited. All zero without an agent.
struct ImportDeferSummary {
  std::int64_t checks = 0, grantedChecks = 0, deferredChecks = 0, deferredFrames = 0, maxDeferredFrameStreak = 0;
  std::int64_t expiredQueueEntries = 0, breakpointYields = 0, wrongThreadChecks = 0;
  std::int64_t breakpointWaitMicroseconds = 0, deferredPollWaitMicroseconds = 0, wallMicroseconds = 0;
  int pendingBreakpoints = 0, firstFrame = 0, lastFrame = 0;

  bool operator==(const ImportDeferSummary&) const = default;
};

// Used by one import to ask between its steps whether it may continue. It has the load priority in effect when it was
// created.
class SharedImportDeferAgent final : public gltf::DeferAgent, public MainTasks {
 public:
  enum class Kind { World, Model, Other };
  enum class Stage { Load, Post, Instantiate, Tail };

  static constexpr std::size_t MaximumLongRuns = 32;
  static constexpr double LongSegmentSeconds = 0.05;

  explicit SharedImportDeferAgent(std::shared_ptr<SharedImportScheduler> scheduler,
                                  std::function<void(const ImportDeferSummary&)> completed = {});
  ~SharedImportDeferAgent() override;

  // ShouldDefer with a duration is the only form that does not queue for a turn.
  bool ShouldDefer() override { return Check(0, Asking::ToWait); }
  bool ShouldDefer(double duration) override { return Check(duration, Asking::InPassing); }
  Task<> BreakPoint() override { return BreakPoint(0); }
  Task<> BreakPoint(double duration) override;

  // Freezes the summary and passes the turn on. Later questions are a DisposedError.
  void Dispose();
  bool IsDisposed() const { return disposed; }
  ImportDeferSummary Snapshot() const;
  // Assigns everything from now on to the given stage.
  void SplitSegment(Stage next);

  // The latest steps that blocked the main thread too long, for marks in a recording. Process-wide.
  static std::deque<std::string>& LongRuns();

  Kind kind = Kind::Other;
  std::string label;

 private:
  friend SharedImportScheduler;
  using Stamp = SharedImportScheduler::Stamp;
  enum class Asking { ToWait, InPassing };

  struct Segment {
    Stamp start;
    std::int64_t heap;
  };

  void RequireOwner() const;
  bool Check(double duration, Asking asking);
  Task<> WaitForTurn(double duration);
  void RecordCheck(Stamp now, bool granted, Asking asking);
  void AccountWaits(double now);
  void OpenSegment(Stamp now);
  void CloseSegment(Stamp now);

  const std::shared_ptr<SharedImportScheduler> scheduler;
  const std::function<void(const ImportDeferSummary&)> completed;
  const int priority;
  Stage stage = Stage::Load;
  std::optional<Segment> segment;
  bool disposed = false;

  std::optional<double> queueKey;
  int lastWaitPollFrame = 0;

  ImportDeferSummary summary;  // the counts are always current; the rest only after Dispose
  mutable std::atomic<std::int64_t> wrongThread = 0;
  double started = 0, accountedAt = 0, breakpointWait = 0, pollWait = 0;
  bool pollWaiting = false;
  std::int64_t streak = 0;
  std::optional<int> lastDeferredFrame;
};

}  // namespace orvessa
