/*
 * Loops that drain a Reader by awaiting one Read after another, and a stream pair built on two
 * connected Unix sockets. Both loops take a count of 0 as the end of the stream.
 */
#include "runtime/stream.h"

#include "runtime/socket_stream.h"

namespace runtime {

namespace {

constexpr std::size_t pieceSize = 64 * 1024;

class PairEnd final : public detail::SocketStream {
 public:
  explicit PairEnd(detail::Descriptor socket)
      : SocketStream(std::make_shared<detail::SocketDriver>(std::move(socket))) {}

 private:
  // The system reports a reset when the other end left something unread. Here every close is an orderly end.
  detail::Progress ReadSome(int socket, std::span<Byte> into, std::size_t& count) override {
    try {
      return SocketStream::ReadSome(socket, into, count);
    } catch (const SocketError& error) {
      if (error.reason != SocketError::Reason::Reset) throw;
      // Reporting the reset clears it on the socket, so this second read finds the plain end of
      // the stream.
      return SocketStream::ReadSome(socket, into, count);
    }
  }
};

}  // namespace

Task<> ReadExactly(std::shared_ptr<Reader> reader, std::span<Byte> into, CancelToken token) {
  // An empty span completes without a Read, which must not get one.
  while (!into.empty()) {
    const std::size_t count = co_await reader->Read(into, token);
    if (count == 0) throw EndOfStreamError("The stream ended too early");
    // A Read may give less than asked: of 10 bytes wanted, 4 arrive and the next Read gets the
    // remaining 6.
    into = into.subspan(count);
  }
}

Task<Bytes> ReadToEnd(std::shared_ptr<Reader> reader, std::size_t maximum, CancelToken token) {
  Bytes all, piece(pieceSize);
  while (const std::size_t count = co_await reader->Read(piece, token)) {
    // Subtracting cannot wrap, as the size never exceeds the maximum. With a maximum of 10 and 8
    // bytes held, 2 more pass and 3 fail.
    if (count > maximum - all.size()) throw DataError("The stream is longer than allowed");
    all.insert(all.end(), piece.data(), piece.data() + count);
  }
  co_return std::move(all);
}

std::pair<std::shared_ptr<Stream>, std::shared_ptr<Stream>> StreamPair() {
  int ends[2] = {-1, -1};
  ::socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0, ends);
  detail::Descriptor one(ends[0]), other(ends[1]);
  return {std::make_shared<PairEnd>(std::move(one)), std::make_shared<PairEnd>(std::move(other))};
}

}  // namespace runtime
