/*
 * Passes load progress through one LoadingProgress and copies the result into the client state,
 * which it holds by reference and which must outlive it.
 */
#pragma once

#include <optional>

#include "client/entry/loading_progress.h"
#include "content/game_update_progress.h"
#include "session/client_state.h"

namespace orvessa {

// Collects the progress of whatever prepares a world, and keeps ClientState::worldLoadProgress.
class LoadReporter {
 public:
  // The longest time since the last activity after which ContinueLoad still resumes a handed-off
  // load.
  static constexpr double LoadContinueSeconds = 60;

  explicit LoadReporter(ClientState& client) : client(client) {}

  void BeginLoad(LoadingPlan plan);
  void HandOff();
  void ContinueLoad(LoadingPlan plan);
  void ReportLoad(LoadingStage stage, float local);
  void ReportContentLoad(const std::optional<GameUpdateProgress>& startup);
  void CompleteLoad();

  const LoadingProgress& Progress() const { return loadProgress; }

 private:
  ClientState& client;
  LoadingProgress loadProgress;
};

}  // namespace orvessa
