#pragma once

#include <gmock/gmock.h>

#include "support/client/open_world.h"
#include "support/client/signing_in.h"

namespace orvessa {

struct EntrySurroundings {
  SandboxServers servers{{.inhabitants = 0}};
  OpenWorld world;
};

// The application in the lobby. Its world is an OpenWorld, unless the host's own one is asked for.
class EntryRig : public EntrySurroundings, public ClientRig {
 public:
  enum class Host { Open, Own };

  explicit EntryRig(RigOptions options = {}, Host host = Host::Open)
      : ClientRig((options.world = host == Host::Open ? &world : nullptr, options)) {
    SignInTo(*this, servers);
  }

  void PressEnter() { Play("tap .lobby-enter"); }
  void HoldOnLoadingScreen() {
    world.held = true;
    PressEnter();
    Until([&] { return world.preparing && Sees("#world-load-fill"); });
  }
  // Enters the world, and waits until the last of the server's first packets, the purse, has been applied.
  void Enter() {
    PressEnter();
    Until([&] { return client.InWorld() && client.stores.inventorySkills.Ostra() > 0; });
  }
  void AwaitSignInScreen() {
    Until([&] { return !client.busy && Sees("#auth-login"); });
  }
  void OpenExitWindow() { Play("tap #hud-global-menu\n tap #hud-exit\n see #exit-game-window"); }
  bool Enabled(std::string_view selector) const { return player.Get(selector)->IsEnabledInTree(); }
};

}  // namespace orvessa
