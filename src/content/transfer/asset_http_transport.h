#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "content/byte_sizes.h"
#include "measure/base.h"
#include "runtime/http.h"
#include "runtime/task.h"

namespace orvessa {

// The only access of content code to the network. It allows only plain GET requests below one origin, and only
// responses that are limited in size, unencoded and not redirected. A single deadline covers request, headers and body,
// and failures are recorded in the failure report. A violation is a DataError and final. A failed request is an
// HttpError; a timeout, an interrupted transfer or a failed read an IoError.
class AssetHttpTransport final : public HttpTransport, public WorkerTasks {
 public:
  enum class Mode { Blobs, Archives };
  static constexpr std::int64_t MaximumBodyBytes = 32 * Mebibyte, MaximumArchiveBytes = 256 * Mebibyte;
  static constexpr double ShortestTimeout = 1, LongestTimeout = 600;

  // `network` sends the requests; null for the system's own.
  AssetHttpTransport(Uri origin, double timeout, Mode mode = Mode::Blobs, std::shared_ptr<HttpTransport> network = {});

  // The timeout in the request is ignored. Of the response's headers only Content-Length, Content-Range and ETag are
  // returned; each must be well-formed and appear at most once.
  Task<HttpResponse> Send(HttpRequest request, CancelToken token) override;
  // Cancels all transfers, and rejects new ones.
  void Dispose() { lifetime.Cancel(); }
  // Token that is cancelled by Dispose, for pauses between two requests.
  CancelToken Lifetime() const { return lifetime.Token(); }

  // A GET of a path below the origin; with an offset, of the rest of a file that must still have `entityTag`.
  HttpRequest RequestFor(std::string_view relative, std::int64_t offset = 0, std::string_view entityTag = {}) const;
  const std::shared_ptr<HttpTransport>& Network() const { return network; }

 private:
  class Transfer;

  void CheckRequest(const HttpRequest& request) const;

  const Uri origin;
  const double timeout;
  const Mode mode;
  std::shared_ptr<HttpTransport> network;
  CancelSource lifetime;
};

// A small body as a whole; DataError `tooLong` as soon as it passes the limit.
Task<Bytes> ReadBody(std::shared_ptr<Reader> body, std::int64_t limit, const char* tooLong, CancelToken token);

}  // namespace orvessa
