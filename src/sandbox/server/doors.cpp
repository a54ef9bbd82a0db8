/*
 * Opens a pair of listeners per road on demand and runs an accept loop for each. Open starts the
 * loops, Welcome turns each accepted stream into a visit that runs on its own, and Close ends the
 * loops by closing their listeners.
 */
#include "sandbox/server/doors.h"

#include "protocol/development_keys.h"
#include "runtime/text_numbers.h"
#include "runtime/tls_identity.h"
#include "sandbox/server/game_visit.h"
#include "sandbox/server/login_visit.h"

namespace orvessa::sandbox {

Ports Doors::Open(SandboxRoad road) {
  std::lock_guard lock(gate);
  // Checked before closed, so a road that is already open keeps its ports after Close.
  if (ports.contains(road)) return ports[road];
  if (closed) throw DisposedError("SandboxServers");
  // Both listeners must exist before the login loop starts, because login visits are given the
  // game port.
  const std::shared_ptr<Listener> login = Listen(road), game = Listen(road);
  Welcome<LoginVisit>(login, road, game->Port()).Detach();
  Welcome<GameVisit>(game, road).Detach();
  return ports[road] = {login->Port(), game->Port()};
}

void Doors::Close() {
  std::lock_guard lock(gate);
  closed = true;
  for (const auto& listener : std::exchange(listeners, {})) listener->Close();
}

std::shared_ptr<Listener> Doors::Listen(SandboxRoad road) {
  if (road == SandboxRoad::Direct) return listeners.emplace_back(std::make_shared<Listener>());
  const std::string pem = Concat(DevelopmentKeys::ServerCertificate(), DevelopmentKeys::ServerKey());
  return listeners.emplace_back(std::make_shared<Listener>(TlsIdentity::FromPem(pem)));
}

template <class Kind, class... Extra>
Task<> Doors::Welcome(std::shared_ptr<Listener> listener, SandboxRoad road, Extra... extra) {
  try {
    while (true) {
      std::shared_ptr<Stream> stream = co_await listener->Accept({});
      // Run is detached, so the loop can accept the next connection while this visit is still
      // going on.
      std::make_shared<Kind>(realm, std::move(stream), road, extra...)->Run().Detach();
    }
  } catch (const DisposedError&) {
    // The listener has been closed.
  }
}

}  // namespace orvessa::sandbox
