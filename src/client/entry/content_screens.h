#pragma once

#include <optional>

#include "client/entry/world_region_recovery.h"
#include "host/world_host.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

class AssetGallery;

// What the sign-in screen and the lobby show when content is the reason that the player cannot go on. Each view keeps
// itself current.
class ContentScreens {
 public:
  ContentScreens(ClientState& client, ToolkitUI& toolkit, AssetGallery& host, const WorldHost& world,
                 WorldRegionRecovery& recovery, const DisconnectFunction& disconnect)
      : client(client), toolkit(toolkit), host(host), world(world), recovery(recovery), disconnect(disconnect) {}

  // The whole panel of a player who is in a world that did not load, with its ways out.
  void BuildWorldLoadFailure(const Ref<Element>& parent);

  // Stands in the place of the sign-in form while the maps are fetched.
  void BuildWorldPackDownload(const Ref<Element>& parent);

  // Shows itself while a failed start-up can be tried again.
  void BuildGameContentBootstrap(const Ref<Element>& parent);
  // Builds nothing unless a region was missing that a newer catalog may have.
  void BuildWorldCatalogRecovery(const Ref<Element>& parent, bool ready);

 private:
  void BuildStartupDownload(const Ref<Element>& parent);

  ClientState& client;
  ToolkitUI& toolkit;
  AssetGallery& host;
  const WorldHost& world;
  WorldRegionRecovery& recovery;
  const DisconnectFunction& disconnect;
  std::optional<float> startupFraction;  // from the first download of a start until that has ended
};

}  // namespace orvessa
