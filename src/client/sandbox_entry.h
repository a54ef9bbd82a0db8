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

// Sign-in to the servers inside the app. They start on first use and run until the app ends, so characters made there
// survive a sign-out. The typed host is left alone, and no account is saved.
class SandboxEntry {
 public:
  SandboxEntry(ClientState& client, SignIn& signIn);
  ~SandboxEntry();

  // Handles a typed sign-in whose login is the access word or, while the servers run, the login of their account; in
  // that case they check the typed password.
  bool TrySandboxSignIn();
  // Signs in as if the player had typed the access word.
  void Enter();
  // Whether the client's current session was opened here.
  bool IsVisited() const { return client.session && client.session == visit.lock(); }
  // After a lost connection, treats the client's new session as the same visit.
  void FollowReconnect(const GameSession& failed) {
    if (visit.lock().get() == &failed) visit = client.session;
  }
  // Runs a developer's command: "perf KEY VALUE" sets a flag, "mapteleport 0" makes taps on the map walk, "viewer"
  // leaves the world to inspect the content; any other goes to `tools`, then to the servers. Returns the answer, if
  // there is one. Throws ArgumentError for an unknown line, and InvalidOperationError outside the sandbox.
  std::string RunSandboxCommand(std::string_view line);
  // In the sandbox, a tap on the map teleports the player there, unless that is switched off. Returns false if it did
  // not.
  bool TryMapTeleport(int serverX, int serverY);
  // Null before the servers have started.
  SandboxServers* Servers() const { return servers.get(); }
  // Runs "devpack" and "devpack clear", and returns a report. While unset, these commands do not exist.
  std::function<std::string(bool clear)> devPacks;
  std::function<void()> openViewer;
  // Returns the answer to a command that it knows, else nullopt.
  std::function<std::optional<std::string>(std::span<const std::string_view> words)> tools;

 private:
  void SignInWith(Secret password);

  ClientState& client;
  SignIn& signIn;
  std::unique_ptr<SandboxServers> servers;
  std::weak_ptr<GameSession> visit;
};

}  // namespace orvessa
