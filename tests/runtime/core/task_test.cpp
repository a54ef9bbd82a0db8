#include "runtime/task.h"

#include <gmock/gmock.h>

#include "runtime/bytes.h"
#include "runtime/numbers.h"
#include "runtime/reset.h"
#include "runtime/semaphore.h"
#include "runtime/wait.h"
#include "support/await.h"
#include "support/log_lines.h"

namespace runtime {
namespace {

using support::Await;
using support::RunFrames;
using support::Thrown;
using testing::ElementsAre;

Task<> Note(Task<> gate, std::string* notes, char note) {
  co_await gate;
  *notes += note;
}

char Where() { return MainThread::IsCurrent() ? 'm' : 'w'; }
std::exception_ptr Failure(std::string message) { return std::make_exception_ptr(DataError(std::move(message))); }

TEST(Task, RunsUpToItsFirstRealWaitAndKeepsWhatIsThrown) {
  std::string notes;
  const Task<> task = [](std::string* notes) -> Task<> {
    for (int i = 0; i < 200'000; ++i) co_await Task<>::Done();
    *notes += 'a';
    co_await NextFrame();
    throw DataError("late");
  }(&notes);
  EXPECT_EQ(notes, "a");
  EXPECT_EQ(task.Error(), nullptr);
  EXPECT_EQ(Thrown([&] { task.Wait(); }), "InvalidOperationError: The main thread must not wait");
  RunFrames();
  EXPECT_EQ(Thrown([&] { task.Wait(); }), "DataError: late");
}

TEST(Task, CompletesWhenItsParametersAreGone) {
  Semaphore one(1);
  const auto hold = [](Permit) -> Task<> { co_await NextFrame(); };
  const auto look = [](Task<> held, Semaphore* one) -> Task<int> {
    co_await held;
    co_return one->Free();
  };
  EXPECT_EQ(Await(look(hold(*one.TryAcquire()), &one)), 1);
}

TEST(Task, WaitersGoOnInOrderAndInsideSetResultOnlyOnRequest) {
  std::string notes;
  const TaskSource<> posted, inlined(Continuations::Inline);
  for (char note : {'a', 'b'}) Note(posted.Task(), &notes, note).Detach();
  for (char note : {'c', 'd'}) Note(inlined.Task(), &notes, note).Detach();
  Note(WhenAll(std::vector{posted.Task()}), &notes, 'e').Detach();
  EXPECT_TRUE(posted.SetResult());
  EXPECT_FALSE(posted.SetError(Failure("too late")));
  inlined.SetResult();
  EXPECT_EQ(notes, "cd");
  RunFrames();
  EXPECT_EQ(notes, "cdabe");
}

TEST(Task, ALongChainNeedsNoStack) {
  const TaskSource<int> start;
  Task<int> last = start.Task();
  for (int i = 0; i < 100'000; ++i) last = [](Task<int> inner) -> Task<int> { co_return 1 + co_await inner; }(last);
  start.SetResult(0);
  RunFrames();
  EXPECT_EQ(last.Wait(), 100'000);
}

TEST(Task, TheLastHandleGetsTheResultMoved) {
  Task<Bytes> task = RunOnWorker([] { return Bytes(100, 7); });
  MainThread::RunUntil(task);
  const Byte* original = task.State().value->data();
  EXPECT_NE(Task<Bytes>(task).Wait().data(), original);
  EXPECT_EQ(task.Wait().size(), 100u);
  EXPECT_EQ(Await(std::move(task)).data(), original);

  const auto later = [](Bytes result) -> Task<Bytes> {
    co_await NextFrame();
    co_return result;
  };
  const CancelSource cancel;
  for (const CancelToken& token : {CancelToken(), cancel.Token()}) {
    Bytes result(100, 7);
    original = result.data();
    EXPECT_EQ(Await(later(std::move(result)).Until(token)).data(), original);
  }

  const auto only = Task<std::vector<std::unique_ptr<int>>>::Done(std::vector<std::unique_ptr<int>>(2));
  EXPECT_EQ(only.Wait().size(), 2u);
  EXPECT_THROW(only.Wait(), InvalidOperationError);
}

TEST(Task, AFailureThatNobodyAskedForIsLoggedOnce) {
  support::LogLines log;
  std::vector<std::string> lost;
  const auto subscription = LostErrors().Subscribe([&](const std::exception& error) { lost.push_back(error.what()); });
  const auto fail = [](std::exception_ptr error) -> Task<> {
    co_await NextFrame();
    std::rethrow_exception(error);
  };
  const int line = (fail(Failure("detached")).Detach(), __LINE__);
  fail(Failure("ignored")).Ignore();
  fail(std::make_exception_ptr(CancelledError())).Detach();
  EXPECT_THROW(Await(fail(Failure("asked"))), DataError);
  EXPECT_THAT(lost, ElementsAre("detached"));
  EXPECT_THAT(log.All(), ElementsAre(testing::HasSubstr(Concat("task_test.cpp:", line))));
}

TEST(Task, UntilEndsTheWaitAndAResultCountsBeforeACancel) {
  const TaskSource<int> source;
  CancelSource early, together;
  const Task<int> first = source.Task().Until(early.Token()), second = source.Task().Until(together.Token());
  early.Cancel();
  EXPECT_EQ(ErrorAs<CancelledError>(first.Error())->token, early.Token());
  together.Cancel();
  source.SetResult(8);
  EXPECT_EQ(Await(second), 8);
  EXPECT_THROW(Await(first), CancelledError);
}

TEST(Task, CancelledWorkNeverRuns) {
  CancelSource cancel;
  const Task<> frame = NextFrame(cancel.Token());
  cancel.Cancel();
  EXPECT_THROW(Await(RunOnWorker([] { ADD_FAILURE(); }, cancel.Token())), CancelledError);
  EXPECT_THROW(Await(frame), CancelledError);
}

class Window final : public MainTasks {
 public:
  explicit Window(std::string* notes) : notes(notes) {}
  ~Window() { StopTasks(); }

  Task<> Hold(Task<> gate, char name) {
    AtExit gone([notes = notes, name] { *notes += name; });
    co_await gate;
    *notes += Where();
  }
  Task<> CountFrames() {
    for (;;) {
      co_await NextFrame();
      *notes += Concat(MainThread::Frame());
    }
  }
  Task<> Close(std::unique_ptr<Window>* self) {
    std::string* outside = notes;
    co_await NextFrame();
    self->reset();
    *outside += "ran on";
    co_await NextFrame();
    *outside += " too far";
  }
  Task<> Take(Semaphore* semaphore) { const Permit permit = co_await semaphore->Acquire(); }
  Task<> Sleep(Clock* clock) { co_await Delay(5, {}, *clock); }

 private:
  std::string* notes;
};

TEST(MainTasks, ALoopOverNextFrameRunsOnceInEveryFrame) {
  std::string notes;
  Window window(&notes);
  MainThread::BeginFrame();  // input comes before the posted work of its frame
  window.CountFrames().Detach();
  MainThread::RunPosted();
  RunFrames(3);
  EXPECT_EQ(notes, "234");
}

TEST(MainTasks, StoppingEndsCoroutinesNewestFirstAndAllowsNewOnes) {
  std::string notes;
  Window window(&notes);
  ManualClock clock;
  const TaskSource<> gate;
  auto guarded = window.Guarded([&](char note) { notes += note; });
  guarded('g');
  const Task<> older = window.Hold(gate.Task(), 'a');
  window.Hold(older, 'b').Detach();
  window.Sleep(&clock).Detach();
  gate.SetResult();  // its continuation is posted already
  window.StopTasks();
  guarded('x');
  RunFrames();
  EXPECT_EQ(notes, "gba");
  EXPECT_THROW(older.Wait(), CancelledError);
  EXPECT_EQ(clock.Timers(), 0);

  Await(window.Hold(Delay(0.001), 'c'));
  EXPECT_EQ(notes, "gbamc");
}

TEST(MainTasks, AFailureThatAStoppedCoroutineWaitedForIsNotLost) {
  const support::LogLines log;
  std::string notes;
  Window window(&notes);
  {
    const TaskSource<> answer;
    window.Hold(answer.Task(), 'a').Detach();
    window.StopTasks();
    answer.SetError(std::make_exception_ptr(TimeoutError("too late")));
  }
  RunFrames();
  EXPECT_EQ(log.Count("too late"), 0);
}

TEST(MainTasks, ACoroutineThatDestroysItsObjectEndsAtItsNextWait) {
  std::string notes;
  auto window = std::make_unique<Window>(&notes);
  EXPECT_THROW(Await(window->Close(&window)), CancelledError);
  RunFrames(2);
  EXPECT_EQ(notes, "ran on");
}

TEST(MainTasksDeathTest, AForgottenStopEndsTheProgram) {
  struct Careless : MainTasks {
    Task<> Run() { co_return; }
  };
  EXPECT_DEATH(Careless().Run().Detach(), "StopTasks");
}

TEST(WorkerTasks, KeepTheirObjectAndGoOnOnAWorker) {
  struct Service : WorkerTasks {
    std::string places;
    Task<std::string> Run(Task<> gate) {
      places += Where();
      co_await gate;
      places += Where();
      co_await ToMainThread();
      places += Where();
      co_await NextFrame();
      co_return places + Where();
    }
  };
  EXPECT_EQ(Await(std::make_shared<Service>()->Run(NextFrame())), "mwmw");
}

TEST(Task, CompletionWaitAndCancelMayRace) {
  const auto race = []() -> Task<> {
    co_await ToWorker();
    for (int round = 0; round < 50; ++round) {
      const CancelSource cancel;
      const TaskSource<int> source;
      std::vector jobs{RunOnWorker([=] { source.SetResult(round); }), RunOnWorker([=] { cancel.Cancel(); })};
      try {
        EXPECT_EQ(co_await source.Task().Until(cancel.Token()), round);
      } catch (const CancelledError&) {
      }
      co_await WhenAll(std::move(jobs));
      EXPECT_EQ(Where(), 'w');
    }
  };
  std::vector<Task<>> all;
  for (int i = 0; i < 40; ++i) all.push_back(race());
  Await(WhenAll(all));
}

TEST(Task, ResettingTheRuntimeNoticesEachOneThatIsStillAlive) {
  for (int round = 0; round < 2; ++round) {
    std::string notes;
    const TaskSource<> gate(Continuations::Inline);
    Note(gate.Task(), &notes, 'a').Detach();
    EXPECT_THROW(ResetRuntime(0.01), InvalidOperationError);
    gate.SetResult();
    ResetRuntime();
  }
}

TEST(WhenAll, WaitsForAllAndPrefersAFailureToACancellation) {
  const TaskSource<int> a, b, c;
  const auto all = WhenAll(std::vector{a.Task(), b.Task(), c.Task()});
  const auto any = WhenAny(std::vector{a.Task(), b.Task(), c.Task()});
  c.SetError(Failure("c"));
  a.SetCancelled();
  EXPECT_EQ(any.Wait(), 2u);
  EXPECT_FALSE(all.IsCompleted());
  b.SetError(Failure("b"));
  EXPECT_EQ(Thrown([&] { all.Wait(); }), "DataError: b");
  EXPECT_THAT(Await(WhenAll(std::vector{RunOnWorker([] { return 1; }), Task<int>::Done(2)})), ElementsAre(1, 2));
}

TEST(WhenAll, IgnoringItIgnoresItsParts) {
  const support::LogLines log;
  for (const bool ignored : {true, false}) {
    const TaskSource<> part;
    const Task<> all = WhenAll(std::vector{part.Task(), Task<>::Failed(Failure(ignored ? "ignored" : "detached"))});
    ignored ? all.Ignore() : all.Detach();
  }
  EXPECT_EQ(log.Count("ignored"), 0);
  EXPECT_EQ(log.Count("DataError: detached"), 1);
}

TEST(ForEach, StartsNothingAfterAFailureAndWaitsForWhatRuns) {
  std::vector<TaskSource<>> steps;
  const Task<> all = ForEach(10, 2, [&](int) { return steps.emplace_back().Task(); });
  steps[0].SetResult();
  RunFrames();
  ASSERT_EQ(steps.size(), 3u);
  steps[2].SetError(Failure("first"));
  RunFrames();
  EXPECT_FALSE(all.IsCompleted());
  steps[1].SetError(Failure("second"));
  EXPECT_EQ(Thrown([&] { Await(all); }), "DataError: first");
  EXPECT_EQ(steps.size(), 3u);
}

TEST(Semaphore, GrantsInOrderAndSkipsThoseWhoAreGone) {
  std::string notes;
  Semaphore one(1);
  CancelSource cancel;
  auto window = std::make_unique<Window>(&notes);
  Permit first = one.Acquire().Wait();
  const Task<Permit> cancelled = one.Acquire(cancel.Token());
  window->Take(&one).Detach();
  const Task<Permit> second = one.Acquire(), third = one.Acquire();
  cancel.Cancel();
  first.Release();
  window.reset();  // destroyed at the moment in which it gets the permit
  EXPECT_TRUE(second.IsCompleted());
  EXPECT_FALSE(third.IsCompleted());
  second.Wait();
  third.Wait();
  EXPECT_EQ(one.Free(), 1);
}

TEST(Semaphore, CancelAgainstGrantLosesNoPermitAndGivesNoneTwice) {
  Semaphore one(1);
  for (int round = 0; round < 2000; ++round) {
    Permit held = one.TryAcquire().value();
    const CancelSource cancel;
    const Task<Permit> wanted = one.Acquire(cancel.Token());
    {
      std::jthread canceller([cancel] { cancel.Cancel(); });
      if (round % 2) std::this_thread::yield();
      held.Release();
    }
    ASSERT_EQ(one.Free(), wanted.Error() ? 1 : 0);
  }
  EXPECT_EQ(one.Free(), 1);
}

TEST(KeyedLocks, RememberAKeyWhileItIsHeldOrAwaited) {
  KeyedLocks<std::string> locks;
  Permit a = locks.Acquire("a").Wait(), b = locks.Acquire("b").Wait();
  const Task<Permit> next = locks.Acquire("a");
  EXPECT_FALSE(next.IsCompleted());
  a.Release();
  b.Release();
  EXPECT_EQ(locks.size(), 1u);
  next.Wait();
  EXPECT_EQ(locks.size(), 0u);
}

TEST(KeyedTasks, JoinWhatRunsAndForgetItWhateverItsOutcome) {
  KeyedTasks<int, int> tasks;
  std::vector<TaskSource<int>> started;
  const auto start = [&] { return started.emplace_back().Task(); };
  const Task<int> first = tasks.Run(1, start), joined = tasks.Run(1, start);
  started.at(0).SetError(Failure("once"));
  EXPECT_THROW(first.Wait(), DataError);
  EXPECT_THROW(joined.Wait(), DataError);
  const Task<int> again = tasks.Run(1, start);
  started.at(1).SetResult(5);
  EXPECT_EQ(again.Wait(), 5);
  EXPECT_THROW(tasks.Run(2, []() -> Task<int> { throw DataError("at once"); }).Wait(), DataError);
  EXPECT_EQ(tasks.size(), 0u);
}

// Workers and main-thread objects share keys, while timers cancel them and the objects are destroyed in the middle of
// any wait.
TEST(Task, OwnersTimersAndKeysMayRace) {
  struct Store : WorkerTasks {
    KeyedLocks<int> locks;
    KeyedTasks<int, std::string> loads;
    std::array<int, 3> holders{};  // each guarded by the lock of its key
    Task<std::string> Load(int key) {
      const Permit permit = co_await locks.Acquire(key);
      EXPECT_EQ(++holders[key], 1);
      co_await Delay(RandomUnit() / 5000);
      --holders[key];
      co_return std::string(100, char('a' + key));
    }
    Task<> Use(int key, CancelToken parent) {
      co_await ToWorker();
      const CancelSource deadline(parent);
      deadline.CancelAfter(RandomUnit() / 1000);
      const auto load = loads.Run(key, [&] { return Load(key); }).Until(deadline.Token());
      co_await WhenAny(std::vector{load, load});
      EXPECT_EQ(co_await load, std::string(100, char('a' + key)));
    }
  };
  struct Window : MainTasks {
    CancelSource closing;
    ~Window() {
      StopTasks();
      closing.Cancel();
    }
    Task<> Show(std::shared_ptr<Store> store, int key) {
      co_await WhenAll(std::vector{store->Use(key, closing.Token()), store->Use(key, closing.Token())});
      const Permit permit = co_await store->locks.Acquire(key, closing.Token());
      EXPECT_EQ(store->holders[key], 0);
      co_await NextFrame();
      EXPECT_EQ(Where(), 'm');
    }
  };
  const auto store = std::make_shared<Store>();
  std::array<std::optional<Window>, 8> windows;
  for (int round = 0; round < 500; ++round) {
    windows[RandomBelow(windows.size())].emplace().Show(store, round % 3).Detach();
    MainThread::RunUntil([frame = MainThread::Frame()] { return MainThread::Frame() > frame; });
  }
  for (auto& window : windows) window.reset();
  MainThread::RunUntil([&] { return store.use_count() == 1 && store->locks.size() + store->loads.size() == 0; });
}

}  // namespace
}  // namespace runtime
