#pragma once

#include <array>
#include <cstdint>
#include <string>

namespace engine {

/// Records the screen to video files.
class ScreenRecorder {
 public:
  enum class Phase { Idle, Asking, Starting, Recording, Paused, Saving };
  enum class Outcome { None, Saved, Denied, Failed };
  using Texts = std::array<std::string, 11>;

  virtual ~ScreenRecorder() = default;

  /// `shortSide` 0: that of the screen. `quality` 0 to 2. `audio` 0 none, 1 the app's, 2 with the microphone.
  /// `partMinutes` 0: one file. False while a recording runs.
  virtual bool Start(int shortSide, int framesPerSecond, int quality, bool hevc, int audio, int partMinutes) = 0;
  virtual void Stop() = 0;
  /// Stops and saves before it returns, for when the app quits.
  virtual void StopNow() = 0;
  /// Clears the result.
  virtual void Acknowledge() = 0;
  virtual bool OpenLast() = 0;

  virtual Phase State() = 0;
  virtual Outcome Result() = 0;
  virtual std::int64_t ElapsedMs() = 0;
  virtual std::int64_t Bytes() = 0;
  virtual int Parts() = 0;
  virtual std::int64_t FreeBytes() = 0;
  virtual std::string Error() = 0;
  virtual std::string Note() = 0;
  virtual std::string Details() = 0;
  virtual std::string LastName() = 0;

  /// Sets the texts of its notifications.
  virtual void SetTexts(const Texts& texts) = 0;
  /// True once after the player has asked, from outside the app, to see the recordings.
  virtual bool TakeOpenRequest() = 0;
};

}  // namespace engine
