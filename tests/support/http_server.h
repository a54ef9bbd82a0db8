#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "sandbox/http/http_server.h"

namespace support {

using orvessa::HttpExchange;
using orvessa::ReceivedRequest;

// An HTTP server on loopback that remembers what it was asked, and tells a client how to reach it.
class HttpServer {
 public:
  using Handler = orvessa::HttpServer::Handler;
  enum class Security { Plain, Tls };

  // With TLS, the server has its own root, and a certificate for 127.0.0.1 and localhost.
  explicit HttpServer(Handler handler, Security security = Security::Plain);
  HttpServer(Handler handler, const runtime::TlsIdentity& identity, runtime::Bytes root);

  int Port() const { return server->Port(); }
  // Scheme, host and port, such as "https://127.0.0.1:40123".
  std::string Origin() const;
  runtime::Uri UriOf(std::string_view target) const;
  // The options that a transport needs to talk to this server.
  runtime::HttpOptions ClientOptions() const;

  // All requests so far, in the order of arrival.
  std::vector<ReceivedRequest> Requests() const;
  int ConnectionsAccepted() const { return server->ConnectionsAccepted(); }
  int ConnectionsOpen() const { return server->ConnectionsOpen(); }

 private:
  Handler Recording(Handler handler);

  runtime::Bytes root;  // empty without TLS
  mutable std::mutex gate;
  std::vector<ReceivedRequest> requests;
  std::optional<orvessa::HttpServer> server;  // last, so that its handlers end before the other members go
};

}  // namespace support
