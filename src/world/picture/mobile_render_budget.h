#pragma once

#include <array>
#include <functional>
#include <optional>

#include "engine/engine.h"
#include "settings/base.h"
#include "world/picture/backbuffer_load_discard.h"

namespace orvessa {

// Lowers the resolution in steps while frames take too long, and raises it again, each time later.
class ResolutionSteps {
 public:
  static constexpr std::array Levels{1.0f, 0.9f, 0.8f, 0.72f};
  static constexpr double SlowFactor = 1.2, StableFactor = 1.08, StepGain = 0.92, SpikeSeconds = 0.25;
  static constexpr double DownSeconds = 2, MaximumUpSeconds = 60, StepCheckSeconds = 3, BlockSeconds = 90;

  struct Frame {
    double now, delta;
    std::optional<double> gpuSeconds;  // set when there is a new measurement
    double gpuRate, frameRate;         // targets for the GPU's time and for the whole frame's
    int lastLevel;
  };

  void Observe(const Frame& frame);
  void Restart() { MoveTo(0); }
  int Level() const { return level; }

 private:
  void MoveTo(int next);
  void CheckLastStep(double now);

  int level = 0;
  double smoothed = 0, slowFor = 0, stableFor = 0, upSeconds = 10, beforeStep = 0, blockedUntil = 0;
  std::optional<double> stepAt;  // time of the last step down, until its gain has been checked
  bool gpuTimed = false;
};

// Keeps the renderer's resolution, smoothing and shadows in step with the graphics settings.
class MobileRenderBudget {
 public:
  static constexpr float MinimumScale = 0.7f, LowTierMinimumScale = 0.6f, MinimumFixedScale = 0.5f;
  static constexpr int Msaa = 2;

  explicit MobileRenderBudget(Engine& engine);
  ~MobileRenderBudget();

  // Once a frame.
  void Step();
  // For developers. `antialiasing`: 0 is off, higher values smooth edges; `sharpen` compensates for a low resolution.
  void SetEdgeOptions(int antialiasing, bool sharpen);
  int PostAntialiasing() const { return postAntialiasing; }

  // Limits the picture to 900 x 2000 pixels; a phone needs no more.
  static float Scale(int width, int height);

  // Called with the milliseconds that the main thread works and may work in a frame, and that frame's seconds.
  // Optional.
  std::function<void(double smoothedMs, double budgetMs, double seconds)> observeMainThread;

 private:
  void ApplyUserSettings();
  void ApplySize();
  std::optional<double> SampleFrameTiming(double delta);
  double FrameRate() const;
  double Unthrottled() const;

  Engine& engine;
  BackbufferLoadDiscard backbuffer;
  ResolutionSteps steps;
  bool fixedScale = false;
  int postAntialiasing = 0;
  std::int64_t lastTimingStart = 0;
  double smoothedMainThread = 0;
  Subscription settingsChanged;
};

}  // namespace orvessa
