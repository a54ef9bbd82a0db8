#pragma once

#include <optional>

#include "measure/base.h"

namespace orvessa {

// Conditions that determine how much time loading may take. Process-wide, main thread:
// `LoadingSituation::Now().viewHoles = true`.
struct LoadingSituation {
  static LoadingSituation& Now();

  int backlog = 0;            // actor templates that load, or wait to
  bool lobby = false;         // the lobby shows its character
  bool entryScreen = false;   // the entry into the world is being prepared
  bool loadingBurst = false;  // the host opens a world
  bool viewHoles = false;     // a chunk is missing in the view, and the device is cool
  bool fillBurst = false;     // the first missing chunks after the entry are loaded at any cost
  bool stepByStep = false;    // for timing single steps: each budget allows one per frame
};

// The part of a frame that imports may use. It opens with the frame's first question.
class WorldImportBudget {
 public:
  static constexpr double SecondsPerFrame = 0.002, BacklogSecondsPerFrame = 0.006, FillBurstSecondsPerFrame = 0.012,
                          LoadingSecondsPerFrame = 0.014, LobbySecondsPerFrame = 0.03;

  bool ShouldDefer(int currentFrame, double now, double predictedSeconds);

 private:
  static double WindowSeconds();

  std::optional<int> frame;
  double opened = 0;
};

}  // namespace orvessa
