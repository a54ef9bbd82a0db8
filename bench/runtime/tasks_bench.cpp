#include <benchmark/benchmark.h>

#include "runtime/task.h"

namespace runtime {
namespace {

Task<int> Ready(int value) { co_return value; }

Task<int> AwaitReady(int count) {
  int sum = 0;
  for (int i = 0; i < count; ++i) sum += co_await Ready(1);
  co_return sum;
}

void TaskStartedAndAwaited(benchmark::State& state) {
  constexpr int batch = 1000;
  while (state.KeepRunningBatch(batch)) benchmark::DoNotOptimize(AwaitReady(batch).Wait());
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(TaskStartedAndAwaited);

Task<int> Forward(Task<int> task) { co_return co_await std::move(task); }

void TaskThatReallyWaits(benchmark::State& state) {
  for (auto _ : state) {
    const TaskSource<int> source(Continuations::Inline);
    const Task<int> task = Forward(source.Task());
    source.SetResult(1);
    benchmark::DoNotOptimize(task.Wait());
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(TaskThatReallyWaits);

// Measures the whole way from the main thread to a worker, and back as a posted action to the main thread, whose frames
// never pause.
void PostToMainThreadAndBack(benchmark::State& state) {
  for (auto _ : state) {
    bool back = false;
    PostToWorker([&] { MainThread::Post([&] { back = true; }); });
    while (!back) {
      MainThread::BeginFrame();
      MainThread::RunPosted();
    }
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(PostToMainThreadAndBack)->UseRealTime();

}  // namespace
}  // namespace runtime
