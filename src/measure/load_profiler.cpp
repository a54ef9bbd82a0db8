/*
 * Turns timing calls from several threads into lines of JSON and writes them to a new file from a
 * low-priority thread. Each call builds its Line before taking the lock, Push adds the text to one
 * pending string under a mutex, and the writer takes that string about once a second. Stopping
 * uses the same string: End clears the active flag and appends the closing line under that mutex,
 * and the writer finishes once it finds the flag cleared. Install has to come first, as spans and
 * marks are dropped while the flag is off.
 */
#include "measure/load_profiler.h"

#include <memory>
#include <mutex>

#include "measure/game_performance.h"
#include "measure/perf_flags.h"
#include "runtime/file.h"
#include "runtime/format.h"
#include "runtime/log.h"
#include "runtime/main_thread.h"
#include "runtime/numbers.h"
#include "runtime/reset.h"
#include "runtime/text.h"
#include "runtime/thread.h"

namespace orvessa {
namespace {

constexpr UtcTicks KeptFor = 3 * 24 * 3600 * TicksPerSecond;
constexpr double WriteEverySeconds = 1;

// Builds one JSON object by appending, with the kind as its first key: Line("mark").Text("n", "a")
// finishes as {"t":"mark","n":"a"} and a line break.
class Line {
 public:
  explicit Line(std::string_view kind) { Text("t", kind); }

  Line& Text(std::string_view key, LoadProfiler::Detail value) {
    if (!value) return *this;
    Key(key) += '"';
    // Quotes and backslashes are escaped and control characters become spaces, so a line break
    // within a value cannot split the record.
    for (char c : MakeWellFormed(*value)) {
      if (c == '"' || c == '\\') text += '\\';
      text += Byte(c) < ' ' ? ' ' : c;
    }
    text += '"';
    return *this;
  }
  Line& Time(std::string_view key, double ms) {
    Key(key) += Culture::Invariant().Number(ms, "F1");
    return *this;
  }
  // Left out when it is negative.
  Line& Count(std::string_view key, std::int64_t value) {
    if (value >= 0) Append(Key(key), value);
    return *this;
  }
  std::string Finish() const { return text + "}\n"; }

 private:
  std::string& Key(std::string_view key) { return text.append(text.empty() ? "{\"" : ",\"").append(key).append("\":"); }
  std::string text;
};

FilePath PrepareFolder(const FilePath& folder, UtcTicks now) {
  MakeFolders(folder);
  for (const FileInfo& file : ListFolder(folder)) {
    const std::string name = file.path.filename();
    // The tests on the name and kind keep anything else in the folder from being deleted, however
    // old.
    if (!file.folder && name.starts_with("load-") && name.ends_with(".jsonl") && now - file.written > KeptFor)
      DeleteFile(file.path);
  }
  return folder / Concat("load-", FormatTime(now, "yyyyMMdd-HHmmss"), ".jsonl");
}

}  // namespace

class LoadProfiler::Run {
 public:
  static Run& The() {
    static auto& run = *new Run;
    return run;
  }

  void Push(const Line& line) {
    std::unique_lock lock(gate);
    if (!active) return;
    if (++events <= MaxEvents) {
      pending += line.Finish();
    } else {
      // Stop leads to End, which locks the same mutex; still holding it here would deadlock.
      lock.unlock();
      Stop("event limit");
    }
  }

  void End(std::string_view reason) {
    std::lock_guard lock(gate);
    // The exchange lets only the first reason through. The closing line bypasses Push and its
    // count, so it is added at the event limit too.
    if (active.exchange(false)) pending += Line("end").Time("s", Now()).Text("x", reason).Finish();
  }

  void StartWriting(FilePath path) {
    writer.emplace("OVLoadProfile", ThreadPriority::Low, [this, path](Thread& thread) {
      try {
        Write(path, thread);
        LogInfo("OVLoadProfile saved · ", path);
      } catch (const Error& error) {
        active = false;
        LogWarning("OVLoadProfile write failed · ", error.Message());
      }
    });
  }

  void Forget() {
    // Comes before the lock, since the writer needs the mutex for its last pass.
    Shutdown();
    std::lock_guard lock(gate);
    pending.clear();
    events = 0;
    inWorldAt = -1;
    lastFrame.reset();
    installed = false;
    clock = &Clock::System();
  }

  // Main thread.
  bool installed = false;
  std::optional<double> lastFrame;
  std::optional<Thread> writer;

  std::atomic<Clock*> clock = &Clock::System();
  std::atomic<double> inWorldAt = -1;

