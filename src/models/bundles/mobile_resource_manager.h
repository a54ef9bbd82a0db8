#pragma once

#include <functional>
#include <map>
#include <memory>

#include "measure/base.h"
#include "runtime/task.h"
#include "runtime/text.h"

namespace orvessa {

struct ResourceBudgetExceededException : IoError {
  ResourceBudgetExceededException() : IoError("Mobile resource budget is occupied by active resources") {}
};

// Keeps a resource loaded until the lease is destroyed, on the main thread.
template <class T>
class ResourceLease {
 public:
  ResourceLease(T value, Subscription hold) : value(std::move(value)), hold(std::move(hold)) {}

  const T& Value() const {
    if (!hold) throw DisposedError("ResourceLease");
    return value;
  }
  void Dispose() { hold.Reset(); }

 private:
  T value;
  Subscription hold;
};

// Resources of one kind under one memory budget. Unused ones stay until their memory is needed; a resource that does
// not fit even then is refused at once. Main thread. The manager may be destroyed before its leases.
template <class T>
class MobileResourceManager {
 public:
  using Lease = ResourceLease<T*>;
  using Size = std::function<std::int64_t(const std::string& key)>;
  using Load = std::function<Task<std::unique_ptr<T>>(std::string key, CancelToken)>;

  MobileResourceManager(std::int64_t budgetBytes, Size size, Load load)
      : state(new State{budgetBytes, std::move(size), std::move(load)}) {
    if (budgetBytes < 1) throw RangeError("A budget needs room for something", "budgetBytes");
    if (!state->size || !state->load) throw NullArgumentError(state->size ? "load" : "size");
  }
  MobileResourceManager(const MobileResourceManager&) = delete;
  ~MobileResourceManager() { Dispose(); }

  // Callers for one key share the load, which is cancelled when the last of them has left.
  Task<Lease> AcquireAsync(std::string key, CancelToken token = {}) { return Acquire(state, std::move(key), token); }
  // Loads the resource and leaves it unused.
  Task<> PrepareAsync(std::string key, CancelToken token = {}) { return Drop(AcquireAsync(std::move(key), token)); }
  void TrimUnused() { state->TrimTo(0); }

  // Frees everything. Leased resources stay until their last lease ends.
  void Dispose() {
    state->disposed = true;
    for (const auto& [key, entry] : std::map(state->entries)) {
      entry->Abandon();
      state->Settle(*entry);
    }
  }

  std::int64_t BudgetBytes() const { return state->budgetBytes; }
  // Includes resources that are still loading.
  std::int64_t ReservedBytes() const { return state->reservedBytes; }
  int Count() const { return static_cast<int>(state->entries.size()); }
  std::int64_t Hits() const { return state->hits; }
  std::int64_t Loads() const { return state->loads; }

 private:
  struct Entry {
    void Abandon() {
      draining = true;
      if (loading) cancellation.Cancel();
    }

    std::string key;
    std::int64_t bytes = 0, touch = 0;
    int holders = 0;  // number of waiting callers and leases
    bool loading = true, draining = false;
    std::unique_ptr<T> value{};
    CancelSource cancellation{};
    TaskSource<> ready{};
  };

  struct State {
    std::shared_ptr<Entry> Admit(const std::string& key) {
      const std::int64_t bytes = size(key);
      if (bytes < 1 || bytes > budgetBytes) throw ResourceBudgetExceededException();
      TrimTo(budgetBytes - bytes);
      if (reservedBytes > budgetBytes - bytes) throw ResourceBudgetExceededException();
      reservedBytes += bytes;
      ++loads;
      return entries[key] = std::make_shared<Entry>(Entry{key, bytes});
    }

    // Removes unused entries, the least recently used first.
    void TrimTo(std::int64_t target) {
      while (reservedBytes > target) {
        std::shared_ptr<Entry> oldest;
        for (const auto& [key, entry] : entries)
          if (entry->holders == 0 && !entry->loading && (!oldest || entry->touch < oldest->touch)) oldest = entry;
        if (!oldest) return;
        Remove(*oldest);
      }
    }

    // Called after every change. Decides what happens to an entry that nobody holds.
    void Settle(Entry& entry) {
      if (entry.holders > 0) return;
      if (entry.loading) return entry.Abandon();
      if (entry.draining || !entry.value) Remove(entry);
    }

    // The value is destroyed last, because it may hold leases of this same manager.
    void Remove(Entry& entry) {
      const auto found = entries.find(entry.key);
      if (found == entries.end() || found->second.get() != &entry) return;
      entries.erase(found);
      reservedBytes -= entry.bytes;
      entry.value.reset();
    }

    const std::int64_t budgetBytes;
    const Size size;
    const Load load;
    std::map<std::string, std::shared_ptr<Entry>> entries{};
    std::int64_t reservedBytes = 0, hits = 0, loads = 0, clock = 0;
    bool disposed = false;
  };

  static Task<Lease> Acquire(std::shared_ptr<State> state, std::string key, CancelToken token) {
    if (!MainThread::IsCurrent()) throw InvalidOperationError("Resource manager must use its owner context");
    if (state->disposed) throw DisposedError("MobileResourceManager");
    if (IsBlank(key)) throw ArgumentError("Resource identity required");
    token.ThrowIfCancelled();
    const bool known = state->entries.contains(key);
    const std::shared_ptr<Entry> entry = known ? state->entries[key] : state->Admit(key);
    if (entry->draining) throw ResourceBudgetExceededException();
    state->hits += known;

    ++entry->holders;
    Subscription hold([state, entry] {
      --entry->holders;
      entry->touch = ++state->clock;
      state->Settle(*entry);
    });
    if (!known) Fill(state, entry).Detach();
    co_await entry->ready.Task().Until(token);
    token.ThrowIfCancelled();
    if (state->disposed) throw DisposedError("MobileResourceManager");
    co_return Lease(entry->value.get(), std::move(hold));
  }

  static Task<> Fill(std::shared_ptr<State> state, std::shared_ptr<Entry> entry) {
    entry->ready.Task().Ignore();
    try {
      entry->value = co_await state->load(entry->key, entry->cancellation.Token());
      if (!entry->value) throw DataError("Resource loader returned no resource");
    } catch (...) {
      if (!state->disposed) entry->ready.SetError(std::current_exception());
    }
    entry->ready.SetResult();
    entry->loading = false;
    state->Settle(*entry);
  }

  static Task<> Drop(Task<Lease> lease) { co_await std::move(lease); }

  const std::shared_ptr<State> state;
};

}  // namespace orvessa
