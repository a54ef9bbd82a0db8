#pragma once

#include <cstdio>
#include <memory>
#include <string_view>

#include "runtime/files.h"
#include "runtime/http.h"

namespace support {

// A ReleaseServer in a process of its own. Within ours it would share its workers with one of the compared clients.
class ServerProcess {
 public:
  // When this program is started with this option and a tree, it calls Serve.
  static constexpr std::string_view Option = "--serve";
  static void Serve(const runtime::FilePath& tree);

  explicit ServerProcess(const runtime::FilePath& tree);

  const runtime::Uri& Origin() const { return origin; }
  // The file of the certificate that clients must trust.
  const runtime::FilePath& Root() const { return root; }
  runtime::HttpOptions ClientOptions() const;

 private:
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> output;  // the server ends when it is closed
  const runtime::FilePath root;
  runtime::Uri origin;
};

}  // namespace support
