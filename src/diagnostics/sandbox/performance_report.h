#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "diagnostics/recorder/game_performance_recorder.h"
#include "diagnostics/sandbox/sandbox_profile.h"
#include "runtime/task.h"
#include "windows/settings/settings_context.h"

namespace orvessa {

// Records a run of the game and writes a single HTML file about it. A player who starts it from the settings needs no
// other tool.
class PerformanceReport final : public IPerformanceReporting, public MainTasks {
 public:
  struct Hooks {
    std::function<GamePerformanceRecorder&()> recorder;  // also unlocks recording, if necessary
    std::function<std::string()> label;
    SandboxProfile::Position position;
  };

  // `downloads` is the player's folder for downloads; empty if the device has none.
  PerformanceReport(Engine& engine, Clock& clock, FilePath dataFolder, FilePath downloads, Hooks hooks);
  ~PerformanceReport();

  bool Recording() const override { return bool(profile); }
  bool Ready() const override { return !last.empty() && !writing; }
  std::string Status() const override;
  void Start() override { Start(hooks.label()); }
  void Start(const std::string& label);
  Task<> Stop() override;
  std::string Export() override;
  std::vector<std::string> RecentRuns(int limit) const override;

  // Call once a frame, since a recording may end by itself.
  void Update();
  // Does nothing while no report is being recorded.
  void Mark(std::string_view kind, std::string_view text) const;
  double Length() const { return profile ? profile->Length() : 0; }
  int FramesPerSecond() const { return profile ? profile->FramesPerSecond() : 0; }

 private:
  Task<> Write(ProfileData data);
  void ListRuns();

  Engine& engine;
  Clock& clock;
  const FilePath folder, downloads;
  const Hooks hooks;

  GamePerformanceRecorder* recorder = nullptr;
  std::unique_ptr<SandboxProfile> profile;
  bool writing = false;
  std::string status;
  FilePath last;
  std::vector<std::string> runs;  // newest first
};

}  // namespace orvessa
