/*
 * Turns stage reports into the single number the client state holds for the bar. BeginLoad starts
 * the number again at 0, the report calls raise it and CompleteLoad sets it to 1. HandOff followed
 * by ContinueLoad lets a second task carry on the same run.
 */
#include "client/entry/load_reporter.h"

namespace orvessa {

void LoadReporter::BeginLoad(LoadingPlan plan) {
  loadProgress.Begin(plan, client.clock.Now());
  client.worldLoadProgress = 0;
}

void LoadReporter::HandOff() { loadProgress.HandOff(client.clock.Now()); }

void LoadReporter::ContinueLoad(LoadingPlan plan) {
  // The bar keeps its place only if the plan is the same and the gap is short enough; otherwise
  // this starts again at 0.
  loadProgress.Continue(plan, client.clock.Now(), LoadContinueSeconds);
  client.worldLoadProgress = loadProgress.Value();
}

void LoadReporter::ReportLoad(LoadingStage stage, float local) {
  client.worldLoadProgress = loadProgress.Report(stage, local, client.clock.Now());
}

void LoadReporter::ReportContentLoad(const std::optional<GameUpdateProgress>& startup) {
  // With no startup progress the number stays, but the stage counts as begun, so the shown bar may
  // creep towards its end.
  if (!startup) return ReportLoad(LoadingStage::Content, 0);
  constexpr int StagesBeforeActive = int(GameUpdateStage::Active);
  ReportLoad(LoadingStage::Content,
             LoadingProgress::ContentFraction(int(startup->stage), StagesBeforeActive, startup->readyBytes,
                                              startup->totalBytes, startup->readyFiles, startup->totalFiles));
}

void LoadReporter::CompleteLoad() { client.worldLoadProgress = loadProgress.Complete(client.clock.Now()); }

}  // namespace orvessa
