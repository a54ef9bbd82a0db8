#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>

#include "runtime/crypto.h"
#include "session/client_state.h"

namespace orvessa {

class SandboxServers;
class SignIn;

// The door to the servers inside the app. They start when they are first asked for and stay until the app ends, so
// characters made there are still there after a sign-out. The typed host is left alone, and no account is saved.
class SandboxEntry {
 public:
  SandboxEntry(ClientState& client, SignIn& signIn);
  ~SandboxEntry();

  // Takes a typed sign-in whose login is the access word; and, while the servers run, one with the login of their
  // account, whose typed password they then judge.
  bool TrySandboxSignIn();
  // As if the player had typed the access word.
  void Enter();
  // Whether the client's session is one that came in through this door.
  bool IsVisited() const { return client.session && client.session == visit.lock(); }
  // After a lost connection the visit goes on with the client's new session.
  void FollowReconnect(const GameSession& failed) {
    if (visit.lock().get() == &failed) visit = client.session;
  }
  // A developer's command: "perf KEY VALUE" sets a flag, "mapteleport 0" makes taps on the map walk, "viewer" leaves
  // the world for a look at the content; then come `tools`, and the servers' own. Gives the answer, if it has one.
  // ArgumentError for a line that is not understood, InvalidOperationError outside the sandbox.
  std::string RunSandboxCommand(std::string_view line);
  // In the sandbox a tap on the map puts the player there, unless that is switched off. False when it has not.
  bool TryMapTeleport(int serverX, int serverY);
  // None before they have started.
  SandboxServers* Servers() const { return servers.get(); }
  // For "devpack" and "devpack clear": gives its report. Unset, these are no commands.
  std::function<std::string(bool clear)> devPacks;
  std::function<void()> openViewer;
  // Gives the answer to a command of its own.
  std::function<std::optional<std::string>(std::span<const std::string_view> words)> tools;

 private:
  void SignInWith(Secret password);

  ClientState& client;
  SignIn& signIn;
  std::unique_ptr<SandboxServers> servers;
  std::weak_ptr<GameSession> visit;
};

}  // namespace orvessa
