#pragma once

#include <atomic>
#include <memory>
#include <string>

#include "runtime/socket_driver.h"
#include "runtime/stream.h"
#include "runtime/tls_identity.h"

namespace runtime::detail {

// The stream of a connected socket. TLS derives from it and replaces the two steps.
class SocketStream : public Stream, public WorkerTasks {
 public:
  explicit SocketStream(std::shared_ptr<SocketDriver> driver) : driver(std::move(driver)) {}

  Task<std::size_t> Read(std::span<Byte> into, CancelToken token) final;
  Task<> Write(ByteSpan bytes, CancelToken token) final;
  void Close() override { driver->Close(); }

 protected:
  // Done with a count of 0 is the end of the stream.
  virtual Progress ReadSome(int socket, std::span<Byte> into, std::size_t& count);
  virtual Progress WriteSome(int socket, ByteSpan bytes, std::size_t& count);

  const std::shared_ptr<SocketDriver> driver;

 private:
  std::atomic<bool> reading = false, writing = false;
};

// Marks a kind of call as running while it lives; InvalidOperationError when one does already.
class OnlyCall {
 public:
  OnlyCall(std::atomic<bool>& running, const char* call);
  OnlyCall(const OnlyCall&) = delete;
  ~OnlyCall() { running = false; }

 private:
  std::atomic<bool>& running;
};

Task<std::shared_ptr<SocketDriver>> ConnectSocket(std::string host, int port, CancelToken token);

// Prepares a new connection of a listener, before Accept returns it.
using Greeting = std::function<Task<std::shared_ptr<Stream>>(std::shared_ptr<SocketDriver>, CancelToken)>;
// The server's side of the handshake.
Greeting TlsGreeting(const TlsIdentity& identity);

}  // namespace runtime::detail
