#pragma once

#include <string_view>

#include "runtime/files.h"
#include "sandbox/http/http_server.h"

namespace orvessa {

// A file server's answer to a request.
struct FileAnswer {
  // Answers with the file below `tree`. Supports ranges and entity tags. A path out of the tree is not found.
  static FileAnswer To(const ReceivedRequest& request, const runtime::FilePath& tree, std::string_view relative);
  void Send(HttpExchange& exchange) const;

  int status = 0;
  runtime::HttpHeaders headers;  // includes Content-Length
  runtime::Bytes body;
};

}  // namespace orvessa
