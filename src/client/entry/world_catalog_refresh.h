#pragma once

#include <optional>

#include "client/entry/world_region_recovery.h"

namespace orvessa {

class ActorTemplates;
class ContentHost;
class WorldEntry;

// Recovers from a place for which the release has no map: looks for a newer release, and enters again with it.
class WorldCatalogRefresh final : public MainTasks {
 public:
  struct Helpers {
    ContentHost& host;
    ActorTemplates& templates;
    WorldRegionRecovery& recovery;
    WorldEntry& entry;
    const DisconnectFunction& disconnect;
  };

  WorldCatalogRefresh(ClientState& client, UiState& ui, const Helpers& helpers)
      : client(client), ui(ui), with(helpers) {}
  ~WorldCatalogRefresh() { StopTasks(); }

  // A release is never changed under an open world: a newer one then needs `exitWorld`.
  Task<> RefreshMissingWorldRegion(bool exitWorld);
  void Cancel();

 private:
  Task<bool> Refresh(CancelSource source);
  bool CanApply() const;
  void ShowFailure(std::string text);
  std::optional<CharacterSlot> SelectedSlot() const;

  ClientState& client;
  UiState& ui;
  const Helpers with;
  std::optional<CancelSource> request;
};

}  // namespace orvessa
