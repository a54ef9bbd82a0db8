#pragma once

#include <optional>
#include <string>

namespace orvessa {

// Notices a sound output that has stopped without a word, as that of a phone may after a call or a long hitch.
class OutputWatchdog {
 public:
  static constexpr double ResumeRestartSeconds = 2, OutputStallSeconds = 1.5, OutputRestartInterval = 10;
  static constexpr double LongFrameSeconds = 2, LongFrameGraceSeconds = 0.35, SettleSeconds = 1;

  struct Reading {
    double now = 0, mixerClock = 0;
    bool expected = true;     // the player would hear an output, so the mixer's clock should run
    double frameSeconds = 0;  // of the last frame, if that showed the world
  };

  // Once a frame while the app is in front. The reason for which the output is to be restarted now, if there is one.
  std::optional<std::string> Watch(const Reading& reading);
  void Pause(bool paused, double now);

 private:
  std::optional<std::string> Restart(std::string reason, double now);

  std::optional<double> backgroundSince, resumedAt, lastClock, stalledSince;
  double nextRestart = 0;
  bool restartAfterResume = false;
};

}  // namespace orvessa
