#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/task.h"

namespace engine {
struct Device;
}

namespace orvessa {

class ToolkitUI;

// The HTML report of a measured run.
class IPerformanceReporting {
 public:
  virtual ~IPerformanceReporting() = default;
  virtual bool Recording() const = 0;
  virtual bool Ready() const = 0;  // a finished report can be exported
  virtual std::string Status() const = 0;
  virtual void Start() = 0;
  virtual Task<> Stop() = 0;
  // Returns a text with the file's location. May throw.
  virtual std::string Export() = 0;
  virtual std::vector<std::string> RecentRuns(int limit) const = 0;
};

struct CameraSettingsHooks {
  std::function<float()> zoom;  // from 0 to 1
  std::function<void(float)> setZoom;
  std::function<void()> resetCamera;
  std::function<float(float sensitivity)> fastDegreesPerCentimetre;
};

// State of the voice chat for the settings. The default values apply until the server has granted it.
struct VoiceSettingsView {
  bool ready = false;  // connected, granted, and no command is pending
  bool transmit = true, listen = true;
  int radius = 700, volume = 100;
};

// Callbacks; each may be empty.
struct VoiceSettingsHooks {
  std::function<std::string()> voiceStatus;
  std::function<VoiceSettingsView()> view;
  std::function<void(std::string_view action)> changeVoice;
  std::function<void()> voicePreferencesChanged, enableVoiceMicrophone;
  std::function<bool()> voiceMicrophoneMissing;
};

struct GameContentView {
  std::string notice;
  bool busy = false, hasUpdate = false, applyRequested = false;
};

struct ContentSettingsHooks {
  std::function<std::optional<GameContentView>()> view;  // nullopt where the game is not delivered
  std::function<int()> revision;
  std::function<void()> check, cancel, scheduleFullVerification, scheduleUpdate;
};

// What the pages control in addition to the stores, and what they remember between builds.
struct SettingsContext {
  ToolkitUI& toolkit;
  engine::Device& device;

  CameraSettingsHooks camera{};
  VoiceSettingsHooks voice{};
  ContentSettingsHooks content{};
  std::function<void()> openCombatRing{}, openHudEditor{};
  IPerformanceReporting* PerformanceReport = nullptr;

  bool clickMarkerExpanded = false;
  int performanceScenario = 0, benchmarkMarker = 0;
  std::string reportFailure{};
};

}  // namespace orvessa
