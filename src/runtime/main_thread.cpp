#include "runtime/main_thread.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <vector>

#include "runtime/clock.h"
#include "runtime/flow.h"
#include "runtime/log.h"

namespace runtime {
namespace {

struct Posted {
  Action action;
  detail::Flow flow;
};

struct Queue {
  std::mutex gate;
  std::condition_variable filled;
  std::vector<Posted> posted;

  std::vector<Posted> Take() {
    std::lock_guard lock(gate);
    return std::exchange(posted, {});
  }
};

Queue& TheQueue() {
  static auto& queue = *new Queue;
  return queue;
}

thread_local bool isMain = false;
std::atomic<int> frame = 0;

}  // namespace

void MainThread::Attach() { isMain = true; }
bool MainThread::IsCurrent() { return isMain; }

void MainThread::Require(const char* what) {
  if (!isMain) throw InvalidOperationError(Concat(what, " needs the main thread"));
}

void MainThread::Post(Action action) {
  Queue& queue = TheQueue();
  {
    std::lock_guard lock(queue.gate);
    queue.posted.push_back({std::move(action), detail::CurrentFlow()});
  }
  queue.filled.notify_one();
}

int MainThread::Frame() { return frame; }
void MainThread::BeginFrame() { ++frame; }

void MainThread::RunPosted() {
  for (Posted& posted : TheQueue().Take()) {
    detail::FlowScope flow(std::move(posted.flow));
    const Action action = std::move(posted.action);
    LogFailure("[MainThread] Posted work failed", action);
  }
}

void MainThread::RunUntil(const std::function<bool()>& done, double seconds) {
  Require("RunUntil");
  Queue& queue = TheQueue();
  const double end = Clock::System().Now() + seconds;
  while (!done()) {
    if (Clock::System().Now() > end) throw TimeoutError(Concat("Still waiting after ", seconds, " s"));
    {
      std::unique_lock lock(queue.gate);
      queue.filled.wait_for(lock, std::chrono::milliseconds(1), [&] { return !queue.posted.empty(); });
    }
    BeginFrame();
    RunPosted();
  }
}

void MainThread::Reset() {
  TheQueue().Take();
  frame = 0;
}

}  // namespace runtime
