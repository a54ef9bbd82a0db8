#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "protocol/deployment.h"
#include "protocol/packet_stream_factory.h"
#include "runtime/clock.h"

namespace orvessa {

struct TransportOptions {
  // For tests: replaces the transport for every host. It may return a null factory, which means plain TCP.
  std::function<Task<std::shared_ptr<IPacketStreamFactory>>(CancelToken)> replacement;
  bool phone = false;  // a phone can only use the protected tunnel
  GuardProfile profile = Deployment::Current().guard;
  Clock* clock = &Clock::System();
};

// Where and how one session connects. A factory can be used for one session only.
struct ReconnectRoute {
  std::shared_ptr<IPacketStreamFactory> factory;  // null: plain TCP
  std::string host;
  int port = 0;
};

enum class Transport {
  Replaced,
  Protected,  // the sign-in screen shows ProtectedTransportNotice meanwhile
  Direct,
};

// Chooses the transport for both sign-in and reconnection. Throws InvalidOperationError, with a message for the player,
// for a server that must not be reached.
Transport ChooseTransport(const TransportOptions& options, std::string_view host, int port);
// Returns a new route with the transport that ChooseTransport selects. From any thread, if the replacement allows it.
Task<ReconnectRoute> OpenRoute(TransportOptions options, std::string host, int port, CancelToken token = {});

std::string ProtectedTransportNotice();

// Throws unless the host is a loopback address. On plain TCP nothing authenticates the key that encrypts the password,
// so the password must not leave this device.
void RequireLoopback(std::string_view host);

}  // namespace orvessa
