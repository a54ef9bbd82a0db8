#pragma once

#include <array>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "diagnostics/recorder/device_telemetry.h"
#include "diagnostics/recorder/frame_sampler.h"

namespace orvessa {

// Data of one recorded run for a report. Grows by a few bytes per frame.
struct ProfileData {
  static constexpr int CellSize = 1024;  // side of a map cell, in the server's units
  static constexpr std::size_t MaximumMarks = 4000, MaximumHitches = 200;

  struct Second {
    int frames = 0;
    float seconds = 0, worstMs = 0, mainThreadMs = 0, gpuMs = 0;  // the last two are means
    LiveTelemetry device;
  };
  struct Work {
    std::string name;
    std::int64_t calls = 0, ticks = 0, maxTicks = 0, bytes = 0;
  };
  struct Cause {
    int scope;  // index in `works`
    double ms;
  };
  struct Place {
    int x, y;
    auto operator<=>(const Place&) const = default;
  };
  struct Hitch {
    double at, ms;
    std::vector<Cause> causes;
    std::optional<Place> place;
  };
  struct Mark {
    double at;
    std::string kind, text;
  };
  struct Cell {
    int frames = 0;
    double seconds = 0;
  };

  std::string label, device;
  UtcTicks started = 0;
  double length = 0;  // total of the recorded frames, in seconds
  std::vector<float> frameMs;
  std::vector<Second> seconds;
  std::vector<Work> works;
  std::vector<Hitch> hitches;
  std::array<AssetLoadDiagnostics::Aggregate, AssetStageCount> stages{};
  std::vector<Mark> marks;
  std::map<Place, Cell> cells;
};

// Receives the frames of a recording, and summarises them for a report.
class SandboxProfile final : public PerformanceSink {
 public:
  // Returns the player's position in the server's units; nullopt outside the world.
  using Position = std::function<std::optional<ProfileData::Place>()>;
  SandboxProfile(ProfileData head, const LiveTelemetry& device, Position position)
      : data(std::move(head)), device(device), position(std::move(position)) {}

  void Frame(const FrameRow& row) override;
  void AssetStage(const AssetLoadDiagnostics::Observation& stage) override;
  // Adds another event at the current time of the run.
  void Mark(std::string_view kind, std::string_view text);

  double Length() const { return data.length; }
  // Frame rate of the last second.
  int FramesPerSecond() const;
  ProfileData Take() { return std::move(data); }

 private:
  void AddToSecond(const FrameRow& row);
  void AddWorks();
  void AddHitch(const FrameRow& row, const std::optional<ProfileData::Place>& place);

  ProfileData data;
  const LiveTelemetry& device;
  const Position position;
  double elapsed = 0;
  int gpuFrames = 0;  // frames of the current second that have a GPU time
};

}  // namespace orvessa
