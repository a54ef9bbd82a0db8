#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "content/demand.h"
#include "runtime/http.h"
#include "runtime/task.h"

namespace orvessa {

// The last gate between content code and the network. It lets only plain GETs below one origin out, and only bounded,
// unencoded answers without a redirect in; it holds one deadline over request, headers and body; and it tells the
// failure report what went wrong.
// A refusal is a DataError and final. A failed request is an HttpError; a time-out, a cut or a failed read an IoError.
class AssetHttpTransport final : public HttpTransport, public WorkerTasks {
 public:
  enum class Mode { Blobs, Archives };
  static constexpr std::int64_t MaximumBodyBytes = 32 * Mebibyte, MaximumArchiveBytes = 256 * Mebibyte;
  static constexpr double ShortestTimeout = 1, LongestTimeout = 600;

  // `network` carries the requests; none: the system's own.
  AssetHttpTransport(Uri origin, double timeout, Mode mode = Mode::Blobs, std::shared_ptr<HttpTransport> network = {});

  // The request's own timeout is not asked. Of the answer's headers only Content-Length, Content-Range and ETag are
  // handed on, each at most once and well-formed.
  Task<HttpResponse> Send(HttpRequest request, CancelToken token) override;
  // Ends all transfers, and refuses new ones.
  void Dispose() { lifetime.Cancel(); }
  // Ends with Dispose: for whoever pauses between two requests.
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
