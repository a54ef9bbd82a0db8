#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string_view>

#include "diagnostics/recorder/performance_records.h"

namespace engine {
class Engine;
}

namespace orvessa {

// Reads how much of the device's memory the process uses. This may take long, so it runs on a worker, one reading at a
// time.
class GamePerformancePssProbe {
 public:
  struct Result {
    std::string_view status;
    double kilobytes = NAN, readMs = NAN;
    bool failed = false;
  };
  struct Request {
    std::int64_t requested = 0, started = 0, completed = 0;  // as Nanoseconds()
    Result result;
    std::atomic<bool> isComplete = false;  // set last, after the other fields
    std::atomic<bool> isCancelled = false;
  };

  explicit GamePerformancePssProbe(std::function<Result()> capture);

  // Returns null while an earlier reading is running.
  std::shared_ptr<const Request> TryStart();
  void Cancel();

 private:
  static void Run(Request& request, const std::function<Result()>& capture);

  const std::function<Result()> capture;
  std::shared_ptr<Request> last;
};

// The last readings; NaN if there is none.
struct LiveTelemetry {
  double elapsed = NAN, total = NAN, graphics = NAN, pss = NAN, temperature = NAN, thermal = NAN, headroom = NAN,
         battery = NAN;
};

// Records memory, battery and heat during a recording. If a probe fails, its status says so; those of heat and memory
// are then not used again until the next recording.
class DeviceTelemetry {
 public:
  static constexpr double PssSeconds = 30, PssPatience = 2, HeadroomSeconds = 10;

  using Emit = std::function<void(std::unique_ptr<GamePerformanceWriter::Telemetry>)>;
  DeviceTelemetry(Engine& engine, Emit emit);

  void Begin();
  // All times are in seconds since the start of the recording.
  void Capture(double now);
  void Poll(double now);
  // Writes the record that is waiting for a reading, but without the reading.
  void CancelPss(std::string_view reason);

  const LiveTelemetry& Live() const { return live; }

 private:
  using Record = GamePerformanceWriter::Telemetry;

  void ReadMemory(Record& record) const;
  void ReadBattery(Record& record);
  void ReadHeat(Record& record);
  void ReadHeadroom(Record& record);
  void StartPss(Record& record);
  void Publish();

  Engine& engine;
  const Emit emit;
  GamePerformancePssProbe pssProbe;
  LiveTelemetry live;

  std::string_view thermalStatus, pssStatus;
  bool thermalFailed = false, pssFailed = false;
  double nextPss = 0, nextHeadroom = 0, pssAsked = 0;
  std::shared_ptr<const GamePerformancePssProbe::Request> pending;
  std::unique_ptr<Record> waiting;  // the record that waits for `pending`
};

}  // namespace orvessa
