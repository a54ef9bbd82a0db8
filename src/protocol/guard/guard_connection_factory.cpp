/*
 * Opens the login tunnel and the game tunnel, each as a TLS connection on which a guard stream
 * then performs its own opening. Login must come first, because the game opening carries a ticket
 * taken from the login tunnel. The mutex guards both tunnel pointers and the disposed flag, which
 * Open and Dispose use to agree on who closes a tunnel.
 */
#include "protocol/guard/guard_connection_factory.h"

#include "runtime/crypto.h"
#include "runtime/numbers.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"
#include "runtime/tls.h"

namespace orvessa {

GuardEndpoint::GuardEndpoint(std::string host, int port, std::string serverName, std::string serverId)
    : host(host), port(port), serverName(serverName), serverId(serverId) {
  // The checks read the parameters, not the members, so the members must be copies: moving the
  // strings into them would leave empty parameters here.
  if (host.empty() || port < 1 || port > 65535 || serverName.empty() || serverId.empty() ||
      Length16(serverId) > GuardStream::MaxIdLength) {
    throw ArgumentError("Guard endpoint required");
  }
}

std::shared_ptr<GuardConnectionFactory> GuardConnectionFactory::Create(const GuardProfile& profile) {
  // Without a root, TLS would trust all roots of the system.
  if (profile.root.empty()) throw DataError("Guard trust anchor absent");
  if (Hex(Sha256::Of(profile.root)) != profile.rootHash) throw DataError("Guard trust anchor differs from its hash");
  // The lambda keeps its own copy of the root, so the factory may outlive the profile.
  const auto connect = [root = profile.root](GuardEndpoint endpoint, CancelToken token) {
    return ConnectTls(endpoint.host, endpoint.port, {.serverName = endpoint.serverName, .onlyRoots = {root}}, token);
  };
  return std::make_shared<GuardConnectionFactory>(
      GuardEndpoint(profile.host, profile.loginPort, profile.host, profile.serverId),
      GuardEndpoint(profile.host, profile.gamePort, profile.host, profile.serverId), connect);
}

GuardConnectionFactory::GuardConnectionFactory(GuardEndpoint login, GuardEndpoint game, Connector connectVerifiedTLS)
    : loginEndpoint(std::move(login)),
      gameEndpoint(std::move(game)),
      connectVerifiedTLS(std::move(connectVerifiedTLS)) {}

Task<std::shared_ptr<Stream>> GuardConnectionFactory::Login(std::string host, int port, CancelToken token) {
  if (host != loginEndpoint.host || port != loginEndpoint.port) {
    throw InvalidOperationError("Protected endpoint must match the pinned profile");
  }
  co_return co_await Open(loginEndpoint, {GuardOpening::LoginRole, loginEndpoint.serverId, {}}, token);
}

Task<std::shared_ptr<Stream>> GuardConnectionFactory::Game(GameServerEntry server, CancelToken token) {
  // Only the world's id is compared, as decimal text. The entry's host and port are not used; the
  // connection goes to the profile's endpoint.
  if (Concat(server.id) != gameEndpoint.serverId) {
    throw InvalidOperationError("World is absent from the protected route profile");
  }
  co_return co_await Open(gameEndpoint, {GuardOpening::GameRole, gameEndpoint.serverId, TakeTicket()}, token);
}

// The lock covers the pointer, since Open may be storing the login tunnel on another thread.
std::string GuardConnectionFactory::TakeTicket() {
  std::lock_guard lock(gate);
  if (!login) throw InvalidOperationError("The login tunnel comes first");
  return login->TakeTicket(gameEndpoint.serverId);
}

Task<std::shared_ptr<Stream>> GuardConnectionFactory::Open(GuardEndpoint endpoint, GuardOpening opening,
                                                           CancelToken token) {
  std::shared_ptr<Stream> tls = co_await connectVerifiedTLS(std::move(endpoint), token);
  const auto tunnel = std::make_shared<GuardStream>(std::move(tls));
  try {
    co_await tunnel->Open(opening, token);
    std::lock_guard lock(gate);
    // Dispose may have run while the opening was awaited and could not see this tunnel. The check
    // shares one lock with the assignment, so either it fails here and the handler closes the
    // tunnel, or a later Dispose finds the tunnel stored.
    if (disposed) throw DisposedError("GuardConnectionFactory");
    (opening.role == GuardOpening::LoginRole ? login : game) = tunnel;
  } catch (...) {
    tunnel->Close();
    throw;
  }
  co_return tunnel;
}

void GuardConnectionFactory::Dispose() {
  std::unique_lock lock(gate);
  disposed = true;
  // The pointers are copied under the lock and closed after it is released, so that Close never
  // runs while this thread holds the mutex.
  const std::shared_ptr<GuardStream> tunnels[] = {login, game};
  lock.unlock();
  for (const auto& tunnel : tunnels) {
    if (tunnel) tunnel->Close();
  }
}

}  // namespace orvessa
