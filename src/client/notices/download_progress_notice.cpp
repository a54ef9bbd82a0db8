#include "client/notices/download_progress_notice.h"

#include <mutex>

#include "client/notices/warn_of_failure.h"
#include "runtime/clock.h"
#include "runtime/numbers.h"
#include "runtime/workers.h"

namespace orvessa {
namespace {

using engine::ConnectionNotice;

constexpr int Whole = 1000;
constexpr double LongestWaitForThread = 3;

// Sleeps for the whole time, even if reports wake the thread. Returns false at once when the notice ends.
bool Pause(Thread& thread, double seconds) {
  const double end = Clock::System().Now() + seconds;
  for (double left = seconds; left > 0; left = end - Clock::System().Now())
    if (!thread.Sleep(left)) return false;
  return !thread.IsStopping();
}

}  // namespace

class DownloadProgressNotice::Poster {
 public:
  struct Progress {
    std::string text;
    std::int64_t ready = 0, total = -1;
  };

  Poster(std::shared_ptr<ConnectionNotice> service, std::string title)
      : service(std::move(service)), title(std::move(title)) {}

  void Retain() { service->Retain(Owner()); }
  void Release() { service->Release(Owner()); }

  // Returns true if the thread has seen all earlier reports, and so has to be woken.
  bool Store(Progress progress) {
    const std::lock_guard lock(gate);
    latest = std::move(progress);
    return !std::exchange(unseen, true);
  }

  void Run(Thread& thread, double pauseSeconds) {
    while (thread.Sleep(pauseSeconds))
      while (PostIfChanged() && Pause(thread, pauseSeconds)) continue;
    WarnOfFailure("OVDownloadNotice clearStatus · ", [&] { service->ClearStatus(); });
    ended.Push(true);
  }

  bool AwaitEnd(double seconds) { return ended.Pop(seconds).has_value(); }

 private:
  std::string Owner() const { return Concat("download-", reinterpret_cast<std::uintptr_t>(this)); }

  Progress Take() {
    const std::lock_guard lock(gate);
    unseen = false;
    return latest;
  }

  // Returns false if nothing had changed, so the service was not called. A text that the service refused still counts
  // as a change.
  bool PostIfChanged() {
    const auto [text, ready, total] = Take();
    std::string line = text, details;
    int perMille = ConnectionNotice::NoBar;
    if (total > 0) {
      perMille = int(Clamp(ready, 0, total) * Whole / total);
      line = L::F("{0} из {1} · {2}%", Size(ready), Size(total), perMille / 10);
      details = text;
    }
    std::string key = Concat(line, '\n', details);
    if (key == shownKey) return false;
    WarnOfFailure("OVDownloadNotice setStatus · ", [&] {
      service->SetStatus(title, line, details, perMille, ConnectionNotice::State::Alive);
      shownKey = std::move(key);
    });
    return true;
  }

  const std::shared_ptr<ConnectionNotice> service;
  const std::string title;
  std::string shownKey;  // used by the thread only
  BlockingQueue<bool> ended;

  std::mutex gate;
  Progress latest;
  bool unseen = false;
};

DownloadProgressNotice::DownloadProgressNotice(std::shared_ptr<ConnectionNotice> service, std::string title,
                                               double pauseSeconds) {
  if (!service) return;
  WarnOfFailure("OVDownloadNotice unavailable · ", [&] {
    const auto retained = std::make_shared<Poster>(std::move(service), std::move(title));
    retained->Retain();
    poster = retained;
    thread = std::make_unique<Thread>("OV download notice", ThreadPriority::Normal,
                                      [retained, pauseSeconds](Thread& self) { retained->Run(self, pauseSeconds); });
  });
}

void DownloadProgressNotice::Report(std::string line, std::int64_t readyBytes, std::int64_t totalBytes) {
  if (thread && poster->Store({std::move(line), readyBytes, totalBytes})) thread->Wake();
}

void DownloadProgressNotice::Dispose() {
  if (thread) {
    thread->Stop();
    // If the thread hangs in the service, a worker waits for it instead.
    if (!poster->AwaitEnd(LongestWaitForThread)) PostToWorker([hanging = std::move(thread)] {});
    thread.reset();
  }
  if (poster) WarnOfFailure("OVDownloadNotice release · ", [&] { std::exchange(poster, nullptr)->Release(); });
}

}  // namespace orvessa
