/*
 * Serves a folder over HTTPS on loopback and hands out a transport that leads fixed addresses to
 * the server's current port. LoopbackTransport::Send rewrites a request's address; the handler
 * made in the constructor then takes a posted report or answers with a file of the tree.
 */
#include "sandbox/sandbox_content.h"

#include "protocol/deployment.h"
#include "protocol/development_keys.h"
#include "runtime/log.h"
#include "runtime/resources.h"
#include "runtime/text_numbers.h"
#include "sandbox/http/file_answer.h"

namespace orvessa {
namespace {

constexpr std::size_t KeyDigitsInOrigin = 16;
constexpr const char* ReportPath = "/crash-reports";

void TakeReport(HttpExchange& exchange) {
  const ReceivedRequest& request = exchange.Request();
  // A missing or different key ends here with 401, before anything is logged.
  if (request.headers.Find("X-Report-Key") != Deployment::Current().reportKey) return exchange.Reply(401);
  LogInfo("[Sandbox] A problem report has arrived: ", request.headers.Find("X-Report-Kind").value_or(""), ", ",
          request.body.size(), " bytes");
  exchange.Reply(200);
}

class LoopbackTransport final : public HttpTransport {
 public:
  // The port is read once, here, and the server itself is not kept. The first two prefixes end in
  // a slash, so a longer host name or key cannot match them.
  explicit LoopbackTransport(const HttpServer& server)
      : inner(MakeHttpTransport({.extraRoots = {Deployment::Current().guard.root}})),
        routes{
            {SandboxContent::Origin().Text(), Concat("https://127.0.0.1:", server.Port(), "/")},
            {"https://" + Deployment::Current().publicWebHost + "/",
             Concat("https://127.0.0.1:", server.Port(), "/web/")},
            {SandboxContent::Origin().Origin() + ReportPath, Concat("https://127.0.0.1:", server.Port(), ReportPath)}} {
  }

  Task<HttpResponse> Send(HttpRequest request, CancelToken token) override {
    const std::string address = request.uri.Text();
    // The first matching prefix is replaced and the rest kept: "a/b" behind the web host becomes
    // "/web/a/b", behind Origin() just "/a/b". So the tree has no folder for the key.
    for (const auto& [known, real] : routes) {
      if (!address.starts_with(known)) continue;
      request.uri = Uri::Parse(real + address.substr(known.size())).value();
      return inner->Send(std::move(request), std::move(token));
    }
    return Task<HttpResponse>::Failed(std::make_exception_ptr(ArgumentError("The sandbox does not serve " + address)));
  }

 private:
  const std::shared_ptr<HttpTransport> inner;
  const std::pair<std::string, std::string> routes[3];
};

}  // namespace

FilePath SandboxContent::BuiltTree() { return ResourceFolder().parent_path() / "content"; }

Uri SandboxContent::Origin() {
  const std::string key = Deployment::Current().currentReleaseKey.id.substr(0, KeyDigitsInOrigin);
  return Uri::Parse("https://content.sandbox.invalid/" + key + "/").value();
}

SandboxContent::SandboxContent(FilePath tree) {
  const auto serve = [tree = std::move(tree)](HttpExchange& exchange) {
    std::string_view path = exchange.Request().target;
    // This compares the target with its query still attached, so a report must be posted to
    // exactly ReportPath.
    if (exchange.Request().method == "POST" && path == ReportPath) return TakeReport(exchange);
    // Without a '?', find returns npos and substr keeps the whole target.
    path = path.substr(0, path.find('?'));
    FileAnswer::To(exchange.Request(), tree, path.starts_with('/') ? path.substr(1) : "").Send(exchange);
  };
  server = std::make_unique<HttpServer>(
      serve, TlsIdentity::FromPem(Concat(DevelopmentKeys::ServerCertificate(), DevelopmentKeys::ServerKey())));
}

// Defined here because the header only declares HttpServer, and unique_ptr needs the complete type
// to delete it.
SandboxContent::~SandboxContent() = default;

std::shared_ptr<HttpTransport> SandboxContent::Network() const { return std::make_shared<LoopbackTransport>(*server); }

}  // namespace orvessa
