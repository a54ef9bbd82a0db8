/*
 * Puts a recorder in front of the handler of a sandbox server, so that a request is noted before
 * it is answered. Whether `root` is empty decides both the scheme in Origin and the options for
 * clients. The gate guards the list of requests between the handlers and the test that reads it.
 */
#include "support/http_server.h"

namespace support {

using namespace runtime;

HttpServer::HttpServer(Handler handler, Security security) {
  std::optional<TlsIdentity> identity;
  if (security == Security::Tls) {
    const TlsIdentity authority = TlsIdentity::MakeRoot();
    root = authority.certificate;
    identity = authority.Issue({"127.0.0.1", "localhost"});
  }
  server.emplace(Recording(std::move(handler)), identity);
}

// Pass a root that is not empty, or Origin names plain HTTP although an identity is in use.
HttpServer::HttpServer(Handler handler, const TlsIdentity& identity, Bytes root) : root(std::move(root)) {
  server.emplace(Recording(std::move(handler)), identity);
}

HttpServer::Handler HttpServer::Recording(Handler handler) {
  return [this, handler = std::move(handler)](HttpExchange& exchange) {
    {
      // The lock ends before the handler runs, so a handler may itself call Requests.
      const std::lock_guard lock(gate);
      requests.push_back(exchange.Request());
    }
    handler(exchange);
  };
}

std::string HttpServer::Origin() const {
  return (root.empty() ? "http://127.0.0.1:" : "https://127.0.0.1:") + std::to_string(Port());
}

Uri HttpServer::UriOf(std::string_view target) const { return Uri::Parse(Origin())->Resolve(target).value(); }

HttpOptions HttpServer::ClientOptions() const {
  return root.empty() ? HttpOptions{.plainOrigins = {Origin()}} : HttpOptions{.extraRoots = {root}};
}

std::vector<ReceivedRequest> HttpServer::Requests() const {
  const std::lock_guard lock(gate);
  return requests;
}

}  // namespace support
