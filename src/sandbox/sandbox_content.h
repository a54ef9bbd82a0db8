#pragma once

#include <memory>

#include "measure/base.h"
#include "runtime/files.h"
#include "runtime/http.h"

namespace orvessa {

class HttpServer;

// The content server inside the app: it serves a tree of releases on loopback, with the development certificate.
// Problem reports are accepted and noted in the log.
class SandboxContent {
 public:
  // The folder in which the build publishes the sample game.
  static FilePath BuiltTree();
  // The server's address for clients. It contains no port, so that their stored data stay valid. It contains the
  // release key, so that builds with different keys do not share their sequences.
  static Uri Origin();

  explicit SandboxContent(FilePath tree = BuiltTree());
  ~SandboxContent();

  // Reaches Origin(), and the tree's folder "web" as the public web host. It refuses every other address. Only this
  // transport trusts the development root.
  std::shared_ptr<HttpTransport> Network() const;

 private:
  std::unique_ptr<HttpServer> server;
};

}  // namespace orvessa
