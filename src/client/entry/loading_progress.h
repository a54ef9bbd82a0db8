#pragma once

#include <array>
#include <cstdint>

namespace orvessa {

enum class LoadingStage { Content, Files, World, Character, Bodies, Server };
enum class LoadingPlan { Entry, Region };

// Progress of uneven work as one number from 0 to 1: each stage of a plan covers its share of the scale.
class LoadingProgress {
 public:
  using StageWeights = std::array<float, 6>;
  static constexpr StageWeights EntryWeights{0.08f, 0.12f, 0.58f, 0.16f, 0.03f, 0.03f};
  static constexpr StageWeights RegionWeights{0, 0.12f, 0.83f, 0, 0, 0.05f};

  // Starts a new generation of the progress at 0.
  void Begin(LoadingPlan plan, double now);
  // Lets another task continue this generation.
  void HandOff(double now);
  // Returns true if it continues the generation that was handed off, false if it has begun a new one.
  bool Continue(LoadingPlan plan, double now, double maxGap);
  // `local` is the progress within the stage, from 0 to 1. Within a generation the value never decreases.
  float Report(LoadingStage stage, float local, double now);
  float Complete(double now);

  float Value() const { return value; }
  // Returns the end of the furthest stage that has reported.
  float StageEnd() const { return stageEnd; }
  int Generation() const { return generation; }
  LoadingPlan Plan() const { return plan; }
  bool Completed() const { return completed; }

  float StageStart(LoadingStage stage) const;
  static const StageWeights& Weights(LoadingPlan plan);
  // Counts bytes if their total is known, else files.
  static float DownloadFraction(std::int64_t readyBytes, std::int64_t totalBytes, int readyFiles, int totalFiles);
  static float ContentFraction(int stageIndex, int stageCount, std::int64_t readyBytes, std::int64_t totalBytes,
                               int readyFiles, int totalFiles);

 private:
  float value = 0, stageEnd = 0;
  double lastActivity = 0;
  int generation = 0;
  LoadingPlan plan = LoadingPlan::Entry;
  bool handedOff = false, completed = false;
};

// The value that the bar shows: it glides towards the progress and creeps on while nothing is reported, but is never
// full.
class LoadingGlide {
 public:
  static constexpr float Highest = 0.995f;

  float Glide(const LoadingProgress& progress, float target, double seconds);

 private:
  float loadingShown = 0;
  int loadingShownGeneration = -1;
};

}  // namespace orvessa
