/*
 * Runs a release server in a second process of this same program. The constructor starts it with
 * Option, and the child's Serve writes the certificate before it prints its origin. Once the
 * parent has read that line, the certificate file is therefore there for ClientOptions.
 */
#include "server_process.h"

#include <poll.h>
#include <unistd.h>

#include "runtime/text.h"
#include "runtime/tls_identity.h"
#include "support/content/release_server.h"

namespace support {
namespace {

using namespace runtime;

constexpr std::size_t LongestText = 16 * 1024;

FilePath RootOf(const FilePath& tree) { return tree / "root.pem"; }

}  // namespace

void ServerProcess::Serve(const FilePath& tree) {
  const ReleaseServer server(tree);
  MakeFolders(tree);
  WriteFileSafely(RootOf(tree), TlsIdentity{.certificate = server.ClientOptions().extraRoots.at(0)}.CertificatePem());
  std::puts(server.Origin().Text().c_str());
  // Output to a pipe is buffered, so without this the parent would wait forever.
  std::fflush(stdout);
  // No events are asked for, since poll reports the closed reading end anyway.
  pollfd readerGone{.fd = STDOUT_FILENO};
  ::poll(&readerGone, 1, -1);
}

ServerProcess::ServerProcess(const FilePath& tree)
    : output(::popen(Concat("'", RealPath("/proc/self/exe"), "' ", Option, " '", tree, "'").c_str(), "re"), ::pclose),
      root(RootOf(tree)) {
  char line[LongestText];
  if (!output || !std::fgets(line, sizeof line, output.get())) throw IoError("The server did not start");
  origin = Uri::Parse(Trim(line)).value();
}

HttpOptions ServerProcess::ClientOptions() const { return {.extraRoots = {ReadFile(root, LongestText)}}; }

}  // namespace support
