#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "protocol/deployment.h"
#include "protocol/guard/guard_stream.h"
#include "protocol/packet_stream_factory.h"

namespace orvessa {

struct GuardEndpoint {
  GuardEndpoint(std::string host, int port, std::string serverName, std::string serverId);

  std::string host;
  int port;
  std::string serverName;  // name that the certificate must have
  std::string serverId;
};

// The two tunnels of one sign-in. They lead to the pinned route only, whatever address a world list names.
class GuardConnectionFactory final : public IPacketStreamFactory, public WorkerTasks {
 public:
  using Connector = std::function<Task<std::shared_ptr<Stream>>(GuardEndpoint, CancelToken)>;

  // Uses TLS that trusts only the profile's root.
  static std::shared_ptr<GuardConnectionFactory> Create(const GuardProfile& profile);

  GuardConnectionFactory(GuardEndpoint login, GuardEndpoint game, Connector connectVerifiedTLS);

  Task<std::shared_ptr<Stream>> Login(std::string host, int port, CancelToken token) override;
  Task<std::shared_ptr<Stream>> Game(GameServerEntry server, CancelToken token) override;
  void Dispose() override;

 private:
  Task<std::shared_ptr<Stream>> Open(GuardEndpoint endpoint, GuardOpening opening, CancelToken token);
  std::string TakeTicket();

  const GuardEndpoint loginEndpoint;
  const GuardEndpoint gameEndpoint;
  const Connector connectVerifiedTLS;

  std::mutex gate;
  std::shared_ptr<GuardStream> login;
  std::shared_ptr<GuardStream> game;
  bool disposed = false;
};

}  // namespace orvessa
