/*
 * Times each import through its phases and turns that into observations for a recorder and
 * counters for world imports. A trace keeps running totals in `whole` from its construction on,
 * whether or not the diagnostics are enabled. Enabling them stores the totals so far as
 * `baseline`, and Observe reports the difference. Traces register by address in the process-wide
 * Shared: Drain reads the running ones there, and the destructor leaves a last observation in
 * `terminal`.
 */
#include "import/pacing/import_load_diagnostics.h"

#include <algorithm>

#include "measure/asset_load_diagnostics.h"
#include "measure/game_performance.h"
#include "runtime/process_wide.h"

namespace orvessa {
namespace {

using Observation = ImportLoadDiagnostics::Observation;
using Phase = ImportLoadDiagnostics::Phase;
using Agent = SharedImportDeferAgent;

// Members that only grow, and are reported as differences.
constexpr std::int64_t Observation::* Sums[] = {&Observation::queueTicks,
                                                &Observation::engineTicks,
                                                &Observation::instantiateTicks,
                                                &Observation::checks,
                                                &Observation::grants,
                                                &Observation::deferredChecks,
                                                &Observation::deferredFrames,
                                                &Observation::breakpointYields,
                                                &Observation::waitUs,
                                                &Observation::wrongThreadChecks,
                                                &Observation::expiredQueueEntries,
                                                &Observation::deferredPollWaitUs};
// Points in time, not sums: Observe subtracts nothing from them, but sets those from before the
// segment to 0.
constexpr std::int64_t Observation::* Moments[] = {
    &Observation::latestQueued, &Observation::latestNativeEntered, &Observation::latestNativeFinished,
    &Observation::latestInstantiateStarted, &Observation::latestInstantiateFinished};

struct WorldChecks {
  void Add(const ImportDeferSummary& summary) {
    checks += summary.checks;
    deferred += summary.deferredChecks;
    yields += summary.breakpointYields;
    wrongThread += summary.wrongThreadChecks;
  }

  std::int64_t checks = 0, deferred = 0, yields = 0, wrongThread = 0;
};

void AddPhaseTime(Observation& to, std::int64_t ticks) {
  if (to.currentPhase == Phase::Queued) to.queueTicks += ticks;
  if (to.currentPhase == Phase::Engine) to.engineTicks += ticks;
  if (to.currentPhase == Phase::Instantiate) to.instantiateTicks += ticks;
}

// Empty for Created and for the unsuccessful ends, where SetPhase leaves the agent's segment as it
// is.
std::optional<Agent::Stage> StageOf(Phase phase) {
  if (phase == Phase::Queued || phase == Phase::Engine) return Agent::Stage::Load;
  if (phase == Phase::Loaded) return Agent::Stage::Post;
  if (phase == Phase::Instantiate) return Agent::Stage::Instantiate;
  if (phase == Phase::Instantiated || phase == Phase::Completed) return Agent::Stage::Tail;
  return {};
}

Agent::Kind AgentKindOf(ImportKind kind) {
  if (kind == ImportKind::World) return Agent::Kind::World;
  return kind == ImportKind::Model ? Agent::Kind::Model : Agent::Kind::Other;
}

}  // namespace

struct ImportLoadDiagnostics::Shared {
  static Shared& Get() { return ProcessWide<Shared>(); }

