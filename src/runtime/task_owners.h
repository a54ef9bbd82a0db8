#pragma once

#include <memory>
#include <utility>

#include "runtime/task_state.h"

// The class of a coroutine decides how long it lives and where it goes on after a wait:
//   member of a MainTasks class    ends with its object                 goes on on the main thread
//   member of a WorkerTasks class  keeps its object alive               goes on on a worker
//   free or static function        runs to its end                      goes on where it waited
namespace runtime {

namespace detail {
class PromiseBase;
}

// Base class for features, windows and engine components. The first statement of the derived class's destructor must be
// StopTasks().
class MainTasks {
 public:
  MainTasks() = default;
  MainTasks(const MainTasks&) = delete;
  MainTasks& operator=(const MainTasks&) = delete;

  // Ends all waiting coroutines of this object inside the call, newest first: their locals are destroyed, their tasks
  // end as cancelled. One that is running goes on to its next wait and ends there. New ones may start afterwards.
  void StopTasks() noexcept;

  // Wraps a callback for the main thread so that it does nothing after StopTasks.
  template <class F>
  auto Guarded(F function) {
    if (!alive) alive = std::make_shared<char>();
    return [function = std::move(function), alive = std::weak_ptr(alive)](auto&&... arguments) mutable {
      if (!alive.expired()) function(std::forward<decltype(arguments)>(arguments)...);
    };
  }

 protected:
  ~MainTasks();

 private:
  friend detail::PromiseBase;
  void Adopt(detail::OwnedFrame& frame);
  void Release(detail::OwnedFrame& frame);

  detail::OwnedFrame* newest = nullptr;
  std::shared_ptr<char> alive;
  bool mustStop = false;
};

// Base class for connections, downloads and banks. Create objects with make_shared; a constructor cannot start their
// coroutines yet.
class WorkerTasks : public std::enable_shared_from_this<WorkerTasks> {
 protected:
  // Shared(this): for a callback or a worker job that needs the object.
  template <class Self>
  std::shared_ptr<Self> Shared(Self* self) const {
    return {shared_from_this(), self};
  }
};

}  // namespace runtime
