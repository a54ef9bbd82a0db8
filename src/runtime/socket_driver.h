#pragma once

#include <functional>
#include <memory>
#include <mutex>

#include "runtime/cancel.h"
#include "runtime/socket_address.h"
#include "runtime/task.h"

namespace runtime::detail {

// What one try on a socket came to.
enum class Progress { Done, WantsRead, WantsWrite };

// A socket that never blocks, and the waiting for it. Data moves only inside a step, on the thread of the caller or on
// a worker; a wait holds none of the caller's memory, so a cancel can end it at any moment.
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
  // None when the step is done.
  std::optional<Task<>> Try(const Step& step);

  struct Watch;
  std::mutex mutex;
  std::unique_ptr<Watch> watch;  // null once closed
};

}  // namespace runtime::detail
