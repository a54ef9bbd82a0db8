/*
 * Tests how imports share frames, slots and buffers. Loads are ordered by priority, where a lower
 * number goes first. Import agents take turns through one scheduler, which lets one of them work
 * at a time within a short window per frame. The gate and the agents run on a ManualClock, so
 * waits and windows can be checked exactly. The rest covers engine loads that run to their end
 * once begun, traces that report how an import ended, pooled read buffers and the limits on
 * publishing visuals.
 */
#include <gmock/gmock.h>

#include "import/pacing/glb_read_buffers.h"
#include "import/pacing/import_load_diagnostics.h"
#include "import/pacing/visual_publication_scheduler.h"
#include "import/pacing/world_load_gate.h"
#include "import/pacing/world_load_queue.h"
#include "support/await.h"
#include "support/engine/engine_fixture.h"

namespace orvessa {
namespace {

using support::Await;
using support::RunFrames;
using support::Thrown;
using Agent = SharedImportDeferAgent;
using Diagnostics = ImportLoadDiagnostics;

TEST(LoadQueue, OrdersByPriorityAndAgeAndFollowsPromotions) {
  WorldLoadQueue<char> queue;
  const auto boost = std::make_shared<WorldLoadBoost>(9000);
  queue.Enqueue(WorldLoadPriority::Key(3000, 0), 'o');  // old enough to beat the next
  // Entered 2.5 later than o, which costs more than the 2000 by which its priority is better. The
  // same key for b checks that equals leave in the order they came.
  queue.Enqueue(WorldLoadPriority::Key(1000, 2.5), 'a');
  queue.Enqueue(WorldLoadPriority::Key(1000, 2.5), 'b');
  queue.Enqueue(boost, 3, 'p');
  EXPECT_EQ(queue.Dequeue(), 'o');
  EXPECT_EQ(queue.Peek(), 'a');
  // Promoting to the value it already has changes nothing and returns false. The next call moves
  // p, which is already queued, ahead of a and b.
  EXPECT_FALSE(boost->Promote(9000));
  EXPECT_TRUE(boost->Promote(0));
  // NaN compares false with everything and would break the queue's order, so it is refused on
  // entry and x does not show up in the rest.
  EXPECT_THROW(queue.Enqueue(NAN, 'x'), RangeError);
  std::string rest;
  while (queue.Count() > 0) rest += queue.Dequeue();
  EXPECT_EQ(rest, "pab");
  EXPECT_EQ(Thrown([&] { queue.Dequeue(); }), "InvalidOperationError: Empty load queue");
}

TEST(LoadPriority, GoesWithWorkThatWasStartedInItsScope) {
  Task<int> later;
  {
    const auto scope = WorldLoadPriority::Use(0);
    // The task is still suspended when the scope closes and must find priority 0 again when it
    // resumes. The lambda has no captures, so the coroutine does not depend on the closure, which
    // is gone after this statement.
    later = []() -> Task<int> {
      co_await NextFrame();
      co_return WorldLoadPriority::Current();
    }();
  }
  EXPECT_EQ(WorldLoadPriority::Current(), 1500);
  EXPECT_EQ(Await(later), 0);
  // The distance of 10'000 is capped: the result stays at 3499 and does not run into the
  // priorities of the next thousand.
  EXPECT_EQ(WorldLoadPriority::World(3, 10'000), 3499);
}

TEST(LoadGate, HandsItsSlotToTheMostUrgentWhoStillWantsIt) {
  ManualClock clock;
  WorldLoadGate gate(1, clock);
  WorldLoadGate::Slot held = gate.WaitAsync(0).Wait();
  CancelSource leaves;
  auto idle = gate.WaitAsync(1500), cancelled = gate.WaitAsync(0, leaves.Token()), urgent = gate.WaitAsync(100);
  // More urgent than the waiter at 100, so it is granted the slot first. As its result is dropped,
  // the slot must come back and go on to the next, or the gate would be stuck.
  gate.WaitAsync(50).Ignore();  // nobody holds this one's task
  leaves.Cancel();
  held.Release();
  EXPECT_THROW(cancelled.Wait(), CancelledError);
  ASSERT_TRUE(urgent.IsCompleted());
  EXPECT_FALSE(idle.IsCompleted());
  // The returned slot is a temporary and is released at the end of the statement. It goes straight
  // to idle, so none becomes available until idle's slot is dropped as well.
  std::move(urgent).Wait();
  EXPECT_EQ(gate.Available(), 0);
  std::move(idle).Wait();
  EXPECT_EQ(gate.Available(), 1);
}

TEST(ImportBudget, GrowsWithTheSituation) {
  const std::pair<LoadingSituation, double> cases[] = {{{.backlog = 1, .fillBurst = true}, 0.002},
                                                       {{.backlog = 2}, 0.006},
                                                       {{.viewHoles = true}, 0.006},
                                                       {{.viewHoles = true, .fillBurst = true}, 0.012},
                                                       {{.loadingBurst = true, .viewHoles = true}, 0.014},
                                                       {{.lobby = true, .loadingBurst = true}, 0.03}};
  // The first check opens the window of frame 1. With 0.5 ms left, a step of 0.4 ms fits and one
  // of 0.6 ms does not. Frame 2 opens a new window, and 2 ms just fits even the smallest.
  for (const auto& [situation, window] : cases) {
    LoadingSituation::Now() = situation;
    WorldImportBudget budget;
    EXPECT_FALSE(budget.ShouldDefer(1, 1, 0));
    EXPECT_FALSE(budget.ShouldDefer(1, 1 + window - 0.0005, 0.0004)) << window;
    EXPECT_TRUE(budget.ShouldDefer(1, 1 + window - 0.0005, 0.0006)) << window;
    EXPECT_FALSE(budget.ShouldDefer(2, 5, 0.002));
  }
}

class Turns : public testing::Test {
 protected:
  // The agent takes its priority from the scope it is created in, and the scope ends on return.
  std::unique_ptr<Agent> NewAgent(int priority = 1500) {
    const auto scope = WorldLoadPriority::Use(priority);
    return std::make_unique<Agent>(scheduler);
  }

  // Must stay above the scheduler, which is built with it and is destroyed first.
  ManualClock clock;
  std::shared_ptr<SharedImportScheduler> scheduler = std::make_shared<SharedImportScheduler>(clock);
};

TEST_F(Turns, OneImportHasEachFrameAndTheMostUrgentComesNext) {
  auto first = NewAgent(), far = NewAgent(3000), near = NewAgent(0);
  EXPECT_TRUE(first->BreakPoint().IsCompleted());
  EXPECT_TRUE(first->ShouldDefer(0.0021)) << "longer than any window";
  // far asks before near, but near has priority 0 and gets the next frame.
  const Task<> farTurn = far->BreakPoint(), nearTurn = near->BreakPoint(5.0);
  EXPECT_EQ(scheduler->PendingCount(), 2);
  clock.Advance(0.016);
  RunFrames();
  EXPECT_TRUE(nearTurn.IsCompleted());
  EXPECT_FALSE(farTurn.IsCompleted());

  // Dispose gives up the turn at once, so far need not wait for another frame.
  near->Dispose();
  EXPECT_FALSE(far->ShouldDefer()) << "the turn passes on within the frame";
  clock.Advance(0.0021);
  EXPECT_TRUE(far->ShouldDefer()) << "the window is used up";
  // The wall time stopped at Dispose: the 2.1 ms that passed afterwards are not in the 16'000. The
  // two checks are the one that had to yield and the one that got the turn.
  const ImportDeferSummary summary = near->Snapshot();
  EXPECT_EQ(summary.breakpointWaitMicroseconds, 16'000);
  EXPECT_EQ(summary.wallMicroseconds, 16'000);
  EXPECT_EQ(std::tuple(summary.checks, summary.deferredChecks, summary.breakpointYields), std::tuple(2, 1, 1));
  EXPECT_THROW(near->ShouldDefer(), DisposedError);
}

TEST_F(Turns, OneWhoStopsAskingBlocksNobodyForLong) {
  auto owner = NewAgent(), silent = NewAgent(0), patient = NewAgent();
  EXPECT_FALSE(owner->ShouldDefer());
  // Asks once and not again. Its entry is the most urgent, so it holds up patient for one frame,
  // then expires and lets patient in on the second.
  EXPECT_TRUE(silent->ShouldDefer());
  const Task<> turn = patient->BreakPoint();
  RunFrames();
  EXPECT_FALSE(turn.IsCompleted());
  RunFrames();
  EXPECT_TRUE(turn.IsCompleted());
  EXPECT_EQ(silent->Snapshot().expiredQueueEntries, 1);
  EXPECT_EQ(patient->Snapshot().maxDeferredFrameStreak, 2);
}

TEST_F(Turns, RefusesTheSixtyFifthAndOtherThreadsAndReportsLongSteps) {
  std::vector<std::unique_ptr<Agent>> agents(64);
  for (auto& agent : agents) agent = NewAgent();
  EXPECT_EQ(Thrown([&] { NewAgent(); }), "InvalidOperationError: Import scheduler registration capacity (64) exceeded");
  Agent& agent = *agents[0];
  // A check from another thread throws but is still counted, so the summary shows it.
  EXPECT_THROW(Await(RunOnWorker([&] { return agent.ShouldDefer(); })), InvalidOperationError);
  EXPECT_EQ(agent.Snapshot().wrongThreadChecks, 1);

  agent.kind = Agent::Kind::World;
  agent.label = "job";
  // Two runs on either side of the 50 ms limit, each in a frame of its own: the first check starts
  // the run and the one after the clock has moved ends it. 49.9 ms is not reported, 50 ms is.
  for (const double seconds : {0.0499, 0.05}) {
    RunFrames();
    agent.ShouldDefer();
    clock.Advance(seconds);
    agent.ShouldDefer(0);
  }
  EXPECT_THAT(Agent::LongRuns(), testing::ElementsAre("world.load 50 ms · job"));
}

TEST(CommittedLoads, TwoRunAtOnceAndEachToItsEnd) {
  CommittedEngineLoadGate gate;
  TaskSource<bool> ends[4];
  CancelSource intents[4];
  std::vector<int> begun;
  std::vector<Task<bool>> loads;
  for (int i = 0; i < 4; ++i) {
    // Takes i by value because later loads begin after the loop has moved on. The token it gets
    // cannot be cancelled, although the caller's can: work that has begun is not interrupted.
    const auto load = [&, i](CancelToken token) {
      EXPECT_FALSE(token.CanBeCancelled());
      begun.push_back(i);
      return ends[i].Task();
    };
    loads.push_back(gate.Run(load, intents[i].Token()));
  }
  // Load 0 is already running and load 2 still waits. Load 2 fails right away and is not begun,
  // while load 0 keeps its place until its end is set and only then reports the cancellation.
  intents[0].Cancel();
  intents[2].Cancel();
  EXPECT_THROW(Await(loads[2]), CancelledError);
  EXPECT_EQ(gate.State(), (CommittedEngineLoadGate::Counts{2, 1, 2}));
  EXPECT_FALSE(loads[0].IsCompleted());
  ends[0].SetResult(true);
  EXPECT_THROW(Await(loads[0]), CancelledError);
  // The end of load 0 frees a place, which passes over the cancelled load 2 to load 3.
  MainThread::RunUntil([&] { return begun.size() == 3; });
  EXPECT_THAT(begun, testing::ElementsAre(0, 1, 3));
  gate.StopTasks();
  EXPECT_EQ(gate.State(), (CommittedEngineLoadGate::Counts{0, 0, 2}));
}

TEST(ImportTraces, TellHowEachImportEnded) {
  using Outcome = Diagnostics::Outcome;
  const auto gives = [](bool result) { return [=](auto...) { return Task<bool>::Done(result); }; };
  std::vector<Diagnostics::Observation> seen(128);
  // Created before recording is switched on and alive to the end of the test, so later drains show
  // it as still running, with an unknown start and zero counts.
  ImportTrace running(ImportKind::Inspection, {}, Diagnostics::Turns::None);
  EXPECT_TRUE(Await(running.Load(gives(true))));
  EXPECT_EQ(Diagnostics::Drain(seen).count, 0);

  Diagnostics::Enable();
  {
    ImportTrace whole(ImportKind::World, {});
    EXPECT_TRUE(Await(whole.Load(gives(true))) && Await(whole.Instantiate(gives(true))));
    whole.Complete();
  }
  // Three ways to end without success: a load that returned false, a trace that was dropped
  // without loading, and one whose token was already cancelled.
  Await(ImportTrace(ImportKind::Model, {}).Load(gives(false)));
  ImportTrace(ImportKind::Model, {});
  CancelSource gone;
  gone.Cancel();
  ImportTrace(ImportKind::Model, gone.Token());

  ASSERT_EQ(Diagnostics::Drain(seen).count, 5);
  const Outcome outcomes[] = {Outcome::Completed, Outcome::Failed, Outcome::Incomplete, Outcome::Cancelled,
                              Outcome::None};
  for (int i = 0; i < 5; ++i) EXPECT_EQ(seen[i].outcome, outcomes[i]) << i;
  EXPECT_TRUE(seen[0].committed && seen[0].cooperative && seen[0].instantiateSucceeded && seen[0].engineTicks > 0);
  EXPECT_TRUE(seen[4].startUnknown && seen[4].loadCalled && !seen[4].cooperative);
  EXPECT_EQ(std::tuple(seen[4].started, seen[4].loadCount, seen[4].engineTicks, seen[4].latestQueued),
            std::tuple(0, 0, 0, 0));

  // 66 ended traces against room for 64: 2 are dropped, and the 64 kept plus the one still running
  // make 65.
  for (int i = 0; i < 66; ++i) ImportTrace(ImportKind::Gallery, {});
  const Diagnostics::Drained drained = Diagnostics::Drain(seen);
  EXPECT_EQ(std::pair(drained.count, drained.dropped), std::pair(65, std::int64_t{2}));
}

TEST(ReadBuffers, ComeBackByThemselvesAndServeRequestsOfSimilarSize) {
  // One byte below 262'144, the smallest size worth keeping, so nothing is retained after the
  // buffer is let go.
  GlbReadBuffers::Rent(262'143);
  EXPECT_EQ(GlbReadBuffers::RetainedBuffers(), 0);
  // The pointer is kept for comparison and not read: the buffer went back to the pool at the end
  // of this statement. The next request is larger yet gets the same memory, so buffers are made
  // with spare capacity, while size() is what was asked for.
  const Byte* first = GlbReadBuffers::Rent(262'144)->data();
  const auto again = GlbReadBuffers::Rent(300'000);
  EXPECT_EQ(again->data(), first);
  EXPECT_EQ(again->size(), 300'000u);
  GlbReadBuffers::Rent(10 << 20);
  // A small request must not tie up the 10 MiB buffer that was just returned.
  EXPECT_LT(GlbReadBuffers::Rent(1 << 20)->capacity(), 10u << 20);
  std::vector<std::shared_ptr<Bytes>> many(6);
  // Six are held at the same time, so they cannot share memory; when all are let go, four are kept
  // and the others freed.
  for (auto& buffer : many) buffer = GlbReadBuffers::Rent(1 << 20);
  many.clear();
  EXPECT_EQ(GlbReadBuffers::RetainedBuffers(), 4);
}

using Publications = EngineFixture;

TEST_F(Publications, ComeOneAtATimeAndEightInAFrame) {
  ActorPublicationBudget budget;
  // Publications that cost nothing are stopped by their number, at eight. After Reset, a single
  // one of 2.1 ms uses up the frame by time alone.
  for (int i = 0; i < 8; ++i) {
    EXPECT_TRUE(budget.CanStart());
    budget.Complete(0);
  }
  EXPECT_FALSE(budget.CanStart());
  budget.Reset();
  budget.Complete(0.0021);
  EXPECT_FALSE(budget.CanStart());

  // The returned object keeps the scheduler taken while it exists. Frames passing do not let the
  // next one in; destroying the object does.
  auto open = VisualPublicationScheduler::TryBegin();
  ASSERT_TRUE(open);
  auto next = VisualPublicationScheduler::WaitAsync({});
  Step(2);
  EXPECT_FALSE(next.IsCompleted());
  open.reset();
  Await(std::move(next));
}

}  // namespace
}  // namespace orvessa
