/*
 * Maps the progress of separate stages onto one scale from 0 to 1, and smooths that number for
 * display. LoadingProgress holds the reported value and the end of the furthest stage reached.
 * LoadingGlide reads both on each tick and moves its own shown value, which starts again at 0 when
 * the generation changes.
 */
#include "client/entry/loading_progress.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace orvessa {
namespace {

constexpr double LongestGlideStep = 0.1;
// Shares of the bar per second; CatchUpRate and CreepRate are shares of what remains.
constexpr float SlowestCatchUp = 0.02f, CatchUpRate = 5, CreepRate = 0.012f;
constexpr float CreepBeyondStage = 0.06f;

// NaN is handled first because clamp would pass it through.
float Unit(float value) { return std::isnan(value) ? 0 : std::clamp(value, 0.0f, 1.0f); }

}  // namespace

void LoadingProgress::Begin(LoadingPlan newPlan, double now) {
  value = stageEnd = 0;
  completed = handedOff = false;
  lastActivity = now;
  ++generation;
  plan = newPlan;
}

void LoadingProgress::HandOff(double now) {
  if (completed) return;
  lastActivity = now;
  handedOff = true;
}

bool LoadingProgress::Continue(LoadingPlan newPlan, double now, double maxGap) {
  // A run resumes only after HandOff, so a task that skipped it gets a new generation.
  if (!handedOff || newPlan != plan || completed || now - lastActivity > maxGap) {
    Begin(newPlan, now);
    return false;
  }
  handedOff = false;
  lastActivity = now;
  return true;
}

float LoadingProgress::Report(LoadingStage stage, float local, double now) {
  if (completed) return value;
  lastActivity = now;
  const float start = StageStart(stage), weight = Weights(plan)[int(stage)];
  // Example: in the Entry plan, World at 0.5 gives 0.08 + 0.12 + 0.58 * 0.5 = 0.49, and stageEnd
  // becomes 0.78. A late report from an earlier stage changes neither number.
  value = std::max(value, Unit(start + weight * Unit(local)));
  stageEnd = std::max(stageEnd, Unit(start + weight));
  return value;
}

float LoadingProgress::Complete(double now) {
  completed = true;
  lastActivity = now;
  return value = stageEnd = 1;
}

float LoadingProgress::StageStart(LoadingStage stage) const {
  const StageWeights& weights = Weights(plan);
  return std::accumulate(weights.begin(), weights.begin() + int(stage), 0.0f);
}

const LoadingProgress::StageWeights& LoadingProgress::Weights(LoadingPlan plan) {
  return plan == LoadingPlan::Region ? RegionWeights : EntryWeights;
}

float LoadingProgress::DownloadFraction(std::int64_t readyBytes, std::int64_t totalBytes, int readyFiles,
                                        int totalFiles) {
  if (totalBytes > 0) return Unit(float(double(readyBytes) / double(totalBytes)));
  return totalFiles > 0 ? Unit(float(readyFiles) / float(totalFiles)) : 0;
}

float LoadingProgress::ContentFraction(int stageIndex, int stageCount, std::int64_t readyBytes, std::int64_t totalBytes,
                                       int readyFiles, int totalFiles) {
  if (stageCount < 1) return 0;
  const float within = DownloadFraction(readyBytes, totalBytes, readyFiles, totalFiles);
  // Each stage gets an equal share: index 1 of 4 with half of the bytes ready gives (0.5 + 1) / 4
  // = 0.375.
  return Unit((within + float(std::max(0, stageIndex))) / float(stageCount));
}

float LoadingGlide::Glide(const LoadingProgress& progress, float target, double seconds) {
  if (std::exchange(loadingShownGeneration, progress.Generation()) != progress.Generation()) loadingShown = 0;
  // A long frame counts as 0.1 s at most, so the bar doesn't jump after a stall.
  const float step = float(std::clamp(seconds, 0.0, LongestGlideStep));
  target = std::clamp(target, 0.0f, Highest);
  if (loadingShown < target) {
    // The speed is proportional to the distance: from 0 towards 0.5, a step of 0.1 s moves 0.25.
    // The minimum speed lets the bar arrive instead of slowing down endlessly.
    const float move = std::max(step * SlowestCatchUp, step * CatchUpRate * (target - loadingShown));
    return loadingShown = std::min(target, loadingShown + move);
  }
  // Having caught up, the bar creeps to the end of the current stage, or 0.06 past the target if
  // that stage is already finished. The outer max keeps it from moving back when the cap lies
  // below what is shown.
  const float cap = std::min(Highest, target < progress.StageEnd() ? progress.StageEnd() : target + CreepBeyondStage);
  return loadingShown = std::max(loadingShown, std::min(cap, loadingShown + step * CreepRate * (1 - loadingShown)));
}

}  // namespace orvessa
