#include "runtime/reset.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "runtime/buffers.h"
#include "runtime/task.h"

namespace runtime {
namespace {

struct Resets {
  std::mutex gate;
  std::vector<void (*)()> all;

  auto Now() {
    std::lock_guard lock(gate);
    return all;
  }
};

Resets& TheResets() {
  static auto& resets = *new Resets;
  return resets;
}

}  // namespace

void AddRuntimeReset(void (*reset)()) {
  Resets& resets = TheResets();
  std::lock_guard lock(resets.gate);
  if (std::ranges::find(resets.all, reset) == resets.all.end()) resets.all.push_back(reset);
}

void ResetRuntime(double patience) {
  static int lostBefore = 0;  // so that the leak of one test is not reported for the next one
  const auto alive = [] { return detail::PromiseBase::Alive() - lostBefore; };
  std::string problem;
  try {
    MainThread::RunUntil([&] { return alive() <= 0 && WorkersAreIdle(); }, patience);
  } catch (const TimeoutError&) {
    problem = Concat(alive(), " coroutines are still alive", WorkersAreIdle() ? "" : ", and a worker is still busy");
  }
  lostBefore = detail::PromiseBase::Alive();  // also lowered: a coroutine that ended late must not hide a later leak
  for (const auto reset : TheResets().Now()) reset();
  MainThread::Reset();
  ResetWorkerCount();
  RemoveLogSinks();
  EmptyBufferPool();
  if (!problem.empty()) throw InvalidOperationError(problem);
}

}  // namespace runtime