  const std::int64_t generation = Nanoseconds();  // a trace from before a reset must not affect later data
  std::shared_ptr<SharedImportScheduler> scheduler;
  std::vector<Trace*> active;
  std::vector<Observation> terminal;
  bool enabled = false;
  std::int64_t epoch = 0, nextId = 0, dropped = 0, untrackedActive = 0;
  WorldChecks world;
  std::int64_t worldActive = 0, worldCompleted = 0, worldLastWallUs = 0, worldLastWaitUs = 0;
};

std::string_view NameOf(ImportKind kind) {
  // In the order of the enum, whose value is the index; there is no range check.
  constexpr std::string_view Names[] = {"world", "model", "gallery", "preview", "inspection"};
  return Names[static_cast<int>(kind)];
}

ImportTrace::Trace(ImportKind kind, CancelToken intent, Turns turns) : intent(std::move(intent)) {
  Shared& shared = Shared::Get();
  AssetLoadDiagnostics::FlowIdentity flow = AssetLoadDiagnostics::CurrentFlow();
  if (turns == Turns::Cooperative) {
    if (!shared.scheduler) shared.scheduler = std::make_shared<SharedImportScheduler>();
    agent = std::make_shared<SharedImportDeferAgent>(shared.scheduler);
    agent->kind = AgentKindOf(kind);
    // Copied here, because the job is moved into `whole` below.
    agent->label = flow.job;
  }
  generation = shared.generation;
  whole.id = ++shared.nextId;
  whole.flowId = flow.id;
  whole.job = std::move(flow.job);
  whole.kind = kind;
  whole.cooperative = agent != nullptr;
  whole.started = phaseStarted = Nanoseconds();

  shared.worldActive += kind == ImportKind::World;
  // The 65th import at one time stays untracked for its whole life: it still runs and counts in
  // the world totals, but appears in no observation.
  tracked = shared.active.size() < MaximumActive;
  if (!tracked) {
    ++shared.untrackedActive;
    shared.dropped += shared.enabled;
    return;
  }
  shared.active.push_back(this);
  if (shared.enabled) BeginSegment(whole.started, /*startUnknown=*/false);
}

ImportTrace::~Trace() {
  // The tasks stop before the outcome is fixed, so that none changes the phase afterwards. The two
  // End calls then matter only for an import without an outcome, and cancellation goes first
  // because the first outcome stays.
  StopTasks();
  gate.StopTasks();
  if (intent.IsCancelled()) End(Outcome::Cancelled, Phase::Cancelled);
  End(Outcome::Incomplete, Phase::Incomplete);
  if (agent) agent->Dispose();

  Shared& shared = Shared::Get();
  if (generation != shared.generation) return;
  const std::int64_t now = Nanoseconds();
  // World totals are kept even while the diagnostics are off or the trace is untracked. The sums
  // are added here just as the trace leaves `active`, so that SampleWorldPerformance counts each
  // import once.
  if (whole.kind == ImportKind::World) {
    --shared.worldActive;
    ++shared.worldCompleted;
    shared.world.Add(Snapshot());
    shared.worldLastWallUs = (now - whole.started) / 1000;
    shared.worldLastWaitUs = Snapshot().breakpointWaitMicroseconds;
  }
  if (!tracked) {
    --shared.untrackedActive;
    return;
  }
  std::erase(shared.active, this);
  if (!shared.enabled) return;
  if (shared.terminal.size() < MaximumTerminal)
    shared.terminal.push_back(Observe(now));
  else
    ++shared.dropped;
}

// Resets the flags and times of the last attempt, as Load may be called again; `loadCount` goes
// on. A committed load waits at the gate in phase Queued and gets no cancellation from `intent`; a
// cancellable one skips the gate and gets `intent` itself.
Task<bool> ImportTrace::Load(CommittedEngineLoadGate::Load load, Commitment commitment) {
  if (!load) throw NullArgumentError("load");
  whole.nativeEntered = whole.nativeReturned = whole.nativeSucceeded = false;
  whole.committed = commitment == Commitment::Committed;
  whole.loadCalled = true;
  ++whole.loadCount;
  SetPhase(Phase::Queued);
  whole.latestQueued = phaseStarted;
  whole.latestNativeEntered = whole.latestNativeFinished = 0;
  const auto step = [this, load = std::move(load)](CancelToken token) { return RunEngineStep(load, std::move(token)); };
  return Judge(whole.committed ? gate.Run(step, intent) : step(intent));
}

// Takes its arguments by value, because the step that calls it is a local of Load and may be gone
// while this coroutine is suspended.
Task<bool> ImportTrace::RunEngineStep(CommittedEngineLoadGate::Load load, CancelToken token) {
  whole.nativeEntered = true;
  SetPhase(Phase::Engine);
  whole.latestNativeEntered = phaseStarted;
  // Runs on false and on exceptions too; Judge then moves on from Loaded to Failed or Cancelled.
  AtExit returned([this] {
    whole.nativeReturned = true;
    SetPhase(Phase::Loaded);
    whole.latestNativeFinished = phaseStarted;
  });
  co_return whole.nativeSucceeded = co_await load(token);
}

// The finish time is taken on every exit of the step, but phase Instantiated needs success; on
// false, Judge has already ended the trace as Failed.
Task<bool> ImportTrace::Instantiate(std::function<Task<bool>()> instantiate) {
  if (!instantiate) throw NullArgumentError("instantiate");
  whole.instantiateReturned = whole.instantiateSucceeded = false;
  ++whole.instantiateCount;
  SetPhase(Phase::Instantiate);
  whole.latestInstantiateStarted = phaseStarted;
  whole.latestInstantiateFinished = 0;
  AtExit returned([this] {
    whole.instantiateReturned = true;
    whole.latestInstantiateFinished = Nanoseconds();
  });
  whole.instantiateSucceeded = co_await Judge(instantiate());
  if (whole.instantiateSucceeded) SetPhase(Phase::Instantiated);
  co_return whole.instantiateSucceeded;
}

// Turns the result of a step into an outcome: true leaves the trace open, CancelledError means
// Cancelled, false and other exceptions mean Failed. Exceptions go on to the caller.
Task<bool> ImportTrace::Judge(Task<bool> step) {
  try {
    if (co_await step) co_return true;
  } catch (const CancelledError&) {
    End(Outcome::Cancelled, Phase::Cancelled);
    throw;
  } catch (...) {
    End(Outcome::Failed, Phase::Failed);
    throw;
  }
  End(Outcome::Failed, Phase::Failed);
  co_return false;
}

// After a cancellation the second End does nothing, so a cancelled import is not reported as
// completed.
void ImportTrace::Complete() {
  if (intent.IsCancelled()) End(Outcome::Cancelled, Phase::Cancelled);
  End(Outcome::Completed, Phase::Completed);
}

// Only the first outcome counts.
void ImportTrace::End(Outcome outcome, Phase phase) {
  if (whole.outcome != Outcome::None) return;
  whole.outcome = outcome;
  SetPhase(phase);
}

// The time is added before the phase changes, since AddPhaseTime reads the phase being left.
// Queued at 1000 and Engine at 4000 add 3000 to `queueTicks`.
void ImportTrace::SetPhase(Phase next) {
  const std::int64_t now = Nanoseconds();
  AddPhaseTime(whole, now - std::exchange(phaseStarted, now));
  whole.currentPhase = next;
  if (const auto stage = StageOf(next); stage && agent) agent->SplitSegment(*stage);
}

void ImportTrace::BeginSegment(std::int64_t now, bool startUnknown) {
  whole.epoch = Shared::Get().epoch;
  whole.observed = now;
  whole.startUnknown = startUnknown;
  baseline = Totals(now);
}

// Works on a copy that includes the time of the phase still running, so reading changes nothing in
// the trace.
Observation ImportTrace::Totals(std::int64_t now) const {
  Observation totals = whole;
  AddPhaseTime(totals, now - phaseStarted);
  const ImportDeferSummary turns = Snapshot();
  totals.checks = turns.checks;
  totals.grants = turns.grantedChecks;
  totals.deferredChecks = turns.deferredChecks;
  totals.deferredFrames = turns.deferredFrames;
  totals.breakpointYields = turns.breakpointYields;
  totals.waitUs = turns.breakpointWaitMicroseconds;
  totals.wrongThreadChecks = turns.wrongThreadChecks;
  totals.maxDeferredFrameStreak = turns.maxDeferredFrameStreak;
  totals.expiredQueueEntries = turns.expiredQueueEntries;
  totals.deferredPollWaitUs = turns.deferredPollWaitMicroseconds;
  totals.pendingBreakpoints = turns.pendingBreakpoints;
  return totals;
}

// For an import queued at 100 and observed from 400, the baseline of `queueTicks` is 300; at 900
// the total is 800, and 500 is reported.
Observation ImportTrace::Observe(std::int64_t now) const {
  Observation seen = Totals(now);
  seen.finished = now;
  seen.loadCount -= baseline.loadCount;
  seen.instantiateCount -= baseline.instantiateCount;
  for (const auto sum : Sums) seen.*sum -= baseline.*sum;
  for (const auto moment : Moments)
    if (seen.*moment < seen.observed) seen.*moment = 0;
  // The start lies before the segment, and a maximum cannot be split by subtraction, so -1 marks
  // it as unknown.
  if (seen.startUnknown) {
    seen.started = seen.flowId = 0;
    seen.maxDeferredFrameStreak = -1;
  }
  return seen;
}

// A second call changes nothing, else it would move the baselines of a running recording.
// Untracked imports that already run count as dropped at once.
void ImportLoadDiagnostics::Enable() {
  Shared& shared = Shared::Get();
  if (std::exchange(shared.enabled, true)) return;
  ++shared.epoch;
  shared.dropped += shared.untrackedActive;
  for (Trace* trace : shared.active) trace->BeginSegment(Nanoseconds(), /*startUnknown=*/true);
}

void ImportLoadDiagnostics::Disable() {
  Shared& shared = Shared::Get();
  shared.enabled = false;
  shared.terminal.clear();
  shared.dropped = 0;
}

// Both lists hold at most 64, so 128 places suffice. Running imports keep their baseline, and
// appear again in the next call with their totals since then.
ImportLoadDiagnostics::Drained ImportLoadDiagnostics::Drain(std::span<Observation> destination) {
  if (destination.size() < SnapshotCapacity)
    throw ArgumentError("Fixed import snapshot buffer required", "destination");
  Shared& shared = Shared::Get();
  if (!shared.enabled) return {};
  int count = 0;
  for (Observation& finished : shared.terminal) destination[count++] = std::move(finished);
  shared.terminal.clear();
  for (const Trace* trace : shared.active) {
    destination[count] = trace->Observe(Nanoseconds());
    // An import that has its outcome but still exists counts as running; its outcome is reported
    // only from `terminal`.
    destination[count++].outcome = Outcome::None;
  }
  return {count, std::exchange(shared.dropped, 0)};
}

void ImportLoadDiagnostics::SampleWorldPerformance() {
  if (!GamePerformance::IsRecording()) return;
  const Shared& shared = Shared::Get();
  // A copy: the running imports add to this sample only, and to the shared sums when they end.
  WorldChecks world = shared.world;
  for (const Trace* trace : shared.active)
    if (trace->whole.kind == ImportKind::World) world.Add(trace->Snapshot());
  GamePerformance::Counter("world.import_budget_checks_total", world.checks);
  GamePerformance::Counter("world.import_budget_deferred_total", world.deferred);
  GamePerformance::Counter("world.import_budget_yields_total", world.yields);
  GamePerformance::Counter("world.import_budget_wrong_thread_total", world.wrongThread);
  GamePerformance::Counter("world.import_budget_active", shared.worldActive);
  GamePerformance::Counter("world.import_budget_completed_total", shared.worldCompleted);
  GamePerformance::Counter("world.last_import_wall_us", shared.worldLastWallUs);
  GamePerformance::Counter("world.last_import_breakpoint_wait_us", shared.worldLastWaitUs);
  GamePerformance::Counter("world.import_budget_us", std::int64_t(WorldImportBudget::SecondsPerFrame * 1e6));
}

}  // namespace orvessa