 private:
  void Write(const FilePath& path, Thread& thread) {
    File file(path, File::Mode::Write);
    file.SetSize(0);
    for (;; thread.Sleep(WriteEverySeconds)) {
      // With the world entered at 5,000 ms, this ends the recording on the first pass after 25,000
      // ms. All three checks stand before the swap, so the closing line goes out in the same pass.
      if (inWorldAt >= 0 && Now() - inWorldAt > InWorldTailSeconds * 1000 && !PerfFlags::bench) Stop("in world");
      if (Now() > MaxSeconds * 1000) Stop("time limit");
      if (thread.IsStopping()) Stop("exit");
      // Text and flag are taken under one lock: if the flag is off, the closing line is already in
      // the text. The file is written after unlocking, so measuring threads do not wait for the
      // disk.
      std::unique_lock lock(gate);
      const std::string lines = std::exchange(pending, {});
      const bool last = !active;
      lock.unlock();
      file.Write(AsBytes(lines));
      if (last) return;
    }
  }

  std::mutex gate;
  std::string pending;
  int events = 0;
};

void LoadProfiler::Install(const FilePath& dataFolder, const Meta& meta, Clock& clock) {
  Run& run = Run::The();
  // The mark stays set when the folder cannot be prepared, so a later call does not try again.
  if (std::exchange(run.installed, true)) return;
  AddRuntimeReset([] { Run::The().Forget(); });
  run.clock = &clock;
  FilePath path;
  try {
    path = PrepareFolder(dataFolder / "load-profile", clock.Utc());
  } catch (const Error& error) {
    return LogWarning("OVLoadProfile disabled · ", error.Message());
  }
  // Must precede the push, which drops lines while the flag is off.
  active = true;
  run.Push(Line("meta")
               .Count("s", 0)
               .Text("app", meta.app)
               .Text("engine", meta.engine)
               .Text("device", meta.device)
               .Text("os", meta.os)
               .Text("cpu", meta.cpu)
               .Text("ram", Concat(meta.ramMb))
               .Text("started", FormatTime(clock.Utc(), "yyyy-MM-ddTHH:mm:ss")));
  run.StartWriting(path);
  LogInfo("OVLoadProfile recording · ", path);
}

void LoadProfiler::Shutdown() { Run::The().writer.reset(); }

double LoadProfiler::Now() { return Run::The().clock.load()->Now() * 1000; }

void LoadProfiler::Span(std::string_view category, std::string_view name, double startMs, double durationMs,
                        std::int64_t bytes, int count, Detail detail) {
  if (!Active()) return;
  Run::The().Push(Line("span")
                      .Text("c", category)
                      .Text("n", name)
                      .Time("s", startMs)
                      .Time("d", durationMs)
                      .Count("b", bytes)
                      .Count("k", count)
                      .Text("x", detail)
                      .Count("th", MainThread::IsCurrent() ? 0 : ThreadNumber()));
}

void LoadProfiler::SpanSince(std::string_view category, std::string_view name, std::int64_t start, std::int64_t bytes,
                             int count, Detail detail) {
  if (!Active()) return;
  const double duration = Ms(start, Timestamp());
  // The start is counted back from Now() because Timestamp() reads another clock: at 1,500 ms, a
  // span of 200 ms starts at 1,300.
  Span(category, name, Now() - duration, duration, bytes, count, detail);
}

void LoadProfiler::Mark(std::string_view name, Detail detail) {
  if (!Active()) return;
  const double now = Now();
  Run::The().Push(Line("mark").Text("n", name).Time("s", now).Text("x", detail));
  // Only the first "world.ready" replaces the -1. Later ones are recorded as marks but do not
  // prolong the recording.
  if (double never = -1; name == "world.ready" && Run::The().inWorldAt.compare_exchange_strong(never, now))
    LogInfo("OVLoadProfile in world · ", RoundTo<std::int64_t>(now), " ms after process start");
}

void LoadProfiler::Stop(std::string_view reason) { Run::The().End(reason); }

void LoadProfiler::ProbeFrame() {
  if (!Active()) return;
  // The first call has no earlier frame and gets a gap of 0. Frames at 1,000 and 1,062 ms give a
  // hitch that starts at 1,000 and lasts 62.
  const double now = Now(), before = std::exchange(Run::The().lastFrame, now).value_or(now);
  if (now - before >= HitchMs)
    Span("frame", "hitch", before, now - before, GamePerformance::HeapUsed(), 0, Concat(MainThread::Frame()));
}

}  // namespace orvessa
