#pragma once

#include <cmath>
#include <optional>

#include "diagnostics/recorder/frame_table.h"
#include "diagnostics/recorder/game_performance_writer.h"
#include "import/pacing/import_load_diagnostics.h"
#include "measure/asset_load_diagnostics.h"
#include "measure/game_performance.h"

namespace orvessa {

class RecordLine;

// In the order of AssetLoadStage.
inline constexpr std::array<std::string_view, 16> AssetStageNames{
    "BindJob",          "BankEnsure",     "BankRead",      "BankBinding",      "AstcPrepare",  "GlbRead",
    "MetadataGateWait", "DescriptorRead", "FileLeaseWait", "AssemblyGateWait", "AssemblyWork", "BlobGateWait",
    "TransferWait",     "HttpHeaders",    "HttpBodyDisk",  "BlobVerify"};
inline constexpr int AssetStageCount = int(AssetStageNames.size());

// Number of observed loads that were lost, or cut off by a pause.
struct AssetLosses {
  bool Any() const { return ring + window + admission > 0; }

  std::int64_t ring = 0, window = 0, admission = 0, boundary = 0;
};

// One of the engine's own figures, summed up over a window.
struct PerformanceMetric {
  std::string_view name, unit;
  bool available = false;
  int count = 0;
  double sum = 0, max = 0;
};

// Contains at most two seconds or 512 frames.
struct GamePerformanceWriter::Window : Record {
  explicit Window(std::shared_ptr<FrameTables> tables) : frames(tables->Take()), tables(std::move(tables)) {}
  ~Window() override { tables->Return(std::move(frames)); }
  void Write(std::string& text) const override;
  double At() const override { return elapsed; }
  int Rows() const override { return int(frames.size()); }

  double elapsed = 0, duration = 0;
  std::string scenario;
  std::vector<FrameRow> frames;
  std::vector<GamePerformance::ScopeData> scopes;
  std::vector<GamePerformance::CounterData> counters;
  std::vector<PerformanceMetric> metrics;

  std::int64_t started = 0;  // start of the recording, as Nanoseconds()
  std::vector<AssetLoadDiagnostics::Observation> stages;
  std::array<AssetLoadDiagnostics::Aggregate, AssetStageCount> aggregates{};
  std::int64_t stagesDropped = 0;
  AssetLosses losses;
  std::vector<ImportLoadDiagnostics::Observation> imports;
  std::int64_t importsDropped = 0;

  int queued = 0;
  std::int64_t dropped = 0, bytes = 0;
  GamePerformance::Losses lost;

 private:
  void WriteFrameTimes(RecordLine& line) const;
  void WriteAssetStages(RecordLine& line) const;
  void WriteImports(RecordLine& line) const;
  double Seconds(std::int64_t moment) const { return double(moment - started) / 1e9; }

  const std::shared_ptr<FrameTables> tables;
};

struct GamePerformanceWriter::Event : Record {
  static constexpr std::string_view Stop = "stop";

  void Write(std::string& text) const override;
  double At() const override { return elapsed; }

  std::string type;
  double elapsed = 0;
  std::optional<std::string> scenario, reason, contentIdentity;
  std::int64_t dropped = 0, lostFrames = 0;
  bool incomplete = false;
  std::int64_t excludedPartialFrames = 0;
  double excludedPartialMs = 0;
  AssetLosses losses;
  std::int64_t importsDropped = 0;
  std::string runId;  // set by the writer, for the end of a part or of the run
  int partIndex = 0;
};

// Memory, battery and heat. The status of each figure tells why it may be missing.
struct GamePerformanceWriter::Telemetry : Record {
  void Write(std::string& text) const override;
  double At() const override { return elapsed; }

  double elapsed = 0, recorderMs = 0;
  std::int64_t allocated = 0, reserved = 0, unused = 0, managedUsed = 0, managedHeap = 0;
  double graphics = NAN, batteryTemperature = NAN, thermalHeadroom = NAN, environmentProbeMs = NAN;
  std::string_view graphicsStatus = "unavailable", batteryTemperatureStatus = "not_android",
                   thermalHeadroomStatus = "not_android";
  double pss = NAN, thermal = NAN, battery = NAN;
  std::string_view pssStatus, thermalStatus, batteryStatus;
  double engineMemoryMs = 0, batteryMs = 0, thermalMs = NAN;
  bool pssAsync = false;
  double pssScheduleMs = NAN, pssWorkerMs = NAN, pssReadMs = NAN, pssRequested = NAN, pssStarted = NAN,
         pssCompleted = NAN, pssCompletionDelayMs = NAN;
};

// Takes ascending values. Returns the smallest one that is not below the given share of them.
double Percentile(std::span<const double> ascending, double fraction);

}  // namespace orvessa
