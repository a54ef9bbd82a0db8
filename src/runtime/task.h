#pragma once

#include <exception>
#include <source_location>

#include "runtime/action.h"
#include "runtime/cancel.h"
#include "runtime/clock.h"
#include "runtime/event.h"
#include "runtime/main_thread.h"
#include "runtime/task_owners.h"
#include "runtime/task_promise.h"
#include "runtime/workers.h"

// When things happen:
//  1. A call runs on the caller's thread up to its first real wait. Awaiting a completed task is no wait.
//  2. What is thrown inside a coroutine lands in its task.
//  3. A task completes when everything in its coroutine, parameters too, has been destroyed.
//  4. Waiters that belong on the thread on which the task completed go on at once, in order; the others are queued.
//  5. SetResult never runs a waiter inside the call, unless the source was made with Continuations::Inline.
//  6. The last handle gets the result moved, others get copies. A move-only result goes to the first taker.
//  7. A failure that is never observed is logged once and raised by LostErrors(). A cancellation is not.
// A coroutine takes its parameters by value; borrowed objects are passed as pointers and must outlive it.
namespace runtime {

// A handle: copy it, keep it, await it often. Dropping it stops nothing.
template <class T = void>
class [[nodiscard]] Task {
 public:
  // Empty, for a field that gets its task later.
  Task() = default;
  explicit Task(std::shared_ptr<detail::StateOf<T>> state) : handle(std::move(state)) {}
  explicit operator bool() const { return handle.Shared() != nullptr; }
  friend bool operator==(const Task& a, const Task& b) { return a.handle.Shared() == b.handle.Shared(); }

  static Task Done(detail::Stored<T> result = {}) {
    auto state = std::make_shared<detail::StateOf<T>>();
    state->TrySet(Continuations::Posted, std::move(result));
    return Task(std::move(state));
  }
  static Task Failed(std::exception_ptr error) {
    auto state = std::make_shared<detail::StateOf<T>>();
    state->TryFail(std::move(error), Continuations::Posted);
    return Task(std::move(state));
  }

  bool IsCompleted() const { return handle->IsCompleted(); }
  // Null while it runs and after success.
  std::exception_ptr Error() const { return IsCompleted() ? handle->Failure() : nullptr; }

  // Waits for the result, blocking a worker. On the main thread only allowed for a completed task.
  T Wait() const& {
    handle->Block();
    return handle->Take(false);
  }
  T Wait() && {
    handle->Block();
    return handle->Take(true);
  }

  // Returns a task whose wait the token can end; this task itself goes on. If both happen, the result counts.
  Task Until(CancelToken token) const& { return Task(*this).Until(std::move(token)); }
  Task Until(CancelToken token) && {
    if (!token.CanBeCancelled() || IsCompleted()) return std::move(*this);
    auto wait = std::make_shared<detail::StateOf<T>>();
    wait->other = std::move(handle);
    wait->otherUntil = token;
    detail::CompleteWithEither(wait, *wait->other.Shared(), token);
    return Task(std::move(wait));
  }

  // For a task that nobody awaits: a failure is logged, with the line of this call.
  void Detach(std::source_location here = std::source_location::current()) const { handle->detachedAt = here; }
  // For a task that nobody awaits, and whose failure does not matter.
  void Ignore() const {
    for (auto* state = handle.operator->(); state; state = state->other.Shared().get()) state->observed = true;
  }

  detail::Awaiter<T> operator co_await() const& { return {handle}; }
  detail::Awaiter<T> operator co_await() && { return {std::move(handle)}; }

  // For the functions that combine tasks.
  detail::StateOf<T>& State() const { return *handle.operator->(); }

 private:
  detail::Handle<T> handle;
};

// A task that is completed by hand. Copies are the same source. The first Set wins, later ones give false.
template <class T = void>
class TaskSource {
 public:
  // Inline is for an owner that holds no lock and whose waiters must run now.
  TaskSource() = default;
  explicit TaskSource(Continuations how) : how(how) {}

  runtime::Task<T> Task() const { return runtime::Task<T>(handle.Shared()); }
  bool IsCompleted() const { return handle->IsCompleted(); }

  // A result that comes too late is left with the caller.
  template <class V = detail::Stored<T>>
  bool SetResult(V&& result = {}) const {
    return Keep()->TrySet(how, std::forward<V>(result));
  }
  bool SetError(std::exception_ptr error) const { return Keep()->TryFail(std::move(error), how); }
  bool SetCancelled(CancelToken token = {}) const {
    return SetError(std::make_exception_ptr(CancelledError(std::move(token))));
  }

 private:
  // A waiter may destroy this source while it is being completed.
  std::shared_ptr<detail::StateOf<T>> Keep() const { return handle.Shared(); }

  detail::Handle<T> handle{std::make_shared<detail::StateOf<T>>()};
  Continuations how = Continuations::Posted;
};

namespace detail {
// Stores the result or the exception of `produce` in the state. The caller completes it.
template <class T, class F>
void Capture(StateOf<T>& state, F&& produce) {
  try {
    if constexpr (std::is_void_v<T>)
      produce();
    else
      state.value.emplace(produce());
  } catch (...) {
    state.error = std::current_exception();
  }
}
}  // namespace detail

// Runs a plain function on a worker. It never runs if the token was cancelled before, and is destroyed before the task
// completes. It must not capture the `this` of a MainTasks class: it works on copies and snapshots.
template <class F>
auto RunOnWorker(F work, CancelToken token = {}) -> Task<std::invoke_result_t<F&>> {
  using T = std::invoke_result_t<F&>;
  if (token.IsCancelled()) return Task<T>::Failed(std::make_exception_ptr(CancelledError(std::move(token))));
  auto state = std::make_shared<detail::StateOf<T>>();
  Task<T> task(state);
  PostToWorker(
      [state = std::move(state), work = std::optional<F>(std::move(work)), token = std::move(token)]() mutable {
        detail::Capture(*state, [&]() -> T {
          token.ThrowIfCancelled();
          return (*work)();
        });
        work.reset();
        state->Complete(Continuations::Inline);
      });
  return task;
}

// Completes after that time, at once if it is not positive; an infinite delay ends only through the token.
Task<> Delay(double seconds, CancelToken token = {}, Clock& clock = Clock::System());
// Continues on the main thread in the next frame. There is no other way to yield.
Task<> NextFrame(CancelToken token = {});

// co_await these to continue on a worker or on the main thread. After the next wait the coroutine's class decides
// again.
inline detail::Switch<false> ToWorker() { return {}; }
inline detail::Switch<true> ToMainThread() { return {}; }

// Raised for failures that were never observed, on the thread that dropped the task.
Event<const std::exception&>& LostErrors();

}  // namespace runtime
