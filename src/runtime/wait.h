#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <vector>

#include "runtime/task.h"

namespace runtime {

namespace detail {
// Keeps the first failure. A failure replaces a cancellation, because one worker's failure often cancels the others.
void KeepFirstFailure(std::exception_ptr& first, std::exception_ptr next);

template <class T>
using AllOf = std::conditional_t<std::is_void_v<T>, void, std::vector<Stored<T>>>;

template <class T>
AllOf<T> TakeAll(std::vector<Task<T>> tasks) {
  std::exception_ptr failure;
  for (const Task<T>& task : tasks) KeepFirstFailure(failure, task.Error());
  if (failure) std::rethrow_exception(failure);
  if constexpr (!std::is_void_v<T>) {
    std::vector<T> results;
    results.reserve(tasks.size());
    for (Task<T>& task : tasks) results.push_back(std::move(task).Wait());
    return results;
  }
}
}  // namespace detail

// Waits for all, then throws the first failure in the given order.
template <class T>
Task<detail::AllOf<T>> WhenAll(std::vector<Task<T>> tasks) {
  struct All : detail::StateOf<detail::AllOf<T>> {
    std::vector<Task<T>> tasks;
    std::atomic<std::size_t> open = 0;
    // If this is dropped before its end, failures of its parts count as observed if its own does.
    ~All() {
      if (this->observed)
        for (const Task<T>& task : tasks) task.Ignore();
    }
  };
  auto all = std::make_shared<All>();
  all->tasks = std::move(tasks);
  all->open = all->tasks.size() + 1;  // one more for this call
  const auto oneEnded = [wanted = std::weak_ptr(all)](Continuations how) {
    const auto alive = wanted.lock();
    if (!alive || --alive->open > 0) return;
    detail::Capture(*alive, [&] { return detail::TakeAll(std::move(alive->tasks)); });
    alive->Complete(how);
  };
  for (const Task<T>& task : all->tasks) task.State().WhenCompleted(oneEnded);
  oneEnded(Continuations::Posted);
  return Task<detail::AllOf<T>>(std::move(all));
}

// The index of the first task to end. Its result is not taken.
template <class T>
Task<std::size_t> WhenAny(std::vector<Task<T>> tasks) {
  if (tasks.empty()) throw ArgumentError("There is nothing to wait for", "tasks");
  struct Any : detail::StateOf<std::size_t> {
    std::vector<Task<T>> tasks;
  };
  auto any = std::make_shared<Any>();
  any->tasks = std::move(tasks);
  for (std::size_t i = 0; i < any->tasks.size() && !any->IsCompleted(); ++i) {
    any->tasks[i].State().WhenCompleted([wanted = std::weak_ptr(any), i](Continuations how) {
      if (const auto alive = wanted.lock()) alive->TrySet(how, i);
    });
  }
  return Task<std::size_t>(std::move(any));
}

// Runs step(0) to step(count - 1), `atOnce` at a time. After the first failure or a cancellation it starts no new
// steps, waits for the running ones, and throws what came first.
Task<> ForEach(int count, int atOnce, std::function<Task<>(int)> step, CancelToken token = {});

// Joins the task that runs for a key, or starts one. The key is remembered while its task runs. Any thread.
template <class K, class T = void>
class KeyedTasks {
 public:
  Task<T> Run(K key, std::function<Task<T>()> start) {
    std::unique_lock lock(running->gate);
    if (auto found = running->tasks.find(key); found != running->tasks.end()) return found->second;
    auto state = std::make_shared<detail::StateOf<T>>();
    Task<T> joined(state);
    running->tasks.emplace(key, joined);
    lock.unlock();

    auto started = std::make_shared<Task<T>>(Start(start));
    started->State().WhenCompleted([home = running, key = std::move(key), started, state](Continuations how) {
      home->Forget(key);
      detail::Capture(*state, [&] { return std::exchange(*started, {}).Wait(); });
      state->Complete(how);
    });
    return joined;
  }

  std::size_t size() const {
    std::lock_guard lock(running->gate);
    return running->tasks.size();
  }

 private:
  struct Running {
    std::mutex gate;
    std::map<K, Task<T>> tasks;

    void Forget(const K& key) {
      std::lock_guard lock(gate);
      tasks.erase(key);
    }
  };

  static Task<T> Start(const std::function<Task<T>()>& start) {
    try {
      return start();
    } catch (...) {
      return Task<T>::Failed(std::current_exception());
    }
  }

  std::shared_ptr<Running> running = std::make_shared<Running>();
};

}  // namespace runtime
