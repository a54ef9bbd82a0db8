#include "runtime/callbacks.h"

namespace runtime::detail {
namespace {
thread_local Callback::Call* innermost = nullptr;
}

Callback::Call::Call(Callback& called) {
  std::lock_guard lock(called.gate);
  if (called.ended) return;
  ++called.calls;
  callback = &called;
  outer = std::exchange(innermost, this);
}

Callback::Call::~Call() {
  if (!callback) return;
  innermost = outer;
  std::lock_guard lock(callback->gate);
  --callback->calls;
  if (callback->ended) callback->idle.notify_all();
}

int Callback::CallsOnThisThread() const {
  int count = 0;
  for (const Call* call = innermost; call; call = call->outer) count += call->callback == this;
  return count;
}

void Callback::End() {
  const int mine = CallsOnThisThread();
  std::unique_lock lock(gate);
  ended = true;
  idle.wait(lock, [&] { return calls == mine; });
}

struct Callbacks::Shared {
  std::mutex gate;
  std::shared_ptr<const List> list;

  // The old list dies outside the lock: it may hold the last reference to a function.
  void Change(auto change) {
    std::shared_ptr<const List> old;
    std::lock_guard lock(gate);
    List next = list ? *list : List();
    change(next);
    old = std::exchange(list, next.empty() ? nullptr : std::make_shared<const List>(std::move(next)));
  }
};

Callbacks::Callbacks() : shared(std::make_shared<Shared>()) {}
Callbacks::~Callbacks() = default;

Subscription Callbacks::Add(std::shared_ptr<Callback> callback) {
  shared->Change([&](List& list) { list.push_back(callback); });
  return Subscription([home = std::weak_ptr(shared), callback = std::move(callback)] {
    if (auto alive = home.lock()) alive->Change([&](List& list) { std::erase(list, callback); });
    callback->End();
  });
}

std::shared_ptr<const Callbacks::List> Callbacks::Now() const {
  std::lock_guard lock(shared->gate);
  return shared->list;
}

void Callbacks::Clear() {
  shared->Change([](List& list) { list.clear(); });
}

}  // namespace runtime::detail
