#pragma once

#include <memory>
#include <span>
#include <string>

#include "import/pacing/committed_engine_load_gate.h"
#include "import/pacing/shared_import_scheduler.h"

namespace orvessa {

enum class ImportKind { World, Model, Gallery, Preview, Inspection };
// "world", "model", "gallery", "preview", "inspection"
std::string_view NameOf(ImportKind kind);

// Tracks every import through its phases. During a recording, the recorder drains the observations. Process-wide, main
// thread. Times are nanoseconds.
class ImportLoadDiagnostics {
  struct Shared;

 public:
  static constexpr std::size_t MaximumActive = 64, MaximumTerminal = 64, SnapshotCapacity = 128;

  enum class Phase {
    Created,
    Queued,
    Engine,
    Loaded,
    Instantiate,
    Instantiated,
    Completed,
    Failed,
    Cancelled,
    Incomplete
  };
  enum class Outcome { None, Completed, Cancelled, Failed, Incomplete };
  enum class Turns { Cooperative, None };
  enum class Commitment { Committed, Cancellable };

  // Data about an import since it began, or since the diagnostics were switched on (`startUnknown`).
  struct Observation {
    std::int64_t id = 0, epoch = 0, flowId = 0, started = 0, observed = 0, finished = 0;
    ImportKind kind{};
    std::string job;
    bool startUnknown = false, cooperative = false, committed = false, loadCalled = false;
    bool nativeEntered = false, nativeReturned = false, nativeSucceeded = false;
    bool instantiateReturned = false, instantiateSucceeded = false;
    Outcome outcome{};
    int loadCount = 0, instantiateCount = 0;
    Phase currentPhase{};
    std::int64_t queueTicks = 0, engineTicks = 0, instantiateTicks = 0;
    std::int64_t latestQueued = 0, latestNativeEntered = 0, latestNativeFinished = 0;
    std::int64_t latestInstantiateStarted = 0, latestInstantiateFinished = 0;
    std::int64_t checks = 0, grants = 0, deferredChecks = 0, deferredFrames = 0, breakpointYields = 0, waitUs = 0;
    std::int64_t wrongThreadChecks = 0, maxDeferredFrameStreak = 0, expiredQueueEntries = 0, deferredPollWaitUs = 0;
    int pendingBreakpoints = 0;
  };

  struct Drained {
    int count = 0;
    std::int64_t dropped = 0;
  };

  // One import, from its construction to its end: Load, Instantiate, Complete. Declare it after the import that it
  // loads, so that it dies first.
  class Trace final : public MainTasks {
   public:
    Trace(ImportKind kind, CancelToken intent, Turns turns = Turns::Cooperative);
    ~Trace();

    // Agent for the importer and for break points. Null without turns: then nothing waits.
    const std::shared_ptr<SharedImportDeferAgent>& Agent() const { return agent; }
    ImportDeferSummary Snapshot() const { return agent ? agent->Snapshot() : ImportDeferSummary(); }

    Task<bool> Load(CommittedEngineLoadGate::Load load, Commitment commitment = Commitment::Committed);
    Task<bool> Instantiate(std::function<Task<bool>()> instantiate);
    void Complete();

   private:
    friend ImportLoadDiagnostics;

    Task<bool> RunEngineStep(CommittedEngineLoadGate::Load load, CancelToken token);
    Task<bool> Judge(Task<bool> step);
    void SetPhase(Phase next);
    void End(Outcome outcome, Phase phase);
    void BeginSegment(std::int64_t now, bool startUnknown);
    Observation Totals(std::int64_t now) const;
    Observation Observe(std::int64_t now) const;

    const CancelToken intent;
    std::shared_ptr<SharedImportDeferAgent> agent;
    CommittedEngineLoadGate gate;
    std::int64_t generation = 0, phaseStarted = 0;
    bool tracked = false;
    Observation whole, baseline;  // totals since the start, and their values when the observed segment began
  };

  static void Enable();
  static void Disable();
  // The finished imports, then the running ones.
  static Drained Drain(std::span<Observation> destination);
  static void SampleWorldPerformance();
};

using ImportTrace = ImportLoadDiagnostics::Trace;

}  // namespace orvessa
