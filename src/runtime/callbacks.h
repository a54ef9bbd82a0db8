#pragma once

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "runtime/subscription.h"

// Shared parts of events, log sinks and cancellation: functions that can be ended while they run.
namespace runtime::detail {

class Callback {
 public:
  // Marks the callback as running on this thread for its lifetime. False when the callback has ended.
  class Call {
   public:
    explicit Call(Callback& callback);
    Call(const Call&) = delete;
    ~Call();
    explicit operator bool() const { return callback != nullptr; }

   private:
    friend Callback;
    Callback* callback = nullptr;
    Call* outer = nullptr;
  };

  virtual ~Callback() = default;
  // Prevents new calls, and waits for calls on other threads.
  void End();
  int CallsOnThisThread() const;

 private:
  std::mutex gate;
  std::condition_variable idle;
  int calls = 0;
  bool ended = false;
};

template <class... A>
struct CallbackOf final : Callback {
  explicit CallbackOf(std::function<void(A...)> function) : function(std::move(function)) {}
  std::function<void(A...)> function;
};

// Callbacks in order of subscription. The list is replaced, never changed, so whoever walks it holds no lock.
class Callbacks {
 public:
  using List = std::vector<std::shared_ptr<Callback>>;

  Callbacks();
  Callbacks(const Callbacks&) = delete;
  ~Callbacks();

  Subscription Add(std::shared_ptr<Callback> callback);
  // Null when there are none.
  std::shared_ptr<const List> Now() const;
  void Clear();

 private:
  struct Shared;
  std::shared_ptr<Shared> shared;
};

}  // namespace runtime::detail
