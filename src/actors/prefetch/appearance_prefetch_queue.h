#pragma once

#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "measure/base.h"
#include "runtime/collections.h"
#include "runtime/task.h"

namespace orvessa {

struct AppearancePrefetchKey {
  bool IsValid() const;
  auto operator<=>(const AppearancePrefetchKey&) const = default;

  std::string sessionIdentity, contentIdentity, modelIdentity;
};

// Request by an actor, for one generation of its appearance, to prepare a key.
struct AppearancePrefetchInterest {
  bool operator==(const AppearancePrefetchInterest&) const = default;

  std::int64_t actorId, generation;
  AppearancePrefetchKey key;
};

struct AppearancePrefetchEvent {
  enum class Kind { Prepared, CacheHit, Failed, Cancelled, Stale };

  Kind kind;
  AppearancePrefetchKey key;
  std::int64_t bytes = 0, durationUs = 0;
  std::string error{};
};

struct AppearancePrefetchSnapshot {
  int used = 0, queued = 0, active = 0, completed = 0;
  // Totals since the queue was created.
  std::int64_t started = 0, prepared = 0, cacheHits = 0, bytes = 0, failures = 0, cancelled = 0, staleCompletions = 0;
  std::int64_t missingBindings = 0, staleInterests = 0, capacityDeferrals = 0, droppedEvents = 0;
  std::string lastError;
};

// Prepares the requested models one at a time, so that it never competes with loads that somebody is waiting for. The
// complete list of requests is passed again and again: requests no longer on it are dropped, and failures are tried
// three times.
class AppearancePrefetchQueue final : public MainTasks {
 public:
  static constexpr std::size_t MaximumActors = 256, MaximumModelsPerActor = 12;
  static constexpr std::size_t PendingCapacity = 32, CompletedCapacity = 128, EventCapacity = 64;
  static constexpr int MaximumAttempts = 3;
  static constexpr double RetryDelaySeconds = 5;
  using Key = AppearancePrefetchKey;
  using Prepare = std::function<Task<std::int64_t>(const Key&, CancelToken)>;  // returns the number of bytes

  AppearancePrefetchQueue(Prepare prepare, Clock& clock) : prepare(std::move(prepare)), clock(clock) {}
  ~AppearancePrefetchQueue();

  // Forgets everything. From now on only keys with these identities count.
  void Reset(std::string sessionIdentity, std::string contentIdentity);
  // Replaces the list of requests, the most urgent first. A failed key is retried only after such a call. A rejected
  // list changes nothing.
  void Reconcile(std::span<const AppearancePrefetchInterest> interests);

  bool IsPrepared(const Key& key) const;
  AppearancePrefetchSnapshot Snapshot() const;
  std::deque<AppearancePrefetchEvent> DrainEvents() { return std::exchange(events, {}); }
  bool HasEvents() const { return !events.empty(); }
  Task<> WhenIdle() const { return pump; }

 private:
  struct Selection {
    bool prepared = false, scheduled = false;
    int attempts = 0;
    std::int64_t failedRevision = 0;
    double retryAt = 0;
  };
  struct Running {
    Key key;
    CancelSource cancel{};
    bool stale = false;
  };

  std::vector<Key> Wanted(std::span<const AppearancePrefetchInterest> interests);
  void Select(std::vector<Key> wanted);
  void Fill();
  Task<> Pump();
  void Finish(AppearancePrefetchEvent outcome);
  void Emit(AppearancePrefetchEvent event);

  const Prepare prepare;
  Clock& clock;
  std::string session, content;
  std::int64_t revision = 0;
  std::vector<Key> order;
  std::map<Key, Selection> selected;
  std::deque<Key> pending;
  std::optional<Running> running;
  Task<> pump = Task<>::Done();
  OrderedMap<std::string, std::int64_t> completed;  // bytes by model, the least recently used first
  std::deque<AppearancePrefetchEvent> events;
  AppearancePrefetchSnapshot totals;
};

}  // namespace orvessa
