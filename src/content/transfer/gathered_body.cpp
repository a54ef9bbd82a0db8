/*
 * Reads a body ahead into one buffer and serves reads from there, going on to the stored failure
 * or to the body itself when the buffered bytes are used up.
 */
#include "content/transfer/gathered_body.h"

#include <algorithm>

namespace orvessa {

GatheredBody::GatheredBody(std::shared_ptr<Reader> body, std::size_t expected)
    : body(std::move(body)), buffer(RentBuffer(expected + 1)) {}

Task<bool> GatheredBody::Gather(CancelToken token) {
  try {
    while (unread.size() < buffer.size()) {
      const std::size_t count = co_await body->Read(buffer.Span().subspan(unread.size()), token);
      // With 10 bytes expected the buffer holds 11: an end after 10 gives true, after 7 false, and
      // an 11th byte leaves the loop with false.
      if (count == 0) co_return unread.size() + 1 == buffer.size();
      unread = buffer.Span().first(unread.size() + count);
    }
  } catch (const Error&) {
    failure = std::current_exception();
  }
  co_return false;
}

Task<std::size_t> GatheredBody::Read(std::span<Byte> into, CancelToken token) {
  if (unread.empty()) return failure ? Task<std::size_t>::Failed(failure) : body->Read(into, std::move(token));
  const std::size_t count = std::min(into.size(), unread.size());
  std::copy_n(unread.data(), count, into.data());
  unread = unread.subspan(count);
  return Task<std::size_t>::Done(count);
}

}  // namespace orvessa
