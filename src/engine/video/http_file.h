#pragma once

#include "runtime/http.h"

namespace engine {

/// Reads a file on a web server like a local one. Calls block, so use it on a separate thread. All failures are thrown,
/// including redirects.
class HttpFile {
 public:
  HttpFile(std::shared_ptr<runtime::HttpTransport> network, runtime::Uri uri, runtime::CancelToken token);

  /// 0 at the end.
  std::size_t Read(std::span<runtime::Byte> into);
  void Seek(std::int64_t offset);

  std::int64_t Position() const { return position; }
  std::optional<std::int64_t> Size() const { return size; }
  bool CanSeek() const { return size && !refusesRanges; }

 private:
  void Request();

  std::shared_ptr<runtime::HttpTransport> network;
  runtime::Uri uri;
  runtime::CancelToken token;
  std::shared_ptr<runtime::Reader> body;  // its next byte is that at `position`
  std::int64_t position = 0;
  std::optional<std::int64_t> size;
  bool refusesRanges = false;
};

}  // namespace engine
