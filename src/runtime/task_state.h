#pragma once

#include <atomic>
#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <source_location>
#include <type_traits>
#include <variant>
#include <vector>

#include "runtime/cancel.h"
#include "runtime/flow.h"

namespace runtime {

class MainTasks;

// Whether waiters may continue inside the call that completes the task.
enum class Continuations { Posted, Inline };

// The state shared by a task, its coroutine and its waiters. Used only by the headers of tasks.
namespace detail {

class TaskState;

// A coroutine of a MainTasks object. Main thread only.
struct OwnedFrame {
  std::coroutine_handle<> handle;  // none once it is gone
  std::shared_ptr<TaskState> state;
  MainTasks* owner = nullptr;  // null once the owner has called StopTasks
  OwnedFrame *older = nullptr, *newer = nullptr;
  bool waiting = false;
};

struct Waiter {
  std::coroutine_handle<> handle;
  bool onMain = false;
  Flow flow;
  std::shared_ptr<OwnedFrame> frame;
  // Used instead of a coroutine: called inside the completion, on whichever thread that happens, with the way in which
  // the task completes.
  std::function<void(Continuations)> callback;
};

// Queues a waiter on the main thread or for a worker.
void Schedule(Waiter waiter);

class TaskState {
 public:
  TaskState() = default;
  TaskState(const TaskState&) = delete;
  ~TaskState();

  bool IsCompleted() const { return completed.load(std::memory_order_acquire); }
  // Returns true to the first caller only. It has to set the outcome, then call Complete.
  bool Claim() { return !claimed.exchange(true); }
  void Complete(Continuations how) noexcept;
  // Completes the task of a coroutine at its end. Returns one waiter to continue with, so that chains need no stack.
  std::coroutine_handle<> CompleteAndPass(Continuations how) noexcept;
  bool TryFail(std::exception_ptr failure, Continuations how);

  // Adds a waiter. False, without taking it, when the task has completed.
  bool AddWaiter(Waiter& waiter);
  void WhenCompleted(std::function<void(Continuations)> callback);
  // Keeps a timer or a registration until the task completes or is no longer wanted.
  void Keep(Subscription subscription);
  void Block();

  std::exception_ptr error;
  std::atomic<int> handles = 0;  // number of handles through which the result can still be requested
  std::atomic<bool> observed = false;
  std::atomic<std::source_location> detachedAt;

 protected:
  std::mutex gate;

 private:
  std::atomic<bool> claimed = false, completed = false;
  std::vector<Waiter> waiters;
  std::vector<Subscription> kept;
};

// Completes a task as cancelled when the token is.
void CancelWith(const std::shared_ptr<TaskState>& state, const CancelToken& token);
// Completes a task, without a result, when `other` completes or the token is cancelled.
void CompleteWithEither(const std::shared_ptr<TaskState>& state, TaskState& other, const CancelToken& token);

template <class T>
using Stored = std::conditional_t<std::is_void_v<T>, std::monostate, T>;

// Containers claim to be copyable whatever they hold.
template <class T>
constexpr bool IsCopyable() {
  if constexpr (!std::is_copy_constructible_v<T>)
    return false;
  else if constexpr (requires { typename T::value_type; })
    return IsCopyable<typename T::value_type>();
  else if constexpr (requires { typename T::second_type; })
    return IsCopyable<typename T::first_type>() && IsCopyable<typename T::second_type>();
  else
    return true;
}

template <class T>
class StateOf;

template <class T>
class Handle {
 public:
  Handle() = default;
  explicit Handle(std::shared_ptr<StateOf<T>> shared) : state(std::move(shared)) {
    if (state) ++state->handles;
  }
  Handle(const Handle& other) : Handle(other.state) {}
  Handle(Handle&& other) noexcept = default;
  Handle& operator=(Handle other) noexcept {
    state.swap(other.state);
    return *this;
  }
  ~Handle() {
    if (state) --state->handles;
  }

  StateOf<T>* operator->() const {
    if (!state) throw InvalidOperationError("The task is empty");
    return state.get();
  }
  const std::shared_ptr<StateOf<T>>& Shared() const { return state; }

 private:
  std::shared_ptr<StateOf<T>> state;
};

template <class T>
class StateOf : public TaskState {
 public:
  template <class... V>
  bool TrySet(Continuations how, V&&... result) {
    if (!Claim()) return false;
    try {
      value.emplace(std::forward<V>(result)...);
    } catch (...) {
      error = std::current_exception();
    }
    Complete(how);
    return true;
  }

  std::exception_ptr Failure() {
    if (IsWaitForOther()) return other->Failure();
    observed = true;
    return error;
  }

  // `lastUse`: the handle that asks will not ask again.
  T Take(bool lastUse) {
    lastUse = lastUse && handles <= 1;
    if (IsWaitForOther()) return other->Take(lastUse);
    observed = true;
    if (error) std::rethrow_exception(error);
    if constexpr (!std::is_void_v<T>) {
      if constexpr (IsCopyable<T>()) {
        if (!lastUse) return *value;
      } else if (taken.exchange(true)) {
        throw InvalidOperationError("The result of the task was already taken");
      }
      return std::move(*value);
    }
  }

  std::optional<Stored<T>> value;
  // For Task::Until: the awaited task, and the token that may end the wait.
  Handle<T> other;
  CancelToken otherUntil;

 private:
  // Decided when the outcome is first asked for, so that a result counts even if the cancel came just before it.
  bool IsWaitForOther() {
    if (!otherUntil.CanBeCancelled()) return false;
    std::lock_guard lock(gate);
    if (!error && !other->IsCompleted()) error = std::make_exception_ptr(CancelledError(otherUntil));
    return !error;
  }

  std::atomic<bool> taken = false;
};

}  // namespace detail
}  // namespace runtime
