/*
 * Wraps the system's calls for addresses and descriptors, and turns failures into SocketError with
 * a reason chosen from the error code. A lookup copies the system's list into addresses of its
 * own. A new socket is held by a Descriptor at once, so it is closed if a later step such as
 * binding throws.
 */
#include "runtime/socket_address.h"

#include <netdb.h>
#include <netinet/in.h>
#include <unistd.h>

#include <cstring>
#include <memory>
#include <system_error>
#include <utility>

namespace runtime::detail {

namespace {

SocketError::Reason ReasonOf(int code) {
  using enum SocketError::Reason;
  switch (code) {
    case ECONNREFUSED: return Refused;
    case ENETUNREACH:
    case ENETDOWN:
    case EHOSTUNREACH:
    case EHOSTDOWN: return Unreachable;
    case ECONNRESET:
    case ECONNABORTED:
    case ENETRESET:
    case EPIPE: return Reset;
    case ETIMEDOUT: return TimedOut;
    default: return Other;
  }
}

}  // namespace

// The default code is errno at the moment of the call, so call this directly after the failure,
// before anything else can change errno.
SocketError SocketErrorOf(std::string_view action, int code) {
  return SocketError(ReasonOf(code), std::string(action) + ": " + std::generic_category().message(code));
}

std::vector<SocketAddress> Resolve(std::string host, int port) {
  if (!std::in_range<std::uint16_t>(port)) throw RangeError("A port lies between 0 and 65535", "port");
  // An IPv6 address may come in brackets: "[::1]" has 5 characters, and the 3 after the first are
  // "::1".
  if (host.starts_with('[') && host.ends_with(']')) host = host.substr(1, host.size() - 2);
  // Without a socket type the system could list the same address several times, once for each
  // type.
  const addrinfo hints{.ai_flags = AI_NUMERICSERV, .ai_socktype = SOCK_STREAM};
  addrinfo* first = nullptr;
  // The system's call takes a C string, so with a zero byte inside the name it would look up only
  // the part before it.
  const bool cutShort = host.find('\0') != host.npos;
  if (const int code =
          cutShort ? EAI_NONAME : getaddrinfo(host.c_str(), std::to_string(port).c_str(), &hints, &first)) {
    throw SocketError(SocketError::Reason::Unresolved, "Cannot find the host " + host + ": " + gai_strerror(code));
  }
  const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> owner(first, freeaddrinfo);
  std::vector<SocketAddress> addresses;
  for (const addrinfo* found = first; found; found = found->ai_next) {
    SocketAddress& address = addresses.emplace_back();
    address.size = found->ai_addrlen;
    std::memcpy(&address.storage, found->ai_addr, address.size);
  }
  return addresses;
}

Descriptor::Descriptor(int number) : number(number) {
  if (number < 0) throw SocketErrorOf("Cannot make a socket");
}

Descriptor::~Descriptor() {
  if (number >= 0) ::close(number);
}

// The -1 tells the destructor that nothing is left to close.
int Descriptor::Release() { return std::exchange(number, -1); }

Descriptor NewSocket(int family, int type) {
  return Descriptor(::socket(family, type | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
}

Descriptor BindToLoopback(int type, int port) {
  SocketAddress address = Resolve("127.0.0.1", port).front();
  Descriptor socket = NewSocket(address.Family(), type);
  // Lets a restarted server take its port while old connections are still in TIME_WAIT.
  if (type == SOCK_STREAM) SwitchOn(socket.Get(), SOL_SOCKET, SO_REUSEADDR);
  if (::bind(socket.Get(), address.Raw(), address.size) != 0) throw SocketErrorOf("Cannot take the port");
  return socket;
}

int LocalPort(const Descriptor& socket) {
  SocketAddress address;
  // The size goes in as the room available and comes back as the length of the address.
  if (::getsockname(socket.Get(), address.Raw(), &address.size) != 0) throw SocketErrorOf("Cannot find the port");
  return ntohs(address.Family() == AF_INET6 ? reinterpret_cast<sockaddr_in6*>(address.Raw())->sin6_port
                                            : reinterpret_cast<sockaddr_in*>(address.Raw())->sin_port);
}

void SwitchOn(int socket, int level, int option) {
  const int on = 1;
  ::setsockopt(socket, level, option, &on, sizeof on);
}

}  // namespace runtime::detail
