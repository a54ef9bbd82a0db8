#pragma once

#include <string_view>

#include "runtime/files.h"
#include "sandbox/http/http_server.h"

namespace orvessa {

// What a server of files says to a request.
struct FileAnswer {
  // The file below `tree`, with ranges and entity tags. A path that leads out of the tree is not found.
  static FileAnswer To(const ReceivedRequest& request, const runtime::FilePath& tree, std::string_view relative);
  void Send(HttpExchange& exchange) const;

  int status = 0;
  runtime::HttpHeaders headers;  // with Content-Length
  runtime::Bytes body;
};

}  // namespace orvessa
