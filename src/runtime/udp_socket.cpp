/*
 * Exchanges UDP datagrams, either with one connected peer or, after Bind, from a loopback port
 * that answers whoever wrote last. Receive stores that writer under the mutex and Send copies it
 * from there. Both try the system call first and wait in poll only on EAGAIN. Close sets a flag
 * and signals an eventfd that the poll also watches, so a waiting call wakes, goes round its loop
 * and throws DisposedError.
 */
#include <netinet/in.h>
#include <poll.h>
#include <sys/eventfd.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <mutex>

#include "runtime/clock.h"
#include "runtime/numbers.h"
#include "runtime/socket.h"
#include "runtime/socket_address.h"

namespace runtime {

using namespace detail;

struct UdpSocket::State {
  State(Descriptor socket, bool answers) : socket(std::move(socket)), answers(answers) {}

  void RequireOpen() const {
    if (closed) throw DisposedError("UdpSocket");
  }

  // Waits for an event. Also returns when the socket is closed, and early on a signal.
  void WaitFor(short event, double seconds) const {
    // Rounding up keeps a short rest from becoming zero: 0.0004 seconds wait 1 ms, while 0 ms
    // would make the caller's loop spin.
    pollfd watched[] = {{socket.Get(), event}, {closeSignal.Get(), POLLIN}};
    ::poll(watched, std::size(watched), TruncateTo<int>(std::ceil(seconds * 1000)));
  }

  const Descriptor socket;
  const bool answers;
  // Nothing reads it, so it stays readable after the first write and ends every later wait too.
  const Descriptor closeSignal{::eventfd(0, EFD_CLOEXEC)};
  std::atomic<bool> closed = false;
  std::mutex mutex;
  std::optional<SocketAddress> lastWriter;
};

UdpSocket::UdpSocket(const std::string& host, int port) {
  std::vector<SocketAddress> addresses = Resolve(host, port);
  // An IPv4 address is preferred; without one, the first address found is taken.
  const auto version4 = std::ranges::find(addresses, AF_INET, &SocketAddress::Family);
  SocketAddress& peer = version4 != addresses.end() ? *version4 : addresses.front();
  state = std::make_unique<State>(NewSocket(peer.Family(), SOCK_DGRAM), false);
  // On a datagram socket this sends nothing. It fixes the peer, so that Send needs no address and
  // datagrams from others are not received.
  if (::connect(state->socket.Get(), peer.Raw(), peer.size) != 0) throw SocketErrorOf("Cannot reach the host");
}

UdpSocket UdpSocket::Bind(int port) {
  return UdpSocket(std::make_unique<State>(BindToLoopback(SOCK_DGRAM, port), true));
}

UdpSocket::UdpSocket(std::unique_ptr<State> state) : state(std::move(state)) {}
UdpSocket::UdpSocket(UdpSocket&&) noexcept = default;
UdpSocket& UdpSocket::operator=(UdpSocket&&) noexcept = default;
UdpSocket::~UdpSocket() = default;

int UdpSocket::Port() const { return LocalPort(state->socket); }

void UdpSocket::Send(ByteSpan datagram) {
  // Stays empty for a connected socket, which makes sendto use its peer. Otherwise it is a copy,
  // so the mutex is not held while waiting below.
  std::optional<SocketAddress> to;
  if (state->answers) {
    const std::lock_guard lock(state->mutex);
    to = state->lastWriter;
    if (!to) throw InvalidOperationError("Nobody has written to this socket yet");
  }
  for (;;) {
    state->RequireOpen();
    if (::sendto(state->socket.Get(), datagram.data(), datagram.size(), MSG_NOSIGNAL, to ? to->Raw() : nullptr,
                 to ? to->size : 0) >= 0) {
      return;
    }
    if (errno != EAGAIN) throw SocketErrorOf("Cannot send");
    state->WaitFor(POLLOUT, INFINITY);
  }
}

int UdpSocket::LastWriterPort() const {
  const std::lock_guard lock(state->mutex);
  return state->lastWriter ? ntohs(reinterpret_cast<const sockaddr_in&>(state->lastWriter->storage).sin_port) : 0;
}

// Unlike Send, this does not wait: when the call would block, the datagram is dropped without an
// error.
void UdpSocket::SendToLoopback(int port, ByteSpan datagram) {
  state->RequireOpen();
  const sockaddr_in to{.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}};
  if (::sendto(state->socket.Get(), datagram.data(), datagram.size(), MSG_NOSIGNAL,
               reinterpret_cast<const sockaddr*>(&to), sizeof to) < 0 &&
      errno != EAGAIN)
    throw SocketErrorOf("Cannot send");
}

std::optional<std::size_t> UdpSocket::Receive(std::span<Byte> into, double seconds) {
  // Fixed once, so that early wake-ups do not prolong the wait. With zero seconds the socket is
  // still tried once.
  const double deadline = Clock::System().Now() + seconds;
  for (;;) {
    state->RequireOpen();
    SocketAddress from;
    const ssize_t count = ::recvfrom(state->socket.Get(), into.data(), into.size(), 0, from.Raw(), &from.size);
    // Zero is a valid result, an empty datagram. One that is longer than the buffer is cut to its
    // size.
    if (count >= 0) {
      const std::lock_guard lock(state->mutex);
      state->lastWriter = from;
      return count;
    }
    if (errno != EAGAIN) throw SocketErrorOf("Cannot receive");
    const double left = deadline - Clock::System().Now();
    if (!(left > 0)) return std::nullopt;
    state->WaitFor(POLLIN, left);
  }
}

void UdpSocket::Close() {
  // The flag comes before the signal, so that a woken loop sees it. The socket's descriptor stays
  // open here, so a call still running on another thread cannot hit a reused number.
  state->closed = true;
  ::eventfd_write(state->closeSignal.Get(), 1);
}

}  // namespace runtime
