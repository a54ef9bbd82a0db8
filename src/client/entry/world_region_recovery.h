#pragma once

#include <exception>
#include <functional>
#include <optional>
#include <string_view>

#include "session/client_state.h"
#include "ui/ui_state.h"
#include "world/world_tile.h"

namespace orvessa {

// State of a world that could not be loaded, and the ways out of it.
class WorldRegionRecovery {
 public:
  WorldRegionRecovery(ClientState& client, UiState& ui) : client(client), ui(ui) {}

  // Set by the features that stream regions. A way out whose function is unset is not offered.
  std::function<Task<>()> retryWorldRegion;
  std::function<Task<>(bool exitWorld)> refreshMissingWorldRegion;

  // Cleans up after an exception that has escaped a preparation, which can no longer do so itself.
  void RecoverFaultedWorldLoad(std::string_view kind, const std::exception& error);
  // Remembers a region that the catalog lacks; any other error, or null, forgets it.
  void ObserveWorldRegionFailure(const std::exception* error);
  void ResetWorldRegionRecovery() { unavailableWorldRegion.reset(); }

  const std::optional<WorldRegionUnavailableError>& UnavailableWorldRegion() const { return unavailableWorldRegion; }

  // Keeps the old world in view instead of a loading screen, for as long as this preparation is in charge.
  void KeepWorldInView(const CancelSource& entry);
  void ReleaseWorldFromView(const CancelSource& entry);
  bool WorldRegionReuseVisible() const;

 private:
  ClientState& client;
  UiState& ui;
  std::optional<WorldRegionUnavailableError> unavailableWorldRegion;
  std::optional<CancelSource> worldReuseEntry;
};

}  // namespace orvessa
