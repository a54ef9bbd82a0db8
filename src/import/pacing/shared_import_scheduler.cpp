/*
 * Lets several imports share the time of a frame, step by step. An agent registers when it is
 * created and asks between its steps: Check ends the running segment, puts the question to Grants,
 * records the answer and opens a new segment if the import goes on. The agents meet in the
 * scheduler's state, which is one budget, one turn owner and one sorted queue. BreakPoint suspends
 * its caller and asks again in each frame until it is granted. Dispose freezes the statistics and
 * gives up the agent's place.
 */
#include "import/pacing/shared_import_scheduler.h"

#include <algorithm>
#include <cmath>

#include "import/pacing/world_load_priority.h"
#include "measure/game_performance.h"
#include "runtime/numbers.h"
#include "runtime/process_wide.h"

namespace orvessa {
namespace {

// Equals the smallest window of the budget, so a step of this length still fits a window that has
// just opened.
constexpr double LongestStep = WorldImportBudget::SecondsPerFrame;
constexpr std::string_view ScopePrefix = "Import.Run.";
// By kind, then by stage.
constexpr std::string_view SegmentScopes[3][4] = {
    {"Import.Run.world.load", "Import.Run.world.post", "Import.Run.world.instantiate", "Import.Run.world.tail"},
    {"Import.Run.model.load", "Import.Run.model.post", "Import.Run.model.instantiate", "Import.Run.model.tail"},
    {"Import.Run.other.load", "Import.Run.other.post", "Import.Run.other.instantiate", "Import.Run.other.tail"}};

struct LongRunLines : std::deque<std::string> {};

std::int64_t Microseconds(double seconds) { return TruncateTo<std::int64_t>(RoundEven(seconds * 1e6)); }

void ValidatePrediction(double duration) {
  if (!std::isfinite(duration) || duration < 0) throw RangeError("A step cannot take that long", "duration");
}

}  // namespace

SharedImportScheduler::SharedImportScheduler(Clock& clock) : clock(clock) {
  if (!MainThread::IsCurrent())
    throw InvalidOperationError("Import scheduler requires the actual engine main context/thread");
  queue.reserve(MaximumRegisteredImports);
}

void SharedImportScheduler::Register() {
  if (registered == MaximumRegisteredImports)
    throw InvalidOperationError("Import scheduler registration capacity (64) exceeded");
  ++registered;
}

// The scheduler holds plain pointers, so both the queue and the turn must forget the agent before
// it is destroyed.
void SharedImportScheduler::Unregister(SharedImportDeferAgent& agent) {
  Remove(agent);
  if (turnOwner == &agent) turnOwner = nullptr;
  --registered;
}

// A step needs room in the budget and the right to ask for it: the agent owns the turn, or nobody
// does and it leads the queue or finds it empty.
bool SharedImportScheduler::Grants(SharedImportDeferAgent& agent, double duration, bool waiting, Stamp now) {
  // The first question of a frame frees the turn, so the queue decides anew who runs.
  if (std::exchange(currentFrame, now.frame) != now.frame) {
    turnOwner = nullptr;
    SweepStale(now.frame);
  }
  if (duration > LongestStep) return false;
  if (waiting) {
    agent.lastWaitPollFrame = now.frame;
    // An agent that is already queued keeps its key, and with it its age.
    if (!agent.queueKey) Insert(agent, now);
  }
  const SharedImportDeferAgent* candidate = turnOwner ? turnOwner : queue.empty() ? &agent : queue.front();
  if (candidate != &agent) return false;
  if (budget.ShouldDefer(now.frame, now.seconds, duration)) {
    // The agent is in the queue by now, so without an owner the front of the queue may still get a
    // shorter step in this frame.
    if (waiting) turnOwner = nullptr;
    return false;
  }
  turnOwner = &agent;
  Remove(agent);
  return true;
}

void SharedImportScheduler::Insert(SharedImportDeferAgent& agent, Stamp now) {
  agent.queueKey = WorldLoadPriority::Key(agent.priority, now.seconds);
  // `upper_bound` places the agent behind equal keys, which keeps those in order of arrival.
  queue.insert(std::ranges::upper_bound(queue, agent.queueKey, std::less(), &SharedImportDeferAgent::queueKey), &agent);
}

// `queueKey` has a value exactly while the agent is in the queue, so removing an agent that is not
// queued does nothing.
void SharedImportScheduler::Remove(SharedImportDeferAgent& agent) {
  if (std::exchange(agent.queueKey, std::nullopt)) std::erase(queue, &agent);
}

// Removes agents that no longer ask, since they would block all behind them.
void SharedImportScheduler::SweepStale(int frame) {
  std::erase_if(queue, [&](SharedImportDeferAgent* agent) {
    // An agent that last asked in frame 10 survives the sweep of frame 11 and is removed in frame
    // 12. Without its key it can queue again, as a newcomer.
    if (frame - agent->lastWaitPollFrame < StalePollFrames) return false;
    agent->queueKey.reset();
    ++agent->summary.expiredQueueEntries;
    return true;
  });
}

SharedImportDeferAgent::SharedImportDeferAgent(std::shared_ptr<SharedImportScheduler> sharedScheduler,
                                               std::function<void(const ImportDeferSummary&)> completed)
    : scheduler(std::move(sharedScheduler)), completed(std::move(completed)), priority(WorldLoadPriority::Current()) {
  if (!scheduler) throw NullArgumentError("scheduler");
  RequireOwner();
  // If this throws, the destructor does not run, so an agent that was not counted is not
  // unregistered either.
  scheduler->Register();
  const Stamp now = scheduler->ReadStamp();
  started = accountedAt = now.seconds;
  summary.firstFrame = now.frame;
}

SharedImportDeferAgent::~SharedImportDeferAgent() {
  StopTasks();
  Dispose();
}

std::deque<std::string>& SharedImportDeferAgent::LongRuns() { return ProcessWide<LongRunLines>(); }

void SharedImportDeferAgent::RequireOwner() const {
  if (MainThread::IsCurrent()) return;
  // Atomic, because this line runs on the foreign threads themselves.
  ++wrongThread;
  throw InvalidOperationError("Import checkpoint left its owner context/thread");
}

// Returns true when the caller must defer, the reverse of `granted`. One stamp serves all steps,
// so the time of the question itself belongs to no segment's end.
bool SharedImportDeferAgent::Check(double duration, Asking asking) {
  RequireOwner();
  if (disposed) throw DisposedError("SharedImportDeferAgent");
  ValidatePrediction(duration);
  const Stamp now = scheduler->ReadStamp();
  CloseSegment(now);
  const bool granted = scheduler->Grants(*this, duration, asking == Asking::ToWait, now);
  RecordCheck(now, granted, asking);
  // After a refusal in passing the caller has not suspended, so its running time is still
  // measured.
  if (granted || asking == Asking::InPassing) OpenSegment(now);
  return !granted;
}

Task<> SharedImportDeferAgent::BreakPoint(double duration) {
  // Must come before the cap, which would turn an infinite duration into a valid one.
  ValidatePrediction(duration);
  // Grants refuses anything longer outright, so an uncapped wait would not end.
  duration = std::min(duration, LongestStep);
  return Check(duration, Asking::ToWait) ? WaitForTurn(duration) : Task<>::Done();
}

Task<> SharedImportDeferAgent::WaitForTurn(double duration) {
  ++summary.pendingBreakpoints;
  AtExit ended([this] {
    // The summary is frozen after Dispose, so a wait that ends later leaves it alone.
    if (disposed) return;
    // Charges the time up to now while this wait is still counted.
    AccountWaits(scheduler->ReadStamp().seconds);
    --summary.pendingBreakpoints;
  });
  // BreakPoint has already been refused in this frame, so the loop starts with the next one.
  // Asking in each frame also keeps the queue entry from going stale.
  do {
    ++summary.breakpointYields;
    co_await NextFrame();
  } while (Check(duration, Asking::ToWait));
}

void SharedImportDeferAgent::RecordCheck(Stamp now, bool granted, Asking asking) {
  // Comes first, since the time that has passed belongs to the old value of `pollWaiting`.
  AccountWaits(now.seconds);
  ++summary.checks;
  if (granted) {
    ++summary.grantedChecks;
    streak = 0;
    pollWaiting = false;
    return;
  }
  ++summary.deferredChecks;
  if (asking == Asking::InPassing) return;
  pollWaiting = true;
  if (lastDeferredFrame != now.frame) {
    ++summary.deferredFrames;
    // Refusals in frames 10, 11 and 12 give a streak of 3; the next one in frame 14 starts again
    // at 1.
    streak = lastDeferredFrame == now.frame - 1 ? streak + 1 : 1;
    lastDeferredFrame = now.frame;
  }
  // A grant sets the streak to 0. A further refusal in an already counted frame skips the block
  // above and must still count as 1.
  streak = std::max<std::int64_t>(streak, 1);
  summary.maxDeferredFrameStreak = std::max(summary.maxDeferredFrameStreak, streak);
}

// Waits that overlap add up: two pending breakpoints over 10 ms add 20 ms.
void SharedImportDeferAgent::AccountWaits(double now) {
  const double passed = now - std::exchange(accountedAt, now);
  breakpointWait += passed * summary.pendingBreakpoints;
  if (pollWaiting) pollWait += passed;
}

void SharedImportDeferAgent::OpenSegment(Stamp now) {
  segment = {now, GamePerformance::IsRecording() ? GamePerformance::HeapUsed() : 0};
}

void SharedImportDeferAgent::CloseSegment(Stamp now) {
  const std::optional<Segment> closed = std::exchange(segment, std::nullopt);
  // A segment that reaches into another frame is dropped, as it would include time in which other
  // work ran.
  if (!closed || closed->start.frame != now.frame) return;
  const std::int64_t nanoseconds = RoundTo<std::int64_t>((now.seconds - closed->start.seconds) * 1e9);
  if (nanoseconds < 1) return;
  const std::string_view scope = SegmentScopes[static_cast<int>(kind)][static_cast<int>(stage)];
  GamePerformance::AddTicks(scope, nanoseconds, closed->heap);
  if (double(nanoseconds) / 1e9 < LongSegmentSeconds) return;

  GamePerformance::Increment("Import.LongRuns");
  std::string line =
      Concat(scope.substr(ScopePrefix.size()), " ", nanoseconds / 1'000'000, " ms · ", label.empty() ? "?" : label);
  LogInfo("OVImportRun ", line);
  if (LongRuns().size() == MaximumLongRuns) LongRuns().pop_front();
  LongRuns().push_back(std::move(line));
}

void SharedImportDeferAgent::SplitSegment(Stage next) {
  if (disposed || next == stage) return;
  if (segment) {
    const Stamp now = scheduler->ReadStamp();
    // CloseSegment reads `stage`, so the time so far must be booked before the stage changes.
    CloseSegment(now);
    OpenSegment(now);
  }
  stage = next;
}

ImportDeferSummary SharedImportDeferAgent::Snapshot() const {
  if (disposed) return summary;
  RequireOwner();
  const Stamp now = scheduler->ReadStamp();
  // The time since the last accounting is added to the copy only, so a snapshot changes no totals.
  const double open = now.seconds - accountedAt;
  ImportDeferSummary current = summary;
  current.wrongThreadChecks = wrongThread;
  current.breakpointWaitMicroseconds = Microseconds(breakpointWait + open * summary.pendingBreakpoints);
  current.deferredPollWaitMicroseconds = Microseconds(pollWait + (pollWaiting ? open : 0));
  current.wallMicroseconds = Microseconds(now.seconds - started);
  current.lastFrame = now.frame;
  return current;
}

void SharedImportDeferAgent::Dispose() {
  if (disposed) return;
  RequireOwner();
  CloseSegment(scheduler->ReadStamp());
  // Taken before `disposed` is set, because Snapshot then returns the stored summary unchanged.
  summary = Snapshot();
  scheduler->Unregister(*this);
  disposed = true;
  // The remaining waits belong to cancelled imports that have abandoned them.
  StopTasks();
  if (completed) LogFailure("[Import] Reporting the end of an import failed", [this] { completed(summary); });
}

}  // namespace orvessa
