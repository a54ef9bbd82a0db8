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
// run on workers. All functions can be called from any thread and do not block. While nobody is in the world the
// servers are idle.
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

  // Closes all ports and connections for good. The clock is not used afterwards.
  void Stop();

  static std::string Host() { return "127.0.0.1"; }
  // Port of the login server. The ports of a road are opened by the first call.
  int Port(SandboxRoad road = SandboxRoad::Direct) const;
  // Port of the voice server, or 0 until a player has requested voice.
  int VoicePort() const;
  // Options for a client to reach Host() and Port(road) on that road, with the servers' clock.
  TransportOptions Transport(SandboxRoad road = SandboxRoad::Direct) const;

  // All three concern the first account.
  std::string Login() const;
  std::string Password() const;
  std::vector<CharacterSlot> Characters() const;

  // Plans a fault for the next `times` clients that reach the step. Replaces an earlier fault there.
  void Fail(SandboxStep step, SandboxFault fault, int times = 1);
  // Removes all faults, and resumes silenced connections.
  void Resume();
  // Returns how often clients have reached the step.
  int Reached(SandboxStep step) const;
  // `intercept` sees each request to the world first, on a worker and under the servers' lock. If it returns true, the
  // world does not receive the request.
  void Intercept(std::function<bool(ByteSpan)> intercept);
  // Sets the text that login tunnels send the player before the greeting. Empty: none.
  void SetLoginNotice(std::string text);
  void SetWorlds(std::vector<SandboxWorld> worlds);

  // These affect everybody whom the game server has admitted, in the lobby or in the world.
  void CutConnections();
  void SilenceConnections();  // until Resume
  void Kick(int reason = 7);  // 7: the account is used elsewhere
  void CloseConnections();    // with the server's farewell
  void Send(const Bytes& packet);

  // Runs a line like "teleport 82550 148200" or "give 57 1000" for the player who has been in the world longest. Throws
  // ArgumentError for an invalid line; its text lists the commands.
  void RunCommand(std::string_view line);

  int Connections() const;  // to both servers
  int PlayersInWorld() const;

 private:
  const std::shared_ptr<sandbox::Realm> realm;
  const std::shared_ptr<sandbox::Doors> doors;
};

}  // namespace orvessa
