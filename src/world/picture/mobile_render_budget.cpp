/*
 * Chooses the render scale and passes on the shadow and smoothing settings. Each frame Step reads
 * the renderer's timing, lets ResolutionSteps compare the smoothed time with a budget, and writes
 * the resulting scale. A fixed scale from the settings bypasses the steps, though the main
 * thread's time is still reported.
 */
#include "world/picture/mobile_render_budget.h"

#include <algorithm>

#include "engine/device/device.h"
#include "engine/render/display.h"
#include "engine/render/drawing.h"
#include "measure/game_performance.h"
#include "settings/graphics/game_graphics_settings.h"

namespace orvessa {
namespace {

using Settings = GameGraphicsSettings;

// The first sample is taken whole, later ones count for a twentieth: 10 followed by 20 gives 10.5.
double Smoothed(double before, double sample) {
  constexpr double Share = 0.05;
  return before <= 0 ? sample : before + (sample - before) * Share;
}

bool IsOrdinary(double delta) { return delta > 0 && delta <= ResolutionSteps::SpikeSeconds; }

}  // namespace

void ResolutionSteps::Observe(const Frame& frame) {
  if (!IsOrdinary(frame.delta)) return;
  gpuTimed |= frame.gpuSeconds.has_value();
  // Frame time counts only until the first GPU measurement. After that, a frame without a new one
  // feeds the average to itself, which leaves it unchanged.
  smoothed = Smoothed(smoothed, frame.gpuSeconds.value_or(gpuTimed ? smoothed : frame.delta));
  // At a rate of 60 the budget is 16.7 ms: above 20 ms counts as slow, below 18 ms as stable.
  // Anything between resets both timers.
  const double budget = 1 / (gpuTimed ? frame.gpuRate : frame.frameRate);
  slowFor = smoothed > SlowFactor * budget ? slowFor + frame.delta : 0;
  stableFor = smoothed < StableFactor * budget ? stableFor + frame.delta : 0;

  // Comes before the decision below, so that a step just taken back already blocks the next one.
  CheckLastStep(frame.now);
  // While `stepAt` is set the last step has not been judged, and no further one is taken.
  if (slowFor >= DownSeconds && level < frame.lastLevel && frame.now >= blockedUntil && !stepAt) {
    MoveTo(level + 1);
    beforeStep = smoothed;
    stepAt = frame.now;
    // Each step down doubles the wait before a step up, 10 s to 20, 40 and then 60, so that the
    // resolution does not swing back and forth. Restart keeps the longer wait.
    upSeconds = std::min(2 * upSeconds, MaximumUpSeconds);
  } else if (stableFor >= upSeconds && level > 0) {
    MoveTo(level - 1);
  }
}

// Takes the last step back if fewer pixels did not make frames faster.
void ResolutionSteps::CheckLastStep(double now) {
  if (!stepAt || now - *stepAt < StepCheckSeconds) return;
  stepAt.reset();
  // From 20 ms before the step, 18.4 ms or less is needed to keep it. Without GPU timing the step
  // stays unjudged.
  if (!gpuTimed || smoothed <= StepGain * beforeStep || level == 0) return;
  MoveTo(level - 1);
  blockedUntil = now + BlockSeconds;
  GamePerformance::Increment("Render.ResolutionStepUndone");
}

void ResolutionSteps::MoveTo(int next) {
  // Both timers restart, because time spent at the old resolution says nothing about the new one.
  level = next;
  slowFor = stableFor = 0;
}

MobileRenderBudget::MobileRenderBudget(Engine& engine)
    : engine(engine),
      backbuffer(engine.drawing),
      settingsChanged(Settings::Changed().Subscribe([this] { ApplyUserSettings(); })) {
  engine.drawing.statistics.measuresGpu = true;
  ApplyUserSettings();
}

MobileRenderBudget::~MobileRenderBudget() {
  engine.drawing.statistics.measuresGpu = false;
  // Resets the quality to its defaults except for anisotropy, which this class never writes.
  engine.drawing.quality = {.anisotropy = engine.drawing.quality.anisotropy};
}

void MobileRenderBudget::ApplyUserSettings() {
  Quality& quality = engine.drawing.quality;
  quality.samples = Settings::EffectiveMsaa() ? Msaa : 1;
  quality.shadowDistance = Settings::ShadowDistance();
  quality.shadowMap = Settings::ShadowmapResolution();
  engine.drawing.surroundings.sun.castsShadows = quality.shadowDistance > 0;
  const bool fixed = Settings::FixedRenderScale() > 0;
  // Changing between fixed and adaptive scale, in either direction, starts again at full
  // resolution; another fixed value does not.
  if (std::exchange(fixedScale, fixed) != fixed) steps.Restart();
  ApplySize();
}

void MobileRenderBudget::ApplySize() {
  const float whole = engine.device.facts.isPhone ? Scale(engine.display.Width(), engine.display.Height()) : 1;
  // A phone of 1080 x 2400 starts at 0.833; level 1 gives 0.75, and level 2 would give 0.667 but
  // is raised to 0.7.
  const float adapted = whole * ResolutionSteps::Levels[steps.Level()];
  engine.drawing.quality.renderScale =
      fixedScale ? std::clamp(Settings::FixedRenderScale(), MinimumFixedScale, 1.0f)
                 : std::clamp(adapted, Settings::LowTierGpu() ? LowTierMinimumScale : MinimumScale, 1.0f);
}

void MobileRenderBudget::Step() {
  const double delta = engine.frame.delta;
  const std::optional<double> gpuSeconds = SampleFrameTiming(delta);
  // Low-tier GPUs may go down to the last level, 0.72, others only to 0.8.
  const int lastLevel = int(ResolutionSteps::Levels.size()) - (Settings::LowTierGpu() ? 1 : 2);
  if (!fixedScale) steps.Observe({engine.frame.now, delta, gpuSeconds, Unthrottled(), FrameRate(), lastLevel});
  ApplySize();
  GamePerformance::Counter("Render.ResolutionLevel", steps.Level());
}

std::optional<double> MobileRenderBudget::SampleFrameTiming(double delta) {
  const Statistics& timed = engine.drawing.statistics;
  // The renderer's figures can stay the same for several frames; the start time ensures that each
  // measurement enters the averages once.
  if (std::exchange(lastTimingStart, timed.started) == timed.started) return {};
  if (const double busy = timed.mainThreadMs; IsOrdinary(delta) && busy > 0) {
    smoothedMainThread = Smoothed(smoothedMainThread, busy);
    if (observeMainThread) observeMainThread(smoothedMainThread, 1000 / Unthrottled(), delta);
  }
  return timed.gpuMs > 0 ? std::optional(timed.gpuMs / 1000) : std::nullopt;
}

void MobileRenderBudget::SetEdgeOptions(int antialiasing, bool sharpen) {
  postAntialiasing = std::clamp(antialiasing, 0, 2);
  engine.drawing.quality.smoothEdges = postAntialiasing > 0;
  engine.drawing.quality.sharpen = sharpen;
}

float MobileRenderBudget::Scale(int width, int height) {
  constexpr float ShorterSide = 900, LongerSide = 2000;
  if (width <= 0 || height <= 0) return 1;
  return std::min({1.0f, ShorterSide / float(std::min(width, height)), LongerSide / float(std::max(width, height))});
}

double MobileRenderBudget::FrameRate() const {
  constexpr int WithoutTarget = 30;
  // A target below 1 sets no usable rate, so the budget assumes 30.
  return engine.targetFrameRate >= 1 ? engine.targetFrameRate : WithoutTarget;
}

double MobileRenderBudget::Unthrottled() const {
  return Settings::UnthrottledFrameRate() > 0 ? Settings::UnthrottledFrameRate() : FrameRate();
}

}  // namespace orvessa
