#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/clock.h"
#include "runtime/files.h"

namespace orvessa {

// Records where the time goes from the start of the program until the player has been in the world for a while: one
// JSON object a line, in a file for each run. It ends by itself. Any thread; while it is not active a call reads a
// flag.
class LoadProfiler {
 public:
  static constexpr double InWorldTailSeconds = 20, MaxSeconds = 900, HitchMs = 50;
  static constexpr int MaxEvents = 200'000;
  using Detail = std::optional<std::string_view>;

  // For the first line of the file.
  struct Meta {
    std::string app, engine, device, os, cpu;
    int ramMb = 0;
  };

  // At start-up, on the main thread; a second call does nothing. Profiles older than three days are deleted.
  static void Install(const FilePath& dataFolder, const Meta& meta, Clock& clock = Clock::System());
  // At the end of the program: writes what is waiting.
  static void Shutdown();
  static bool Active() { return active.load(std::memory_order_relaxed); }

  // Milliseconds since the start of the program.
  static double Now();
  static std::int64_t Timestamp() { return Nanoseconds(); }
  static double Ms(std::int64_t from, std::int64_t to) { return double(to - from) / 1e6; }

  // Bytes and count: -1 for none.
  static void Span(std::string_view category, std::string_view name, double startMs, double durationMs,
                   std::int64_t bytes = -1, int count = -1, Detail detail = {});
  // A span that began at a Timestamp() and ends now.
  static void SpanSince(std::string_view category, std::string_view name, std::int64_t start, std::int64_t bytes = -1,
                        int count = -1, Detail detail = {});
  static void Mark(std::string_view name, Detail detail = {});
  static void Stop(std::string_view reason);

  // Called in every frame: reports the slow ones.
  static void ProbeFrame();

 private:
  class Run;
  static inline std::atomic<bool> active = false;
};

}  // namespace orvessa
