#pragma once

#include <chrono>
#include <cmath>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "runtime/flow.h"

namespace runtime {

// A small number that identifies the current thread, for logs and owner checks.
int ThreadNumber();

enum class ThreadPriority { Low, Normal, High };

// A thread for a loop of its own. Exceptions from the body are logged.
class Thread {
 public:
  Thread(std::string name, ThreadPriority priority, std::function<void(Thread&)> body);
  // Stops and joins. Not from the body itself.
  ~Thread();

  // For the body: waits that time, or until Wake() is called. False as soon as the loop has to end.
  bool Sleep(double seconds);
  bool IsStopping() const;

  void Wake();
  // Asks the loop to end and does not wait for it.
  void Stop();

 private:
  mutable std::mutex gate;
  std::condition_variable changed;
  bool woken = false, stopping = false;
  std::thread thread;
};

namespace detail {
// Waits for any number of seconds, including infinity.
template <class F>
void WaitFor(std::condition_variable& changed, std::unique_lock<std::mutex>& lock, double seconds, F done) {
  constexpr double forEver = 1e9;
  if (seconds >= forEver)
    changed.wait(lock, done);
  else if (seconds > 0)
    changed.wait_for(lock, std::chrono::duration<double>(seconds), done);
}
}  // namespace detail

template <class T>
class BlockingQueue {
 public:
  // False once it is closed.
  bool Push(T value) {
    std::lock_guard lock(gate);
    if (closed) return false;
    values.push_back(std::move(value));
    changed.notify_one();
    return true;
  }

  // Empty when the time is over, or when the queue is closed and empty.
  std::optional<T> Pop(double seconds = INFINITY) {
    std::unique_lock lock(gate);
    detail::WaitFor(changed, lock, seconds, [&] { return closed || !values.empty(); });
    if (values.empty()) return std::nullopt;
    std::optional<T> value(std::move(values.front()));
    values.pop_front();
    return value;
  }

  void Close() {
    std::lock_guard lock(gate);
    closed = true;
    changed.notify_all();
  }

  std::size_t size() const {
    std::lock_guard lock(gate);
    return values.size();
  }

 private:
  mutable std::mutex gate;
  std::condition_variable changed;
  std::deque<T> values;
  bool closed = false;
};

}  // namespace runtime
