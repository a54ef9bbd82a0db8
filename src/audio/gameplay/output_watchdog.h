#pragma once

#include <optional>
#include <string>

namespace orvessa {

// Detects a sound output that has stopped without an error, as may happen on a phone after a call or a long hitch.
class OutputWatchdog {
 public:
  static constexpr double ResumeRestartSeconds = 2, OutputStallSeconds = 1.5, OutputRestartInterval = 10;
  static constexpr double LongFrameSeconds = 2, LongFrameGraceSeconds = 0.35, SettleSeconds = 1;

  struct Reading {
    double now = 0, mixerClock = 0;
    bool expected = true;     // the player would hear an output, so the mixer's clock should run
    double frameSeconds = 0;  // length of the last frame; 0 outside the world
  };

  // Call once a frame while the app is in front. Returns the reason if the output has to be restarted now.
  std::optional<std::string> Watch(const Reading& reading);
  void Pause(bool paused, double now);

 private:
  std::optional<std::string> Restart(std::string reason, double now);

  std::optional<double> backgroundSince, resumedAt, lastClock, stalledSince;
  double nextRestart = 0;
  bool restartAfterResume = false;
};

}  // namespace orvessa
