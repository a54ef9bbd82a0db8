#pragma once

#include <functional>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "runtime/http.h"
#include "runtime/tls_identity.h"

namespace orvessa {

struct ReceivedRequest {
  std::string method;
  std::string target;  // path and query, as sent
  runtime::HttpHeaders headers;
  runtime::Bytes body;
};

// One request and the means to answer it. Calls block. When the client has disconnected or the server stops they throw,
// which silently ends the handler and the connection.
class HttpExchange {
 public:
  virtual const ReceivedRequest& Request() const = 0;

  // Sends a complete answer, with Content-Length, and without the body for HEAD.
  void Reply(int status, runtime::ByteSpan body, runtime::HttpHeaders headers = {});
  void Reply(int status, std::string_view body = {}, runtime::HttpHeaders headers = {});

  // Sends the status line and exactly these headers. Without Content-Length or Transfer-Encoding among them, the end of
  // the body is marked by closing the connection after the handler.
  virtual void SendHead(int status, const runtime::HttpHeaders& headers) = 0;
  // Sends the bytes unchanged.
  virtual void Send(runtime::ByteSpan bytes) = 0;
  void Send(std::string_view text);
  // Sends a piece of a chunked body; an empty one ends the body.
  void SendChunk(std::string_view piece);

  // Sends nothing for this time; by default until the client disconnects or the server stops.
  virtual void Stall(double seconds = std::numeric_limits<double>::infinity()) = 0;
  // Closes the connection now.
  virtual void Cut() = 0;

 protected:
  ~HttpExchange() = default;
};

// An HTTP/1.1 server on a free loopback port, with keep-alive. Each connection has a thread, so the handler runs on
// several at once. A handler that sends nothing cuts the connection.
class HttpServer {
 public:
  using Handler = std::function<void(HttpExchange&)>;

  // Without an identity the server speaks plain HTTP.
  HttpServer(Handler handler, const std::optional<runtime::TlsIdentity>& identity);
  // Closes all connections and waits for the handlers.
  ~HttpServer();

  int Port() const;
  int ConnectionsAccepted() const;
  int ConnectionsOpen() const;

 private:
  class Connection;
  struct State;
  std::unique_ptr<State> state;
};

}  // namespace orvessa
