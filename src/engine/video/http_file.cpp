/*
 * Turns reads and jumps into HTTP requests. Seek only moves `position` and drops the body, and the
 * next Read requests the rest from there. The constructor already sends the first request, which
 * also tells the size.
 */
#include "engine/video/http_file.h"

#include <cmath>

#include "engine/base.h"
#include "runtime/text_numbers.h"

namespace engine {

HttpFile::HttpFile(std::shared_ptr<HttpTransport> network, Uri uri, CancelToken token)
    : network(std::move(network)), uri(std::move(uri)), token(std::move(token)) {
  Request();
}

void HttpFile::Request() {
  constexpr int Whole = 200, Partial = 206;
  const std::string range = Concat(position, "-");
  HttpRequest request{.uri = uri, .timeout = INFINITY};
  if (position > 0) request.headers.Add("Range", "bytes=" + range);
  const HttpResponse response = network->Send(std::move(request), token).Wait();
  // From position 5000 the answer must be a 206 whose Content-Range starts with `bytes 5000-`. A
  // 200 would bring the file from its beginning, and its bytes would be taken for later ones.
  const bool fits = position == 0
                        ? response.status == Whole
                        : response.status == Partial &&
                              response.headers.Find("Content-Range").value_or("").starts_with("bytes " + range);
  if (!fits) throw IoError(Concat("The video's server answered ", response.status));
  // Only here is the length that of the whole file; a partial answer counts just the rest.
  if (position == 0) {
    size = response.length;
    refusesRanges = response.headers.Find("Accept-Ranges") == "none";
  }
  body = response.body;
}

std::size_t HttpFile::Read(std::span<Byte> into) {
  if (size && position >= *size) return 0;
  if (!body) Request();
  const std::size_t count = body->Read(into, token).Wait();
  position += std::int64_t(count);
  return count;
}

void HttpFile::Seek(std::int64_t offset) {
  if (offset < 0) throw ArgumentError("A place before the file's beginning", "offset");
  // A jump to the current place keeps the open body.
  if (std::exchange(position, offset) != offset) body.reset();
}

}  // namespace engine
