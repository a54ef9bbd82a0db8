#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "measure/base.h"

namespace orvessa {

// Turns the measurements into a recording. There is at most one recorder.
class PerformanceRecorder {
 public:
  virtual ~PerformanceRecorder() = default;
  virtual std::string RecordingStatus() const = 0;
  virtual std::string DirectoryPath() const = 0;
  virtual void StartRecording(std::string_view scenario) = 0;
  virtual void StopRecording(std::string_view reason) = 0;
  virtual void ChangeScenario(std::string_view scenario) = 0;
  virtual void SetContentIdentity(std::string_view identity) = 0;

  // The capture of a route that is walked during a recording.
  virtual bool BenchmarkCapturing() const = 0;
  virtual std::string BenchmarkStatus() const = 0;
  virtual void StartBenchmarkCapture() = 0;
  virtual void StopBenchmarkRecording(std::string_view reason) = 0;
  virtual void MarkBenchmark(std::string_view marker) = 0;
};

// Whether the recorder's figures may be drawn over the picture. No such display exists yet, so this has no effect.
struct GamePerformanceOverlay {
  static inline bool Visible = true;
};

// Named timing scopes and counters of the main thread: `auto scope = GamePerformance::Measure("UI.Rebuild");`. While
// nothing records, a call reads one flag. No call throws; what is refused is counted. Ticks are nanoseconds.
class GamePerformance {
 public:
  static constexpr int MaximumNames = 256, MaximumCounters = 384, MaximumHandles = 512, LongestName = 96;
  static constexpr double TickMilliseconds = 1e-6;

  struct ScopeData {
    std::string name;
    bool heavy = false;  // the heap is measured for every scope of this name, not only for the outermost
    std::int64_t calls = 0, totalTicks = 0, maxTicks = 0;
    std::int64_t frameTicks = 0, frameCalls = 0, frameMaxTicks = 0, frameBytes = 0, frameCollected = 0;
  };

  struct Observations {
    std::int64_t count = 0, last = 0, min = 0, max = 0;
    double total = 0;
    void Merge(const Observations& later);
  };
  struct CounterData {
    std::string name;
    bool events = false;  // fed by Increment; else a gauge, fed by Counter
    Observations window, frame;
  };

  struct Losses {
    std::int64_t rejectedNames = 0, crossFrameScopes = 0, wrongThreadCalls = 0;
  };

  // Replaces the name in the hottest places, to save its look-up. 0 is no handle.
  struct ScopeHandle {
    int id = 0;
  };

  class [[nodiscard]] Scope {
   public:
    Scope() = default;
    Scope(const Scope&) = delete;
    ~Scope() { Dispose(); }
    void Dispose() {
      if (started) Close();
    }

   private:
    friend GamePerformance;
    explicit Scope(int index);
    void Close();

    int index = 0, generation = 0, frame = 0;
    std::int64_t started = 0, heap = 0;
    bool root = false;
  };

  // Measuring.
  static Scope Measure(std::string_view name) { return Sampling() ? Scope(FindScope(name)) : Scope(); }
  static Scope Measure(ScopeHandle handle) { return Sampling() ? Scope(Resolve(handle)) : Scope(); }
  // For work that was timed across callbacks. `heapStarted` 0: the heap is not measured.
  static void AddTicks(std::string_view name, std::int64_t ticks, std::int64_t heapStarted = 0) {
    if (Sampling()) Add(FindScope(name), ticks, heapStarted);
  }
  static void AddTicks(ScopeHandle handle, std::int64_t ticks, std::int64_t heapStarted = 0) {
    if (Sampling()) Add(Resolve(handle), ticks, heapStarted);
  }
  static void Counter(std::string_view name, std::int64_t value) {
    if (Sampling()) Observe(name, false, value);
  }
  static void Increment(std::string_view name, std::int64_t delta = 1) {
    if (Sampling()) Observe(name, true, delta);
  }
  static std::int64_t HeapUsed();

  // Any thread.
  static ScopeHandle Handle(std::string_view name);
  static void RegisterHeavy(std::string_view name);

  // Recording is for developers: nothing of it works before Unlock.
  static bool Compiled();
  static bool Available();
  static void Unlock();
  static bool IsRecording();
  static bool OnMainThread();
  // Without a recorder this is a source text: it passes through L where it is shown.
  static std::string Status();
  static std::string OutputDirectory();
  static void Start(std::string_view scenario);
  static void Stop();
  static void SetScenario(std::string_view scenario);
  static void SetContentIdentity(std::string_view identity);

  // For the recorder: Begin, then for each frame ResetFrame, AcceptSamples(true) and CommitFrame, at last End.
  static void SetOwner(PerformanceRecorder* recorder);
  static PerformanceRecorder* Owner();
  static void Begin();
  static void End();
  static void AcceptSamples(bool accept);
  static void ResetFrame();
  static void CommitFrame();
  static void ResetWindow();
  static std::span<const ScopeData> Scopes();
  static std::span<const CounterData> Counters();
  static Losses Lost();
  static std::int64_t FrameRootBytes();

 private:
  static bool Sampling() { return sampling.load(std::memory_order_relaxed) && OnMainThread(); }
  static int FindScope(std::string_view name);
  static int Resolve(ScopeHandle handle);
  // Returns the growth of the heap.
  static std::int64_t Add(int index, std::int64_t ticks, std::int64_t heapStarted);
  static void Observe(std::string_view name, bool events, std::int64_t value);

  static inline std::atomic<bool> sampling = false;
};

}  // namespace orvessa
