/*
 * Runs numbered steps in a few lanes that draw the next index from a shared counter, so a slow
 * step holds up only its own lane. The first failure cancels the rest and is rethrown once all
 * lanes have ended.
 */
#include "content/parallel_steps.h"

#include <algorithm>
#include <atomic>
#include <vector>

#include "runtime/wait.h"

namespace orvessa {
namespace {

struct Steps {
  int count;
  ParallelStep step;
  CancelSource stop;
  std::atomic<int> next = 0;
  std::atomic<bool> failed = false;
  std::exception_ptr failure;
};

Task<> RunLane(Steps* steps) {
  try {
    for (int index; (index = steps->next++) < steps->count;) {
      steps->stop.Token().ThrowIfCancelled();
      co_await steps->step(index, steps->stop.Token());
    }
  } catch (...) {
    // Only the first failure is kept; later ones are often just the cancellation that it caused.
    if (steps->failed.exchange(true)) co_return;
    steps->failure = std::current_exception();
    steps->stop.Cancel();
  }
}

// Steps that only hash or copy never wait, so each lane needs a worker of its own from the start.
Task<> StartLane(Steps* steps) {
  // The inner co_await yields the lane's task from the worker, the outer one waits for that task.
  co_await co_await RunOnWorker([steps] { return RunLane(steps); });
}

}  // namespace

Task<> RunParallelSteps(int count, int atOnce, ParallelStep step, CancelToken token) {
  Steps steps{count, std::move(step), CancelSource(token)};
  std::vector<Task<>> lanes;
  for (int i = 0; i < std::min(count, atOnce); ++i) lanes.push_back(count == 1 ? RunLane(&steps) : StartLane(&steps));
  // The lanes point to the local `steps`, so they must all end before this returns.
  co_await WhenAll(std::move(lanes));
  // Cancellation by the caller takes precedence over a step's failure.
  token.ThrowIfCancelled();
  if (steps.failure) std::rethrow_exception(steps.failure);
}

}  // namespace orvessa
