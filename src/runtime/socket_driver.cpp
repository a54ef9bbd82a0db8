/*
 * Runs steps on a non-blocking socket and waits in between until it is ready. Run makes an attempt
 * under the lock and, if the step wants more, waits without the lock for a single shared thread to
 * report readiness, then tries again. Close destroys the watch under the same lock, so it never
 * cuts into a step, and the next attempt throws DisposedError.
 */
#include "runtime/socket_driver.h"

#include <pthread.h>

#include <asio/executor_work_guard.hpp>
#include <asio/io_context.hpp>
#include <asio/posix/basic_stream_descriptor.hpp>
#include <thread>

namespace runtime::detail {

namespace {

// One thread waits for all sockets, as long as the program runs.
asio::io_context& Reactor() {
  static asio::io_context* const context = [] {
    auto* const made = new asio::io_context;
    std::thread([made] {
      pthread_setname_np(pthread_self(), "Sockets");
      // Without this guard run() would return as soon as no socket is being waited for.
      const auto work = asio::make_work_guard(*made);
      made->run();
    }).detach();
    return made;
  }();
  return *context;
}

}  // namespace

struct SocketDriver::Watch : asio::posix::basic_stream_descriptor<asio::io_context::executor_type> {
  Watch() : basic_stream_descriptor(Reactor().get_executor()) {}
};

SocketDriver::SocketDriver(Descriptor socket) : watch(std::make_unique<Watch>()) {
  std::error_code error;
  watch->assign(socket.Get(), error);
  if (error) throw SocketErrorOf("Cannot watch the socket", error.value());
  // Only now does the watch own the number. Released earlier, it would leak when assign fails;
  // kept, it would be closed twice.
  socket.Release();
}

SocketDriver::~SocketDriver() = default;

Task<> SocketDriver::Run(Step step, CancelToken token) {
  for (;;) {
    token.ThrowIfCancelled();
    std::optional<Task<>> ready = Try(step);
    if (!ready) co_return;
    co_await ready->Until(token);
  }
}

std::optional<Task<>> SocketDriver::Try(const Step& step) {
  const std::lock_guard lock(mutex);
  if (!watch) throw DisposedError("Socket");
  const Progress progress = step(watch->native_handle());
  if (progress == Progress::Done) return std::nullopt;
  // Ignores how the wait ends, because the next attempt finds out what happened.
  TaskSource<> ready;
  // The callback holds its own copy of the source and nothing of the caller, which may be gone
  // after a cancel.
  watch->async_wait(progress == Progress::WantsRead ? Watch::wait_read : Watch::wait_write,
                    [ready](std::error_code) mutable { ready.SetResult(); });
  return ready.Task();
}

void SocketDriver::Close(const std::function<void()>& last) {
  const std::lock_guard lock(mutex);
  if (watch && last) last();
  watch.reset();
}

}  // namespace runtime::detail
