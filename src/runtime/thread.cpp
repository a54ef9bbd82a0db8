/*
 * Runs a loop on its own named thread, which sleeps on a condition variable until time passes,
 * Wake() or Stop().
 */
#include "runtime/thread.h"

#include <pthread.h>
#include <sys/resource.h>
#include <unistd.h>

#include <atomic>

#include "runtime/log.h"

namespace runtime {
namespace {

// Linux allows 16 bytes with the closing NUL and refuses a longer name entirely.
constexpr std::size_t LongestName = 15;
constexpr int LowNiceness = 10, HighNiceness = -4;

}  // namespace

int ThreadNumber() {
  static std::atomic<int> last = 0;
  thread_local const int number = ++last;
  return number;
}

// The class declares `thread` last, so the mutex and flags exist before the body can use them.
Thread::Thread(std::string name, ThreadPriority priority, std::function<void(Thread&)> body)
    : thread([this, name = std::move(name), priority, body = std::move(body)] {
        pthread_setname_np(pthread_self(), name.substr(0, LongestName).c_str());
        // Failures are ignored, because most systems refuse a higher priority.
        if (priority != ThreadPriority::Normal)
          setpriority(PRIO_PROCESS, id_t(gettid()), priority == ThreadPriority::Low ? LowNiceness : HighNiceness);
        LogFailure(Concat("[Thread] ", name, " failed"), [&] { body(*this); });
      }) {}

Thread::~Thread() {
  Stop();
  thread.join();
}

bool Thread::Sleep(double seconds) {
  std::unique_lock lock(gate);
  // Checks the flags first, so a Wake() that came before Sleep() is not lost. Several wakes before
  // it count as one.
  detail::WaitFor(changed, lock, seconds, [&] { return woken || stopping; });
  woken = false;
  return !stopping;
}

bool Thread::IsStopping() const {
  std::lock_guard lock(gate);
  return stopping;
}

void Thread::Wake() {
  std::lock_guard lock(gate);
  woken = true;
  changed.notify_all();
}

void Thread::Stop() {
  std::lock_guard lock(gate);
  stopping = true;
  changed.notify_all();
}

}  // namespace runtime
