/*
 * Exercises events, logging, the main thread's queue, tasks, worker threads, cancellation and
 * clocks where their order or lifetime is delicate. Handlers drop themselves or their event while
 * it is raised, callbacks race with cancelling, and objects end while others still refer to them.
 * Latches and joins fix the order between threads where they can, and a manual clock replaces real
 * waiting in most timer cases. Plain variables shared between threads rely on the tested call to
 * order the accesses.
 */
#include <gmock/gmock.h>

#include <latch>

#include "runtime/thread.h"
#include "runtime/wait.h"
#include "support/allocations.h"
#include "support/await.h"
#include "support/log_lines.h"

namespace runtime {
namespace {

using support::Await;
using support::RunFrames;
using testing::ElementsAre;

TEST(Event, HandlersMayRemoveThemselvesTheirNeighbourAndTheEvent) {
  support::LogLines log;
  auto event = std::make_unique<Event<int>>();
  std::string calls;
  Subscription a, b, c, d, late;
  // The first raise runs this handler to its end although it drops its own subscription, skips b,
  // and leaves the newly added handler for the next raise: "a1". The second gives "2" and then
  // "l", whose handler destroys the event while it is still being raised. The error from c is
  // logged both times and does not keep d from running.
  a = event->Subscribe([&](int) {
    a = {};
    b = {};
    late = event->Subscribe([&](int) { calls += 'l', event.reset(); });
    calls += 'a';
  });
  b = event->Subscribe([&](int) { calls += 'b'; });
  c = event->Subscribe([&](int) { throw DataError("from c"); });
  d = event->Subscribe([&](int number) { calls += Concat(number); });
  event->Raise(1);
  event->Raise(2);
  EXPECT_EQ(calls, "a12l");
  EXPECT_EQ(log.Count("from c"), 2);
}

TEST(Event, UnsubscribingWaitsForAHandlerOnAnotherThread) {
  Event<> event;
  std::latch entered(1);
  // A plain bool is enough only because dropping the subscription waits for the running handler;
  // without that wait the read below would be a data race.
  bool finished = false;
  Subscription subscription = event.Subscribe([&] {
    entered.count_down();
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    finished = true;
  });
  std::jthread raiser([&] { event.Raise(); });
  entered.wait();
  subscription = {};
  EXPECT_TRUE(finished);
}

TEST(Log, WhatASinkLogsGoesToTheOthersOnly) {
  support::LogLines other;
  int calls = 0;
  // The sink logs from inside its own call. Its line reaches the other sink but not itself, or it
  // would recurse without end.
  const Subscription echo = AddLogSink([&](const LogLine& line) { ++calls, LogInfo("echo of ", line.message); });
  LogWarning("a", 1);
  // A cancellation is not logged as an error: neither sink sees a line for it.
  LogException("ended", std::make_exception_ptr(CancelledError()));
  EXPECT_EQ(calls, 1);
  EXPECT_THAT(other.All(), ElementsAre("a1", "echo of a1"));
}

TEST(MainThread, WorkThatPostsItselfRunsOnceAFrame) {
  support::LogLines log;
  std::vector<int> frames;
  // Work posted while a frame runs waits for the next one, so a task that posts itself cannot hold
  // up the frame. The third run posts one last neighbour, which fails in the fourth frame and
  // brings the count to 3.
  std::function<void()> again = [&] {
    frames.push_back(MainThread::Frame());
    MainThread::Post([] { throw DataError("neighbour"); });
    if (frames.size() < 3) MainThread::Post(again);
  };
  MainThread::Post(again);
  RunFrames(5);
  EXPECT_THAT(frames, ElementsAre(1, 2, 3));
  EXPECT_EQ(log.Count("neighbour"), 3);

  // Counting starts once the queue has run dry; frames without work must not allocate.
  const support::Allocations allocations;
  RunFrames(5);
  EXPECT_EQ(allocations.Count(), 0);
}

TEST(MainThread, ProgressArrivesInOrderAndBeforeTheResult) {
  std::vector<int> seen;
  // The worker calls report, but the forwarded function runs on the main thread, so seen needs no
  // lock.
  const auto report = MainThread::Forward([&](int step) { seen.push_back(step); });
  // The values are passed as parameters because those are copied into the coroutine's frame,
  // whereas captures stay in the lambda object.
  Await([](auto report, std::vector<int>* seen) -> Task<> {
    co_await RunOnWorker([report] {
      EXPECT_EQ(support::Thrown([] { MainThread::Require("It"); }), "InvalidOperationError: It needs the main thread");
      report(1);
      report(2);
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
    });
    co_await NextFrame();
    seen->push_back(3);
  }(report, &seen));
  EXPECT_THAT(seen, ElementsAre(1, 2, 3));
}

const FlowLocal<int> priority;

TEST(FlowLocal, HoldsBehindThreeWaitsAndNotForTheCaller) {
  const auto load = []() -> Task<std::string> {
    // The scope lasts across the suspensions of this coroutine. The worker, the posted work and
    // the code after the last wait each read 7, while the caller, resumed by the end of this task,
    // reads its own 1: "7771".
    const auto scope = priority.Set(7);
    co_await NextFrame();
    const int onWorker = co_await RunOnWorker([] { return priority.Get(); });
    TaskSource<int> posted;
    // The lambda holds a copy of the source, and setting the result on it completes the task
    // awaited below, so copies share one state.
    MainThread::Post([posted] { posted.SetResult(priority.Get()); });
    const int inPosted = co_await posted.Task();
    co_return Concat(onWorker, inPosted, priority.Get());
  };
  const auto caller = [](Task<std::string> loading) -> Task<std::string> {
    const std::string inner = co_await loading;
    co_return Concat(inner, priority.Get());
  };
  const auto scope = priority.Set(1);
  const Task<std::string> task = caller(load());
  EXPECT_EQ(priority.Get(), 1);
  EXPECT_EQ(Await(task), "7771");
  EXPECT_EQ(priority.Get(), 1);
}

TEST(Workers, FortyJobsMayWaitForTheNext) {
  // Forty jobs block until the forty-first opens the latch. A pool with a fixed, smaller number of
  // threads would hang here.
  std::latch open(1);
  std::vector<Task<>> jobs;
  for (int i = 0; i < 40; ++i) jobs.push_back(RunOnWorker([&] { open.wait(); }));
  jobs.push_back(RunOnWorker([&] { open.count_down(); }));
  Await(WhenAll(jobs));
}

TEST(Thread, WakesEarlyAndEndsWithItsObject) {
  // Declared outside the block because the thread still pushes its final 0 while its object is
  // being destroyed.
  BlockingQueue<int> rounds;
  {
    Thread loop("a name that is longer than the system allows", ThreadPriority::Low, [&](Thread& self) {
      while (self.Sleep(INFINITY)) rounds.Push(ThreadNumber());
      rounds.Push(0);
    });
    // Nothing arrives before Wake, so the timed Pop gives up empty. Sleep then returns true for a
    // wake and false when the thread is to end.
    EXPECT_EQ(rounds.Pop(0.01), std::nullopt);
    loop.Wake();
    EXPECT_NE(rounds.Pop().value(), ThreadNumber());
  }
  // Closing refuses new items but keeps those already queued: the 0 still comes out, and only then
  // does Pop return nothing instead of waiting.
  rounds.Close();
  EXPECT_FALSE(rounds.Push(1));
  EXPECT_EQ(rounds.Pop(), 0);
  EXPECT_EQ(rounds.Pop(), std::nullopt);
}

TEST(Cancel, AGrandchildOfTwoParentsRunsAllCallbacksThenThrowsTheFirstError) {
  CancelSource a, b;
  // The sources in between are temporaries and gone after this line; the token alone must keep the
  // link to a and b.
  const CancelToken grandchild = CancelSource(CancelSource(a.Token(), b.Token()).Token()).Token();
  std::string calls;
  // An error from one callback does not stop the next. The registration after this one is
  // discarded at once, so its x never appears.
  const auto first = grandchild.OnCancel([&] { calls += '1', throw DataError("first"); });
  (void)grandchild.OnCancel([&] { calls += 'x'; });
  const auto second = grandchild.OnCancel([&] { calls += '2', throw DataError("second"); });
  EXPECT_EQ(support::Thrown([&] { b.Cancel(); }), "DataError: first");
  b.Cancel();
  // The token is already cancelled, so the callback runs during registration.
  const auto late = grandchild.OnCancel([&] { calls += '3'; });
  EXPECT_EQ(calls, "123");
  EXPECT_FALSE(a.IsCancelled());
  EXPECT_FALSE(grandchild.TimedOut());
  EXPECT_TRUE(CancelSource(b.Token(), CancelToken()).IsCancelled());
}

TEST(Cancel, RegisteringAgainstCancellingRunsTheCallbackOnce) {
  // Many rounds let registration fall before, during and after Cancel. The callback may run on
  // either thread, and the join makes the plain counter readable.
  for (int round = 0; round < 2000; ++round) {
    CancelSource source;
    int calls = 0;
    std::jthread canceller([source] { source.Cancel(); });
    const auto kept = source.Token().OnCancel([&] { ++calls; });
    auto local = std::make_unique<int>();
    (void)source.Token().OnCancel([place = local.get()] { ++*place; });
    // Once the discarded registration is gone, its callback has finished or will not start;
    // otherwise it could write to the freed int.
    local.reset();
    canceller.join();
    ASSERT_EQ(calls, 1);
  }
}

TEST(Cancel, TimersAreSetAgainAndSwitchedOff) {
  ManualClock clock;
  CancelSource later, never;
  const CancelToken child = CancelSource(later.Token()).Token();
  // The later call replaces the timer, so 3 counts and not 1. INFINITY removes the other source's
  // timer, which leaves one in the clock.
  later.CancelAfter(1, clock);
  later.CancelAfter(3, clock);
  never.CancelAfter(1, clock);
  never.CancelAfter(INFINITY, clock);
  EXPECT_EQ(clock.Timers(), 1);
  clock.Advance(2.9);
  EXPECT_FALSE(later.IsCancelled());
  clock.Advance(0.1);
  // The child reports the timeout of its parent, not just a cancellation.
  EXPECT_TRUE(CancelledError(child).timedOut);
  EXPECT_FALSE(never.IsCancelled());
}

TEST(Clock, AManualOneEndsWhatFallsDueInOrderAndAtItsTime) {
  ManualClock clock;
  std::vector<double> times;
  std::vector<Subscription> timers;
  // Each timer sees its own due time as Now, not the 5 the clock ends at; the one for 9 stays
  // pending.
  for (double when : {3.0, 1.0, 9.0, 2.0}) timers.push_back(clock.At(when, [&] { times.push_back(clock.Now()); }));
  clock.SetUtc(FromUnix(100));
  clock.Advance(5);
  EXPECT_THAT(times, ElementsAre(1, 2, 3));
  EXPECT_EQ(ToUnix(clock.Utc()), 105);
}

TEST(Clock, TheSystemsEndsAShortDelayBehindALongOne) {
  CancelSource cancel;
  // Started first, so the short delay must be able to overtake a wait that is already running.
  const Task<> slow = Delay(3600, cancel.Token());
  const double start = Clock::System().Now();
  Await(Delay(0.02));
  EXPECT_GE(Clock::System().Now() - start, 0.02);
  cancel.Cancel();
  EXPECT_THROW(Await(slow), CancelledError);
  EXPECT_NEAR(double(ToUnix(Clock::System().Utc())), double(std::time(nullptr)), 5);
}

}  // namespace
}  // namespace runtime
