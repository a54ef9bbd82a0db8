#include "runtime/clock.h"

#include <pthread.h>
#include <sys/timerfd.h>
#include <unistd.h>

#include <atomic>
#include <cmath>
#include <ctime>
#include <map>
#include <mutex>
#include <thread>

#include "runtime/log.h"
#include "runtime/numbers.h"

namespace runtime {

// Timed actions, sorted by time and then by the order in which they were added.
class detail::TimerQueue : public std::enable_shared_from_this<TimerQueue> {
 public:
  Subscription Add(double when, Action action) {
    std::lock_guard lock(gate);
    const Key key{when, ++added};
    due.emplace(key, std::move(action));
    return Subscription([queue = weak_from_this(), key] {
      if (auto alive = queue.lock()) alive->Remove(key);
    });
  }

  // Runs the earliest action if it is due, after telling `begins` its time.
  bool RunOne(double now, auto begins) {
    std::unique_lock lock(gate);
    if (due.empty() || due.begin()->first.first > now) return false;
    auto timer = due.extract(due.begin());
    lock.unlock();
    begins(timer.key().first);
    LogFailure("[Clock] A timer failed", timer.mapped());
    return true;
  }

  double Earliest() {
    std::lock_guard lock(gate);
    return due.empty() ? INFINITY : due.begin()->first.first;
  }

  int Count() {
    std::lock_guard lock(gate);
    return int(due.size());
  }

 private:
  using Key = std::pair<double, std::uint64_t>;

  void Remove(Key key) {
    std::unique_lock lock(gate);
    auto timer = due.extract(key);
    lock.unlock();  // the action dies outside
  }

  std::mutex gate;
  std::map<Key, Action> due;
  std::uint64_t added = 0;
};

namespace {

constexpr std::int64_t UnixEpochSeconds = 62'135'596'800, NanosecondsPerSecond = 1'000'000'000;

class SystemClock final : public Clock {
 public:
  double Now() const override { return double(Nanoseconds() - start) / NanosecondsPerSecond; }

  UtcTicks Utc() const override {
    timespec time;
    clock_gettime(CLOCK_REALTIME, &time);
    return FromUnix(time.tv_sec) + time.tv_nsec / 100;
  }

  Subscription At(double when, Action action) override {
    Subscription timer = timers->Add(when, std::move(action));
    std::lock_guard lock(gate);
    if (alarm < 0) Start();
    if (when < alarmTime) SetAlarm(when);
    return timer;
  }

 private:
  // A condition variable would not count the time that the device sleeps; a timer descriptor does.
  void Start() {
    alarm = timerfd_create(CLOCK_BOOTTIME, TFD_CLOEXEC);
    if (alarm < 0) Fatal("The system gives no timer");
    std::thread([this] {
      pthread_setname_np(pthread_self(), "clock");
      for (;;) {
        std::uint64_t rings;
        if (read(alarm, &rings, sizeof rings) < 0) continue;
        while (timers->RunOne(Now(), [](double) {})) continue;
        std::lock_guard lock(gate);
        SetAlarm(timers->Earliest());
      }
    }).detach();
  }

  void SetAlarm(double when) {
    alarmTime = when;
    const auto at = AddSaturating(start, TruncateTo<std::int64_t>(std::max(when, 0.0) * NanosecondsPerSecond + 1));
    const itimerspec setting{.it_value = {at / NanosecondsPerSecond, at % NanosecondsPerSecond}};
    timerfd_settime(alarm, TFD_TIMER_ABSTIME, &setting, nullptr);
  }

  const std::int64_t start = Nanoseconds();
  const std::shared_ptr<detail::TimerQueue> timers = std::make_shared<detail::TimerQueue>();
  std::mutex gate;
  int alarm = -1;
  double alarmTime = INFINITY;
};

// So that Now counts from the start of the program, not from its first use.
[[maybe_unused]] const Clock& started = Clock::System();

}  // namespace

UtcTicks FromUnix(std::int64_t seconds) {
  return MultiplySaturating(AddSaturating(seconds, UnixEpochSeconds), TicksPerSecond);
}

std::int64_t ToUnix(UtcTicks time) { return time / TicksPerSecond - UnixEpochSeconds; }

UtcTicks ToLocal(UtcTicks time) {
  const std::time_t seconds = ToUnix(time);
  std::tm local{};
  return localtime_r(&seconds, &local) ? AddSaturating<UtcTicks>(time, local.tm_gmtoff * TicksPerSecond) : time;
}

std::int64_t Nanoseconds() {
  timespec time;
  clock_gettime(CLOCK_BOOTTIME, &time);
  return time.tv_sec * NanosecondsPerSecond + time.tv_nsec;
}

Clock& Clock::System() {
  static auto& clock = *new SystemClock;
  return clock;
}

struct ManualClock::Hands {
  std::atomic<double> now = 0;
  std::atomic<UtcTicks> utcAtZero = FromUnix(1'767'225'600);  // 2026-01-01

  UtcTicks Elapsed() const { return RoundTo<UtcTicks>(now * TicksPerSecond); }
  void MoveTo(double time) { now = std::max<double>(now, time); }
};

ManualClock::ManualClock() : hands(std::make_unique<Hands>()), timers(std::make_shared<detail::TimerQueue>()) {}
ManualClock::~ManualClock() = default;

double ManualClock::Now() const { return hands->now; }
UtcTicks ManualClock::Utc() const { return hands->utcAtZero + hands->Elapsed(); }
void ManualClock::SetUtc(UtcTicks time) { hands->utcAtZero = time - hands->Elapsed(); }
int ManualClock::Timers() const { return timers->Count(); }

Subscription ManualClock::At(double when, Action action) {
  Subscription timer = timers->Add(when, std::move(action));
  // Another thread may have advanced the clock since the caller asked for the time.
  if (when <= Now())
    while (timers->RunOne(Now(), [](double) {})) continue;
  return timer;
}

void ManualClock::Advance(double seconds) {
  const double end = Now() + seconds;
  while (timers->RunOne(end, [&](double when) { hands->MoveTo(when); })) continue;
  hands->MoveTo(end);
  while (timers->RunOne(end, [](double) {})) continue;  // set meanwhile by another thread
}

}  // namespace runtime
