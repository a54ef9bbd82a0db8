#pragma once

#include <functional>
#include <memory>
#include <mutex>

#include "runtime/cancel.h"
#include "runtime/socket_address.h"
#include "runtime/task.h"

namespace runtime::detail {

// The result of one attempt on a socket.
enum class Progress { Done, WantsRead, WantsWrite };

// A non-blocking socket, and the waiting for it. Data moves only inside a step, on the thread of the caller or on a
// worker; a wait uses none of the caller's memory, so a cancellation can end it at any moment.
class SocketDriver final : public WorkerTasks {
 public:
  using Step = std::function<Progress(int socket)>;

  explicit SocketDriver(Descriptor socket);
  ~SocketDriver();

  // Tries the step whenever the socket is ready for it, until it is done. No two steps run at the same time.
  Task<> Run(Step step, CancelToken token);
  // `last` runs like a step, unless the socket was closed already.
  void Close(const std::function<void()>& last = {});

 private:
  // Runs the step once. Empty when it is done, otherwise a task that waits for the socket.
  std::optional<Task<>> Try(const Step& step);

  struct Watch;
  std::mutex mutex;
  std::unique_ptr<Watch> watch;  // null once closed
};

}  // namespace runtime::detail
