#pragma once

#include <string>

#include "client/entry/load_reporter.h"
#include "host/world_host.h"
#include "ui/ui_state.h"

namespace orvessa {

// Fetches the files that a place and a body need, and reports the progress. Without game delivery there is nothing to
// fetch.
class EntryFiles final : public MainTasks {
 public:
  EntryFiles(ClientState& client, UiState& ui, WorldHost& world, LoadReporter& load)
      : client(client), ui(ui), world(world), load(load) {}
  ~EntryFiles() { StopTasks(); }

  // `entry` must be the preparation in charge; any other gets a CancelledError. The model may be empty.
  Task<> EnsureEntryFiles(Vec3 destination, std::string model, CancelSource entry);
  // Runs as a preparation of its own, before the choice is sent to the server. The next preparation continues its
  // progress.
  Task<> PrepareLobbyEntryFiles(Vec3 destination, std::string model);

 private:
  void ShowProgress(const GameUpdateProgress& progress);

  ClientState& client;
  UiState& ui;
  WorldHost& world;
  LoadReporter& load;
  std::optional<GameUpdateStage> loggedStage;
};

}  // namespace orvessa
