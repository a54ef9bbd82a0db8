#pragma once

#include <array>
#include <cstdint>

namespace orvessa {

enum class LoadingStage { Content, Files, World, Character, Bodies, Server };
enum class LoadingPlan { Entry, Region };

// One number from 0 to 1 for work that is uneven: each stage of a plan covers its share of the scale.
class LoadingProgress {
 public:
  using StageWeights = std::array<float, 6>;
  static constexpr StageWeights EntryWeights{0.08f, 0.12f, 0.58f, 0.16f, 0.03f, 0.03f};
  static constexpr StageWeights RegionWeights{0, 0.12f, 0.83f, 0, 0, 0.05f};

  // Starts a new generation at 0.
  void Begin(LoadingPlan plan, double now);
  // Somebody else may go on with this generation.
  void HandOff(double now);
  // True: it goes on from the hand-over. False: a new generation has begun.
  bool Continue(LoadingPlan plan, double now, double maxGap);
  // `local` is how far that stage is. Within a generation the value never goes back.
  float Report(LoadingStage stage, float local, double now);
  float Complete(double now);

  float Value() const { return value; }
  // The end of the furthest stage that has reported.
  float StageEnd() const { return stageEnd; }
  int Generation() const { return generation; }
  LoadingPlan Plan() const { return plan; }
  bool Completed() const { return completed; }

  float StageStart(LoadingStage stage) const;
  static const StageWeights& Weights(LoadingPlan plan);
  // By bytes where their total is known, else by files.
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

// What the bar shows: it glides after the progress and creeps on while nothing is reported, but is never full.
class LoadingGlide {
 public:
  static constexpr float Highest = 0.995f;

  float Glide(const LoadingProgress& progress, float target, double seconds);

 private:
  float loadingShown = 0;
  int loadingShownGeneration = -1;
};

}  // namespace orvessa
