#pragma once

#include <string>

#include "client/entry/load_reporter.h"
#include "host/world_host.h"
#include "ui/ui_state.h"

namespace orvessa {

// Fetches the files that a place and a body need, and shows how far that is. Without game delivery there are none.
class EntryFiles final : public MainTasks {
 public:
  EntryFiles(ClientState& client, UiState& ui, WorldHost& world, LoadReporter& load)
      : client(client), ui(ui), world(world), load(load) {}
  ~EntryFiles() { StopTasks(); }

  // For the preparation that is in charge; any other gets a CancelledError. The model may be empty.
  Task<> EnsureEntryFiles(Vec3 destination, std::string model, CancelSource entry);
  // A preparation of its own, before the server hears of the choice. It hands its progress over.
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
