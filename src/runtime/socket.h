#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>

#include "runtime/stream.h"

namespace runtime {

// Tries the addresses of the host in turn; sets no-delay and keep-alive. SocketError when none answers. A cancel wins
// over a connect that finishes in the same moment.
Task<std::shared_ptr<Stream>> ConnectTcp(std::string host, int port, CancelToken token);

struct TlsIdentity;

// A server's port on 127.0.0.1.
class Listener {
 public:
  // Port 0 takes a free one.
  explicit Listener(int port = 0);
  // Uses TLS. Accept returns only connections whose handshake has succeeded.
  explicit Listener(const TlsIdentity& identity, int port = 0);
  Listener(const Listener&) = delete;
  Listener& operator=(const Listener&) = delete;
  ~Listener();

  int Port() const;
  // Returns the next connection. Only one call may run at a time. A cancellation loses no connection.
  Task<std::shared_ptr<Stream>> Accept(CancelToken token);
  // The port is free when this returns. A pending Accept ends with DisposedError; accepted streams go on.
  void Close();

 private:
  class Acceptor;
  std::shared_ptr<Acceptor> acceptor;
};

// A UDP socket. Calls block, so use it on a separate Thread; one thread may send while another receives.
class UdpSocket {
 public:
  // Takes the first IPv4 address of the host, else the first.
  UdpSocket(const std::string& host, int port);
  // A server's port on 127.0.0.1 (0: a free one). Send answers whoever wrote last.
  static UdpSocket Bind(int port = 0);
  UdpSocket(UdpSocket&&) noexcept;
  UdpSocket& operator=(UdpSocket&&) noexcept;
  ~UdpSocket();

  // The local port.
  int Port() const;
  void Send(ByteSpan datagram);
  // For a server with several peers, identified by their ports. Datagrams that the system cannot take at once are
  // dropped.
  int LastWriterPort() const;
  void SendToLoopback(int port, ByteSpan datagram);
  // One datagram, cut to the size of `into`; none when the time is over. SocketError (Refused) when the peer's system
  // reported that nobody listens; the socket can be used further.
  std::optional<std::size_t> Receive(std::span<Byte> into, double seconds);
  // Closes the socket, from any thread: a waiting Receive and all later calls end with DisposedError.
  void Close();

 private:
  struct State;
  explicit UdpSocket(std::unique_ptr<State> state);
  std::unique_ptr<State> state;
};

}  // namespace runtime
