/*
 * Reads and writes a connected socket through steps that the driver repeats until the system
 * accepts them. One read and one write may run side by side, as each kind has its own flag; a
 * second call of the same kind throws.
 */
#include "runtime/socket_stream.h"

namespace runtime::detail {

OnlyCall::OnlyCall(std::atomic<bool>& flag, const char* call) : running(flag) {
  // When this throws, the destructor does not run, so the flag of the call that is still running
  // stays set.
  if (running.exchange(true)) throw InvalidOperationError(std::string("Another ") + call + " is still running");
}

Task<std::size_t> SocketStream::Read(std::span<Byte> into, CancelToken token) {
  // With no room, a count of 0 would look like the end of the stream.
  if (into.empty()) throw ArgumentError("There is no room to read into", "into");
  const OnlyCall call(reading, "read");
  std::size_t count = 0;
  co_await driver->Run([&](int socket) { return ReadSome(socket, into, count); }, token);
  co_return count;
}

Task<> SocketStream::Write(ByteSpan bytes, CancelToken token) {
  const OnlyCall call(writing, "write");
  do {  // piece by piece, so that a reader and a cancel get their turn
    std::size_t count = 0;
    // An empty write still passes through Run once, so that a closed socket or a cancel is
    // reported.
    co_await driver->Run([&](int socket) { return bytes.empty() ? Progress::Done : WriteSome(socket, bytes, count); },
                         token);
    // If the system took 60 of 100 bytes, the next round sends the last 40.
    bytes = bytes.subspan(count);
    if (!bytes.empty()) co_await ToWorker();  // with a fast peer a long write never waits, and would hold up a frame
  } while (!bytes.empty());
}

Progress SocketStream::ReadSome(int socket, std::span<Byte> into, std::size_t& count) {
  const ssize_t result = ::recv(socket, into.data(), into.size(), 0);
  if (result < 0 && errno == EAGAIN) return Progress::WantsRead;
  if (result < 0) throw SocketErrorOf("Cannot receive");
  count = result;
  return Progress::Done;
}

Progress SocketStream::WriteSome(int socket, ByteSpan bytes, std::size_t& count) {
  // Without MSG_NOSIGNAL, writing to a connection that the peer has closed would raise SIGPIPE,
  // which by default ends the process; this way it is an EPIPE error.
  const ssize_t result = ::send(socket, bytes.data(), bytes.size(), MSG_NOSIGNAL);
  if (result < 0 && errno == EAGAIN) return Progress::WantsWrite;
  if (result < 0) throw SocketErrorOf("Cannot send");
  count = result;
  return Progress::Done;
}

}  // namespace runtime::detail
