#pragma once

#include "client/entry/world_region_recovery.h"
#include "host/world_host.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

class ContentHost;

// Views of the sign-in screen and the lobby for when missing content keeps the player from going on. Each view updates
// itself.
class ContentScreens {
 public:
  ContentScreens(ClientState& client, ToolkitUI& toolkit, ContentHost& host, const WorldHost& world,
                 WorldRegionRecovery& recovery, const DisconnectFunction& disconnect)
      : client(client), toolkit(toolkit), host(host), world(world), recovery(recovery), disconnect(disconnect) {}

  // Builds the whole panel for a player in a world that failed to load, with the ways out.
  void BuildWorldLoadFailure(const Ref<Element>& parent);

  // Replaces the sign-in form while the maps are fetched.
  void BuildWorldPackDownload(const Ref<Element>& parent);

  // Builds a retry button that shows itself while a failed start-up can be tried again.
  void BuildGameContentBootstrap(const Ref<Element>& parent);
  // Builds nothing unless the world's region was missing and a newer catalog may have it.
  void BuildWorldCatalogRecovery(const Ref<Element>& parent, bool ready);

 private:
  ClientState& client;
  ToolkitUI& toolkit;
  ContentHost& host;
  const WorldHost& world;
  WorldRegionRecovery& recovery;
  const DisconnectFunction& disconnect;
};

}  // namespace orvessa
