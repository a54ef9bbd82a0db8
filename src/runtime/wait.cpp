/*
 * Runs numbered steps with a limit on how many are under way. ForEach starts a few lanes, and each
 * lane keeps taking the next index from the shared Steps until none is left or a failure is
 * stored. Steps lives in the frame of ForEach, so all lanes must have ended before that returns.
 */
#include "runtime/wait.h"

#include <algorithm>

namespace runtime {
namespace {

struct Steps {
  int count;
  std::function<Task<>(int)> step;
  CancelToken token;
  std::mutex gate;
  int next = 0;
  std::exception_ptr failure;

  std::optional<int> Take() {
    std::lock_guard lock(gate);
    return failure || next >= count ? std::nullopt : std::optional(next++);
  }

  void Fail(std::exception_ptr error) {
    std::lock_guard lock(gate);
    detail::KeepFirstFailure(failure, std::move(error));
  }
};

Task<> RunLane(Steps* steps) {
  while (const auto index = steps->Take()) {
    try {
      steps->token.ThrowIfCancelled();
      co_await steps->step(*index);
    } catch (...) {
      // Stored instead of thrown, so it also stops the other lanes: their next Take gives nothing.
      steps->Fail(std::current_exception());
    }
  }
}

}  // namespace

void detail::KeepFirstFailure(std::exception_ptr& first, std::exception_ptr next) {
  if (next && (!first || (ErrorAs<CancelledError>(first) && !ErrorAs<CancelledError>(next)))) first = std::move(next);
}

Task<> ForEach(int count, int atOnce, std::function<Task<>(int)> step, CancelToken token) {
  if (atOnce < 1) throw RangeError("At least one step must run at a time", "atOnce");
  Steps steps{count, std::move(step), std::move(token)};
  std::vector<Task<>> lanes;
  // With 3 steps and a limit of 8, three lanes are enough.
  for (int i = 0; i < std::min(count, atOnce); ++i) lanes.push_back(RunLane(&steps));
  co_await WhenAll(std::move(lanes));
  if (steps.failure) std::rethrow_exception(steps.failure);
}

}  // namespace runtime
