#pragma once

#include <functional>
#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "sandbox/sandbox_fault.h"
#include "sandbox/sandbox_options.h"
#include "session/transport.h"

namespace orvessa {

namespace sandbox {
class Doors;
struct Realm;
}  // namespace sandbox

enum class SandboxRoad { Direct, Tunnelled };

// A login server and a game server on loopback, for offline play and for tests. They listen from construction on and
// work on workers; no call waits for them, and any thread may call. While nobody is in the world they do nothing.
//
//   SandboxServers servers;
//   ReconnectRoute route = co_await OpenRoute(servers.Transport(road), servers.Host(), servers.Port(road));
//   session->Login(route.host, route.port, servers.Login(), Secret(servers.Password()));
class SandboxServers {
 public:
  static constexpr int Always = std::numeric_limits<int>::max();

  explicit SandboxServers(SandboxOptions options = {});
  SandboxServers(const SandboxServers&) = delete;
  SandboxServers& operator=(const SandboxServers&) = delete;
  ~SandboxServers();

  // Closes all ports and connections for good. The clock is not touched afterwards.
  void Stop();

  static std::string Host() { return "127.0.0.1"; }
  // Of the login server. A road's ports are opened when it is first asked for.
  int Port(SandboxRoad road = SandboxRoad::Direct) const;
  // Of the voice server, from the moment at which a player has asked for it; else 0.
  int VoicePort() const;
  // With these a client takes that road to Host() and Port(road), on the servers' clock.
  TransportOptions Transport(SandboxRoad road = SandboxRoad::Direct) const;

  // Of the first account.
  std::string Login() const;
  std::string Password() const;
  std::vector<CharacterSlot> Characters() const;

  // For the next `times` clients that reach the step, in place of an earlier fault there.
  void Fail(SandboxStep step, SandboxFault fault, int times = 1);
  // Forgets all faults, and lets silenced connections go on.
  void Resume();
  // How often clients have reached the step.
  int Reached(SandboxStep step) const;
  // Sees each request to the world first, on a worker and under the servers' lock. True: the world never hears of it.
  void Intercept(std::function<bool(ByteSpan)> intercept);
  // What login tunnels tell the player before the greeting. Empty: nothing.
  void SetLoginNotice(std::string text);
  void SetWorlds(std::vector<SandboxWorld> worlds);

  // These concern everybody whom the game server has admitted, in the lobby or in the world.
  void CutConnections();
  void SilenceConnections();  // until Resume
  void Kick(int reason = 7);  // 7: the account is used elsewhere
  void CloseConnections();    // with the server's farewell
  void Send(const Bytes& packet);

  // "teleport 82550 148200", "give 57 1000": for the player who has been in the world longest. ArgumentError for a line
  // that is not understood; its text lists the commands.
  void RunCommand(std::string_view line);

  int Connections() const;  // to both servers
  int PlayersInWorld() const;

 private:
  const std::shared_ptr<sandbox::Realm> realm;
  const std::shared_ptr<sandbox::Doors> doors;
};

}  // namespace orvessa
