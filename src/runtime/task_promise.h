#pragma once

#include <coroutine>
#include <string_view>
#include <type_traits>

#include "runtime/task_owners.h"
#include "runtime/task_state.h"

// Tells the compiler how to make a Task of a coroutine. Only task.h includes this.
namespace runtime {

template <class T>
class Task;

namespace detail {

class PromiseBase {
 public:
  PromiseBase(const PromiseBase&) = delete;
  static int Alive();

  struct Final {
    bool await_ready() const noexcept { return false; }
    template <class P>
    std::coroutine_handle<> await_suspend(std::coroutine_handle<P> self) const noexcept {
      return self.promise().Finish(self);
    }
    void await_resume() const noexcept {}
  };
  Final final_suspend() const noexcept { return {}; }
  void unhandled_exception() noexcept { state->error = std::current_exception(); }

  // Waits for a task. False when it has already completed. After true the coroutine may be destroyed already.
  bool WaitFor(std::shared_ptr<TaskState> task, std::coroutine_handle<> self);
  void MoveOver(bool toMain, std::coroutine_handle<> self);
  // Destroys a coroutine that will not go on, then ends its task as cancelled.
  static void Stop(std::coroutine_handle<> handle, std::shared_ptr<TaskState> state) noexcept;

 protected:
  // These must not throw: when the constructor of a promise throws, clang 19 reads the freed frame.
  explicit PromiseBase(std::shared_ptr<TaskState> state) noexcept;
  void BelongTo(const MainTasks& owner, std::coroutine_handle<> self) noexcept;
  void BelongTo(const WorkerTasks& owner, std::coroutine_handle<> self) noexcept;
  ~PromiseBase();

  std::shared_ptr<TaskState> state;

 private:
  std::coroutine_handle<> Finish(std::coroutine_handle<> self) noexcept;

  Flow callerFlow;
  std::shared_ptr<OwnedFrame> frame;
  std::shared_ptr<const WorkerTasks> workerOwner;
};

template <class T>
class PromiseWith : public PromiseBase {
 public:
  Task<T> get_return_object() { return Task<T>(std::static_pointer_cast<StateOf<T>>(state)); }

 protected:
  PromiseWith() noexcept : PromiseBase(std::make_shared<StateOf<T>>()) {}
  auto& Result() { return static_cast<StateOf<T>&>(*state).value; }
};

template <class T>
struct Returning : PromiseWith<T> {
  template <class V = T>
    requires std::is_convertible_v<V, T>
  void return_value(V&& value) {
    this->Result().emplace(std::forward<V>(value));
  }
};
template <>
struct Returning<void> : PromiseWith<void> {
  void return_void() {}
};

template <class A, class Owner>
concept ObjectOf = std::is_reference_v<A> && std::is_convertible_v<std::remove_cvref_t<A>*, const Owner*>;
template <class A>
concept ByValue = !std::is_reference_v<A> && !std::is_same_v<std::remove_cv_t<A>, std::string_view>;

// The first parameter of a member function is its object, that of a lambda its captures.
template <class First = int, class... More>
struct Parameters {
  static constexpr bool OfMainTasks() { return ObjectOf<First, MainTasks>; }
  static constexpr bool HaveOwner() { return OfMainTasks() || ObjectOf<First, WorkerTasks>; }
  static constexpr bool AreSafe() {
    if constexpr (std::is_reference_v<First>)
      return (HaveOwner() || std::is_empty_v<std::remove_cvref_t<First>>) && (ByValue<More> && ...);
    else
      return ByValue<First> && (ByValue<More> && ...);
  }
};

template <class T, class... A>
struct Promise : Returning<T> {
  using Takes = Parameters<A...>;

  Promise() noexcept = default;
  template <class First, class... More>
  explicit Promise(First& first, More&...) noexcept {
    if constexpr (Takes::HaveOwner()) this->BelongTo(first, std::coroutine_handle<Promise>::from_promise(*this));
  }

  std::suspend_never initial_suspend() const noexcept {
    // Checked here, because the class of a lambda is incomplete before.
    static_assert(Takes::AreSafe(),
                  "A coroutine takes its parameters by value, its class derives from MainTasks or WorkerTasks, and as "
                  "a lambda it has no captures");
    return {};
  }
};

template <class T>
struct Awaiter {
  Handle<T> task;

  bool await_ready() const { return task->IsCompleted(); }
  template <class P>
  bool await_suspend(std::coroutine_handle<P> self) const {
    return self.promise().WaitFor(task.Shared(), self);
  }
  T await_resume() const { return task->Take(true); }
};

bool IsOnMainThread();

template <bool toMain>
struct Switch {
  bool await_ready() const { return toMain == IsOnMainThread(); }
  template <class P>
  void await_suspend(std::coroutine_handle<P> self) const {
    static_assert(toMain || !P::Takes::OfMainTasks(), "A coroutine of a MainTasks class stays on the main thread");
    self.promise().MoveOver(toMain, self);
  }
  void await_resume() const {}
};

}  // namespace detail
}  // namespace runtime

template <class T, class... A>
struct std::coroutine_traits<runtime::Task<T>, A...> {
  using promise_type = runtime::detail::Promise<T, A...>;
};
