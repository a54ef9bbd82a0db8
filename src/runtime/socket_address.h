#pragma once

#include <sys/socket.h>

#include <cerrno>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/errors.h"

// What the sockets of the runtime share.
namespace runtime::detail {

// "<action>: <the system's words>", with the reason that fits the system's code.
SocketError SocketErrorOf(std::string_view action, int code = errno);

struct SocketAddress {
  sockaddr_storage storage{};
  socklen_t size = sizeof storage;

  sockaddr* Raw() { return reinterpret_cast<sockaddr*>(&storage); }
  int Family() const { return storage.ss_family; }
};

// Blocks. One address at least, else SocketError.
std::vector<SocketAddress> Resolve(std::string host, int port);

// Owns a descriptor of the system.
class Descriptor {
 public:
  // SocketError for what a failed call returns.
  explicit Descriptor(int number);
  Descriptor(Descriptor&& other) noexcept : number(other.Release()) {}
  ~Descriptor();

  int Get() const { return number; }
  int Release();

 private:
  int number;
};

// None of them blocks.
Descriptor NewSocket(int family, int type);
Descriptor BindToLoopback(int type, int port);
int LocalPort(const Descriptor& socket);
void SwitchOn(int socket, int level, int option);

}  // namespace runtime::detail
