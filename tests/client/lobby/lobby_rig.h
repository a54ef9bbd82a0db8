/*
 * Puts a client into the lobby of an account on sandbox servers, for the lobby tests to build on.
 * Construction signs in and returns once the window is up and the panel ready; a test may sign in
 * again to begin another visit.
 */
#pragma once

#include "sandbox/sandbox_servers.h"
#include "support/client/client_rig.h"

namespace orvessa {

// A base class rather than a member, so that the servers are built before the client rig and
// destroyed after it.
struct LobbyServers {
  SandboxServers servers;
};

// The application in the lobby of the sandbox's account.
class LobbyRig : public LobbyServers, public ClientRig {
 public:
  explicit LobbyRig(SandboxOptions sandbox = {}, const RigOptions& options = {})
      : LobbyServers{SandboxServers(std::move(sandbox))}, ClientRig(options) {
    SignIn();
  }

  void SignIn() {
    client.session = std::make_shared<GameSession>(nullptr, client.clock);
    client.session->Login(servers.Host(), servers.Port(), servers.Login(), Secret(servers.Password())).Detach();
    Play("see .lobby-window");
    // The window can be seen before the panel takes input, so both are awaited.
    Until([&] { return panel.Ready(); });
    player.Frame();
  }

  // The name of a character's row.
  std::string RowOf(int index) const { return Concat("#lobby-character-", servers.Characters().at(index).objectId); }
  bool Enabled(std::string_view selector) const { return player.Get(selector)->IsEnabledInTree(); }
  void UntilPosed() {
    Until([&] { return !features.preview.Model().empty(); });
  }

  CharacterLobbyPanel& panel = features.lobby;
};

inline SandboxOptions AccountWith(std::vector<CharacterSlot> characters) {
  SandboxOptions options;
  options.accounts[0].characters = std::move(characters);
  return options;
}

}  // namespace orvessa
