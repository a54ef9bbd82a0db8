#pragma once

#include <string>

#include "runtime/text.h"
#include "session/transport.h"

namespace orvessa {

// The login server of a sign-in and the way to reach it. A reconnection uses the same one.
struct Destination {
  TransportOptions transport;
  std::string host;
  int port = 0;

  // Identifies the server that a saved account belongs to.
  std::string AccountEndpoint() const { return Concat(ToLower(Trim(host)), ':', port); }
};

}  // namespace orvessa
