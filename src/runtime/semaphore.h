#pragma once

#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <optional>

#include "runtime/task.h"

namespace runtime {

namespace detail {
class Permits;
}

// A permit of a semaphore or lock, returned when it is destroyed, even if its waiter was cancelled or destroyed in the
// moment of the grant.
class Permit {
 public:
  Permit() = default;
  Permit(Permit&&) noexcept = default;
  Permit& operator=(Permit other) noexcept {
    from.swap(other.from);
    return *this;
  }
  ~Permit() { Release(); }

  void Release();
  explicit operator bool() const { return from != nullptr; }

 private:
  friend detail::Permits;
  explicit Permit(std::shared_ptr<detail::Permits> from) : from(std::move(from)) {}
  std::shared_ptr<detail::Permits> from;
};

class detail::Permits : public std::enable_shared_from_this<Permits> {
 public:
  Permits(int count, std::shared_ptr<std::mutex> gate) : gate(std::move(gate)), free(count) {}
  Task<Permit> Acquire(const CancelToken& token);
  std::optional<Permit> TryAcquire();
  int Free();
  void TakeBack();

 private:
  const std::shared_ptr<std::mutex> gate;
  int free;
  std::list<std::weak_ptr<StateOf<Permit>>> waiting;
};

// Limits the number of permits in use. They are granted in the order of the calls; a free one at once, without a wait.
// Any thread. The semaphore may be destroyed before its permits.
class Semaphore {
 public:
  explicit Semaphore(int count) : permits(std::make_shared<detail::Permits>(count, std::make_shared<std::mutex>())) {}
  Semaphore(const Semaphore&) = delete;

  Task<Permit> Acquire(CancelToken token = {}) { return permits->Acquire(token); }
  std::optional<Permit> TryAcquire() { return permits->TryAcquire(); }
  int Free() const { return permits->Free(); }

 private:
  std::shared_ptr<detail::Permits> permits;
};

// One holder for each key. A key is remembered while it is held or awaited. Any thread.
template <class K>
class KeyedLocks {
 public:
  Task<Permit> Acquire(K key, CancelToken token = {}) { return LockOf(key)->Acquire(token); }
  std::optional<Permit> TryAcquire(K key) { return LockOf(key)->TryAcquire(); }

  std::size_t size() const {
    std::lock_guard lock(table->gate);
    return table->locks.size();
  }

 private:
  struct Table {
    std::mutex gate;
    std::map<K, std::weak_ptr<detail::Permits>> locks;

    void Forget(const K& key) {
      std::lock_guard lock(gate);
      if (auto found = locks.find(key); found != locks.end() && found->second.expired()) locks.erase(found);
    }
  };

  // A lock exists as long as its permit, which passes from holder to waiter. All locks share the mutex of the table:
  // otherwise the holder of a new lock might not see what was written under the previous lock of that key.
  std::shared_ptr<detail::Permits> LockOf(const K& key) {
    std::lock_guard lock(table->gate);
    std::weak_ptr<detail::Permits>& known = table->locks[key];
    if (auto alive = known.lock()) return alive;
    std::shared_ptr<detail::Permits> fresh(new detail::Permits(1, {table, &table->gate}),
                                           [home = std::weak_ptr(table), key](auto* unused) {
                                             delete unused;
                                             if (auto alive = home.lock()) alive->Forget(key);
                                           });
    known = fresh;
    return fresh;
  }

  std::shared_ptr<Table> table = std::make_shared<Table>();
};

}  // namespace runtime
