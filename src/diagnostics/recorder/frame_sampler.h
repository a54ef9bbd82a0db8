#pragma once

#include <memory>
#include <span>
#include <vector>

#include "diagnostics/recorder/engine_metrics.h"
#include "diagnostics/recorder/performance_records.h"

namespace orvessa {

// Receives every recorded frame while it is set.
class PerformanceSink {
 public:
  virtual ~PerformanceSink() = default;
  // `row` is complete; scopes and counters have the frame's values.
  virtual void Frame(const FrameRow& row) = 0;
  virtual void AssetStage(const AssetLoadDiagnostics::Observation& stage) = 0;
};

// Collects the data of each frame, and returns it in windows.
class FrameSampler {
 public:
  static constexpr std::size_t MaximumFrames = 512;
  static constexpr double WindowSeconds = 2, HitchMs = 50;

  explicit FrameSampler(Engine& engine);

  void Begin(std::int64_t startTicks);
  // Records a frame that ended at `now` seconds. `overheadMs` is the time that the recorder took in the previous frame.
  void RecordFrame(double now, double ms, double overheadMs);
  bool WindowIsOver(double now) const { return frames.size() == MaximumFrames || now - windowStarted >= WindowSeconds; }
  // Returns null if nothing has happened since the last window.
  std::unique_ptr<GamePerformanceWriter::Window> TakeWindow(double now);
  // Call at a pause or the end: loads that are still running are not followed any further.
  void FreezeAssetStages();
  // Call after a pause. Ignores all timings from before this moment.
  void Continue(double now);

  const AssetLosses& TotalLosses() const { return totalLosses; }
  std::int64_t TotalImportsDropped() const { return totalImportsDropped; }

  PerformanceSink* sink = nullptr;

 private:
  void SkipTimings();
  static void RankScopes(FrameRow& row);
  void TakeTimings(FrameRow& row);
  void DrainAssetStages(bool recordCounters);
  bool IsEmpty() const;

  Engine& engine;
  const std::shared_ptr<FrameTables> tables = std::make_shared<FrameTables>();
  std::vector<FrameRow> frames;
  EngineMetrics metrics;
  std::int64_t startTicks = 0, lastTimed = 0;
  double windowStarted = 0;

  std::vector<AssetLoadDiagnostics::Observation> drained, stages;
  std::array<AssetLoadDiagnostics::Aggregate, AssetStageCount> aggregates{};
  std::int64_t stagesDropped = 0;
  AssetLosses losses, totalLosses;
  std::vector<ImportLoadDiagnostics::Observation> imports;
  std::int64_t totalImportsDropped = 0;
};

}  // namespace orvessa
