#pragma once

#include <memory>

#include "measure/base.h"
#include "runtime/files.h"
#include "runtime/http.h"

namespace orvessa {

class HttpServer;

// The content server inside the app: it offers a tree of releases on loopback, under the development certificate.
// It takes problem reports, and says so in the log.
class SandboxContent {
 public:
  // Where the build publishes the sample game.
  static FilePath BuiltTree();
  // Its name for clients. It holds no port, so what they have stored for it stays valid; it holds the release key, so
  // builds with different keys do not share their sequences.
  static Uri Origin();

  explicit SandboxContent(FilePath tree = BuiltTree());
  ~SandboxContent();

  // Reaches Origin(), and the tree's folder "web" as the public web host. It refuses every other address, and only it
  // trusts the development root.
  std::shared_ptr<HttpTransport> Network() const;

 private:
  std::unique_ptr<HttpServer> server;
};

}  // namespace orvessa
