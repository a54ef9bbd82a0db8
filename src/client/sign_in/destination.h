#pragma once

#include <string>

#include "runtime/text.h"
#include "session/transport.h"

namespace orvessa {

// The login server of one sign-in and the way to it. A reconnection goes there again.
struct Destination {
  TransportOptions transport;
  std::string host;
  int port = 0;

  // What ties a saved account to its server.
  std::string AccountEndpoint() const { return Concat(ToLower(Trim(host)), ':', port); }
};

}  // namespace orvessa
