#pragma once

#include <sys/socket.h>

#include <cerrno>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/errors.h"

// Helpers shared by the sockets of the runtime.
namespace runtime::detail {

// "<action>: <the system's words>", with the reason that fits the system's code.
SocketError SocketErrorOf(std::string_view action, int code = errno);

struct SocketAddress {
  sockaddr_storage storage{};
  socklen_t size = sizeof storage;

  sockaddr* Raw() { return reinterpret_cast<sockaddr*>(&storage); }
  int Family() const { return storage.ss_family; }
};

// Looks up the addresses of a host. Blocks. SocketError unless there is at least one.
std::vector<SocketAddress> Resolve(std::string host, int port);

// Owns a descriptor of the system.
class Descriptor {
 public:
  // Takes the result of a system call. SocketError if the call has failed.
  explicit Descriptor(int number);
  Descriptor(Descriptor&& other) noexcept : number(other.Release()) {}
  ~Descriptor();

  int Get() const { return number; }
  int Release();

 private:
  int number;
};

// These do not block.
Descriptor NewSocket(int family, int type);
Descriptor BindToLoopback(int type, int port);
int LocalPort(const Descriptor& socket);
void SwitchOn(int socket, int level, int option);

}  // namespace runtime::detail
