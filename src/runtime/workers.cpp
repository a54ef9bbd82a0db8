/*
 * Runs posted jobs on two pools of detached threads, one of which reports the outcome of its jobs
 * through a Task. Post queues a job and, when no idle thread is left for it, starts a thread at
 * once or sets a timer that adds one after the oldest job has waited too long. Threads loop in
 * Work, and those beyond the wanted count end after a while without jobs. Queue, counters and
 * timer of a pool share one mutex, which is released while a job runs.
 */
#include "runtime/workers.h"

#include <pthread.h>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "runtime/clock.h"
#include "runtime/device_threads.h"
#include "runtime/flow.h"
#include "runtime/log.h"

namespace runtime {
namespace {

constexpr int MostThreads = 64, DeviceThreads = 16;
constexpr double LongestWait = 0.02;
constexpr std::chrono::seconds SpareThreadLife{10};

int FirstCount() { return std::clamp(int(std::thread::hardware_concurrency()), 4, MostThreads); }

// A pool of threads. They are detached and the pool is never destroyed, so no worker delays the end of the program.
class Pool {
 public:
  Pool(const char* name, int count) : name(name), count(count) {}

  void Post(Action action) {
    {
      std::lock_guard lock(gate);
      jobs.push_back({std::move(action), detail::CurrentFlow(), Clock::System().Now()});
      if (IsShort()) threads < count ? AddThread() : Watch(jobs.front().queued + LongestWait);
    }
    filled.notify_one();
  }

  int Count() {
    std::lock_guard lock(gate);
    return count;
  }

  void SetCount(int wanted) {
    std::lock_guard lock(gate);
    count = std::clamp(wanted, 1, MostThreads);
  }

  bool IsIdle() {
    std::lock_guard lock(gate);
    return jobs.empty() && busy == 0;
  }

 private:
  struct Job {
    Action action;
    detail::Flow flow;
    double queued;
  };

  // With 4 threads, 3 of them busy, one waiting job is covered and a second makes the pool short.
  // True implies that jobs is not empty, which Post and the timer rely on when they read
  // jobs.front(). The caller holds gate.
  bool IsShort() const { return int(jobs.size()) > threads - busy; }

  void AddThread() {
    std::thread([this] { Work(); }).detach();
    // Counted here and not in Work, so that the next Post already sees the new thread as a free
    // one.
    ++threads;
  }

  void Watch(double when) {
    if (watch || threads >= MostThreads) return;
    watch = Clock::System().At(when, [this] {
      std::lock_guard lock(gate);
      // Cleared first, because Watch does nothing while a watch is set.
      watch = {};
      if (!IsShort()) return;
      const double now = Clock::System().Now(), due = jobs.front().queued + LongestWait;
      if (now >= due) AddThread();
      // After adding a thread the next one may follow 20 ms later. If the job that set the timer
      // has been taken meanwhile, the timer moves to the deadline of the job that is now the
      // oldest.
      Watch(now >= due ? now + LongestWait : due);
    });
  }

  void Work() {
    pthread_setname_np(pthread_self(), name);
    std::unique_lock lock(gate);
    while (WaitForJob(lock)) {
      Job job = std::move(jobs.front());
      jobs.pop_front();
      ++busy;
      lock.unlock();
      Run(std::move(job));
      lock.lock();
      --busy;
    }
    --threads;
  }

  // False when this thread is one too many and has had nothing to do for a while.
  bool WaitForJob(std::unique_lock<std::mutex>& lock) {
    while (jobs.empty()) {
      if (threads <= count)
        filled.wait(lock);
      else if (filled.wait_for(lock, SpareThreadLife) == std::cv_status::timeout && jobs.empty() && threads > count)
        return false;
    }
    return true;
  }

  static void Run(Job job) {
    detail::FlowScope flow(std::move(job.flow));
    LogFailure("[Workers] A job failed", job.action);
  }

  const char* const name;
  std::mutex gate;
  std::condition_variable filled;
  std::deque<Job> jobs;
  Subscription watch;
  int count, threads = 0, busy = 0;
};

Pool& ThePool() {
  static auto& pool = *new Pool("worker", FirstCount());
  return pool;
}

Pool& DevicePool() {
  static auto& pool = *new Pool("device", DeviceThreads);
  return pool;
}

}  // namespace

int WorkerCount() { return ThePool().Count(); }
void SetWorkerCount(int count) { ThePool().SetCount(count); }
void ResetWorkerCount() { SetWorkerCount(FirstCount()); }
void PostToWorker(Action job) { ThePool().Post(std::move(job)); }
// The pools are looked at one after the other, not under a common lock. With the device pool
// first, a job that a device thread posts to the workers before it ends is still there for the
// second look.
bool WorkersAreIdle() { return DevicePool().IsIdle() && ThePool().IsIdle(); }

Task<> RunOnDeviceThread(Action wait) {
  const TaskSource<> done;
  DevicePool().Post([done, wait = std::move(wait)]() mutable {
    try {
      wait();
      done.SetResult();
    } catch (...) {
      done.SetError(std::current_exception());
    }
  });
  return done.Task();
}

}  // namespace runtime
