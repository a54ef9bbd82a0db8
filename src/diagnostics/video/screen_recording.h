#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/device/screen_recorder.h"
#include "runtime/preferences.h"
#include "runtime/subscription.h"
#include "runtime/task.h"
#include "settings/base.h"

namespace engine {
class Engine;
}

namespace orvessa {

// One of the numbered settings in the video window. A stored number out of range is replaced by the nearest valid one.
struct VideoPreference {
  std::string_view key;
  int first, last;

  int operator()() const { return std::clamp(Prefs().GetInt(key, first), 0, last); }
  void Set(int choice) const {
    Prefs().Set(key, choice);
    Prefs().Save();
  }
};

// The player's settings for the device's screen recorder, and its last known state. On a device without a recorder,
// everything here is inactive. Main thread.
class ScreenRecording final : public MainTasks {
 public:
  using Phase = ScreenRecorder::Phase;
  using Outcome = ScreenRecorder::Outcome;

  static constexpr VideoPreference Resolution{"mobile.video.resolution", 1, 3};
  static constexpr VideoPreference FrameRate{"mobile.video.fps", 0, 1};  // 1: 60
  static constexpr VideoPreference Quality{"mobile.video.quality", 1, 2};
  static constexpr VideoPreference Codec{"mobile.video.codec", 0, 1};  // 1: H.265
  static constexpr VideoPreference Audio{"mobile.video.audio", 1, 2};
  static constexpr VideoPreference Parts{"mobile.video.parts", 2, 3};

  struct Status {
    Phase phase = Phase::Idle;
    Outcome result = Outcome::None;  // stays until it is acknowledged
    std::int64_t elapsedMilliseconds = 0, bytes = 0;
    int parts = 0;
    std::string error, note, details, lastName;

    bool Busy() const { return phase != Phase::Idle; }
    bool Capturing() const { return phase == Phase::Recording || phase == Phase::Paused; }
  };

  struct Size {
    int width, height;
    bool operator==(const Size&) const = default;
  };

  explicit ScreenRecording(Engine& engine) : engine(engine) {}
  ~ScreenRecording() { StopTasks(); }

  bool Supported() const;
  // Queries the recorder at most four times a second, and not at all if nothing can have changed. `force` queries it at
  // once.
  const Status& Poll(bool force);
  // Increases when the phase, the outcome or the number of parts has changed.
  std::int64_t Revision();

  // Returns the reason if the recording cannot start, else an empty text. With sound, the microphone may have to be
  // requested first; later failures are passed to `startFailed`.
  std::string Start();
  std::function<void(std::string)> startFailed;
  void Stop();
  void Acknowledge();
  bool OpenLast();
  // Returns nullopt if the free space cannot be read.
  std::optional<std::int64_t> FreeBytes();
  // Returns true once after the player has requested the window from outside the game.
  bool TakeOpenWindowRequest() { return std::exchange(openWindowRequested, false); }

  // ---- Results of the current settings
  Size VideoSize(int resolution) const;
  double BitsPerSecond() const;

  static std::string Clock(std::int64_t milliseconds);
  static std::string SizeText(double bytes);

 private:
  Task<> AskForMicrophone();
  std::string Launch();
  void WatchApplication();

  Engine& engine;
  Status cached;
  std::optional<double> polledAt;
  bool maybeBusy = false, openWindowRequested = false;
  std::int64_t revision = 0;
  std::vector<Subscription> watches;  // created at the first start
};

}  // namespace orvessa
