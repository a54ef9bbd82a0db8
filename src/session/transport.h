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
  // For tests: then used for every host. Its factory may be none: plain TCP.
  std::function<Task<std::shared_ptr<IPacketStreamFactory>>(CancelToken)> replacement;
  bool phone = false;  // a phone knows the protected tunnel only
  GuardProfile profile = Deployment::Current().guard;
  Clock* clock = &Clock::System();
};

// Where and how one session connects. A factory serves one session.
struct ReconnectRoute {
  std::shared_ptr<IPacketStreamFactory> factory;  // none: plain TCP
  std::string host;
  int port = 0;
};

enum class Transport {
  Replaced,
  Protected,  // meanwhile the sign-in screen says ProtectedTransportNotice
  Direct,
};

// The one rule for sign-in and reconnection. A server that may not be reached is an InvalidOperationError whose message
// is for the player.
Transport ChooseTransport(const TransportOptions& options, std::string_view host, int port);
// A new route by that rule. From any thread, if the replacement allows it.
Task<ReconnectRoute> OpenRoute(TransportOptions options, std::string host, int port, CancelToken token = {});

std::string ProtectedTransportNotice();

// On plain TCP nothing proves whose key the password is sealed with, so it must not leave this device.
void RequireLoopback(std::string_view host);

}  // namespace orvessa
