/*
 * Makes TCP connections, and accepts them on a loopback port. Connecting looks the host up on a
 * worker, then tries the addresses, each with a socket of its own, until one answers. On the
 * server's side a detached loop accepts whatever is pending and starts a greeting for each
 * connection; a finished greeting puts its stream into a queue, from which Accept takes it or
 * waits. One mutex guards the queue, the failure and the wake-up that join the two sides.
 */
#include "runtime/socket.h"

#include <netinet/in.h>
#include <netinet/tcp.h>

#include <deque>

#include "runtime/socket_stream.h"

namespace runtime {

using namespace detail;

namespace {

std::shared_ptr<SocketDriver> DriveTcp(Descriptor socket) {
  SwitchOn(socket.Get(), IPPROTO_TCP, TCP_NODELAY);
  SwitchOn(socket.Get(), SOL_SOCKET, SO_KEEPALIVE);
  return std::make_shared<SocketDriver>(std::move(socket));
}

// Asked again, the system tells how the first call went.
Progress TryConnect(int socket, SocketAddress& address, const std::string& failure) {
  // A refused address typically gives EINPROGRESS first, which waits until the socket is writable,
  // and ECONNREFUSED on the second call, which is thrown.
  if (::connect(socket, address.Raw(), address.size) == 0 || errno == EISCONN) return Progress::Done;
  if (errno != EINPROGRESS && errno != EALREADY) throw SocketErrorOf(failure);
  return Progress::WantsWrite;
}

Task<std::shared_ptr<Stream>> PlainGreeting(std::shared_ptr<SocketDriver> driver, CancelToken) {
  co_return std::make_shared<SocketStream>(std::move(driver));
}

}  // namespace

Task<std::shared_ptr<SocketDriver>> detail::ConnectSocket(std::string host, int port, CancelToken token) {
  co_await ToWorker();
  // Copies host and port, because the lookup can outlive this coroutine after a cancel.
  Task<std::vector<SocketAddress>> lookup = RunOnWorker([host, port] { return Resolve(host, port); }, token);
  lookup.Ignore();  // a lookup cannot be stopped, and may fail long after a cancel
  std::vector<SocketAddress> addresses = co_await lookup.Until(token);

  const std::string failure = "Cannot connect to " + host + ":" + std::to_string(port);
  std::exception_ptr firstError;
  for (SocketAddress& address : addresses) {
    try {
      const auto driver = DriveTcp(NewSocket(address.Family(), SOCK_STREAM));
      co_await driver->Run([&](int socket) { return TryConnect(socket, address, failure); }, token);
      token.ThrowIfCancelled();
      co_return driver;
    } catch (const SocketError& error) {
      // Prefers a refusal to errors of address families that this device cannot reach at all.
      if (!firstError || error.reason == SocketError::Reason::Refused) firstError = std::current_exception();
    }
  }
  // A cancel during the last failed attempt is reported as a cancel, not as a socket error.
  token.ThrowIfCancelled();
  // Not null here: Resolve returns at least one address, and each one has failed by now.
  std::rethrow_exception(firstError);
}

Task<std::shared_ptr<Stream>> ConnectTcp(std::string host, int port, CancelToken token) {
  co_await ToWorker();
  co_return std::make_shared<SocketStream>(co_await ConnectSocket(std::move(host), port, token));
}

// Greets every connection as it comes, so that a silent client holds up nobody.
class Listener::Acceptor final : public WorkerTasks {
 public:
  static std::shared_ptr<Acceptor> Start(int port, Greeting greeting) {
    // Binds and listens before the loop starts, so a port that is taken throws from the
    // constructor of Listener.
    Descriptor socket = BindToLoopback(SOCK_STREAM, port);
    if (::listen(socket.Get(), SOMAXCONN) != 0) throw SocketErrorOf("Cannot listen");
    auto acceptor = std::make_shared<Acceptor>(std::move(socket), std::move(greeting));
    acceptor->Listen().Detach();
    return acceptor;
  }

  Acceptor(Descriptor socket, Greeting greeting)
      : port(LocalPort(socket)),
        driver(std::make_shared<SocketDriver>(std::move(socket))),
        greeting(std::move(greeting)) {}

  Task<std::shared_ptr<Stream>> Accept(CancelToken token) {
    const OnlyCall call(accepting, "accept");
    for (;;) {
      token.ThrowIfCancelled();
      TaskSource<> next;
      {
        const std::lock_guard lock(mutex);
        if (failure) std::rethrow_exception(failure);
        if (!ready.empty()) {
          std::shared_ptr<Stream> stream = std::move(ready.front());
          ready.pop_front();
          co_return stream;
        }
        // Set under the lock that found the queue empty, so a stream that arrives next completes
        // this source and is not missed.
        changed = next;
      }
      co_await next.Task().Until(token);
    }
  }

  void Close(std::exception_ptr reason) {
    {
      const std::lock_guard lock(mutex);
      if (!failure) failure = std::move(reason);
      ready.clear();
      changed.SetResult();
    }
    // Outside the mutex: AcceptAll starts greetings while the driver's lock is held, and Greet
    // takes this mutex, so the opposite order could deadlock.
    driver->Close();
    closing.Cancel();
  }

  // Must be declared before the driver: members are initialised in this order, and the driver
  // takes over the socket that the port is read from.
  const int port;

 private:
  Task<> Listen() {
    try {
      // The step never reports Done and no token is passed, so this wait ends only with an
      // exception.
      co_await driver->Run([this](int socket) { return AcceptAll(socket); }, {});
    } catch (const Error&) {
      Close(std::current_exception());
    }
  }

  // Empties the system's queue in one step. A connection that was aborted while it waited there is
  // skipped; other errors end the listener through Listen.
  Progress AcceptAll(int socket) {
    for (;;) {
      const int accepted = ::accept4(socket, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
      if (accepted >= 0) {
        Greet(DriveTcp(Descriptor(accepted))).Ignore();  // a failed handshake is the client's affair
      } else if (errno == EAGAIN) {
        return Progress::WantsRead;
      } else if (errno != ECONNABORTED) {
        throw SocketErrorOf("Cannot accept a connection");
      }
    }
  }

  Task<> Greet(std::shared_ptr<SocketDriver> connection) {
    std::shared_ptr<Stream> stream = co_await greeting(std::move(connection), closing.Token());
    const std::lock_guard lock(mutex);
    // Streams are queued in the order in which their greetings finish, not in which the clients
    // came. One that finishes after Close is dropped.
    if (!failure) ready.push_back(std::move(stream));
    changed.SetResult();
  }

  const std::shared_ptr<SocketDriver> driver;
  const Greeting greeting;
  CancelSource closing;
  std::atomic<bool> accepting = false;
  std::mutex mutex;
  std::deque<std::shared_ptr<Stream>> ready;
  std::exception_ptr failure;
  TaskSource<> changed;
};

Listener::Listener(int port) : acceptor(Acceptor::Start(port, PlainGreeting)) {}

Listener::Listener(const TlsIdentity& identity, int port) : acceptor(Acceptor::Start(port, TlsGreeting(identity))) {}

Listener::~Listener() { Close(); }

int Listener::Port() const { return acceptor->port; }

Task<std::shared_ptr<Stream>> Listener::Accept(CancelToken token) { return acceptor->Accept(std::move(token)); }

void Listener::Close() { acceptor->Close(std::make_exception_ptr(DisposedError("Listener"))); }

}  // namespace runtime
