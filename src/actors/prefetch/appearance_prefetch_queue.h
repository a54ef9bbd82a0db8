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

  std::string sessionIdentity, contentIdentity, jobIdentity;
};

// An actor, as he looks in one generation of his appearance, wants this prepared.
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
  // Since the queue was made.
  std::int64_t started = 0, prepared = 0, cacheHits = 0, bytes = 0, failures = 0, cancelled = 0, staleCompletions = 0;
  std::int64_t missingBindings = 0, staleInterests = 0, capacityDeferrals = 0, droppedEvents = 0;
  std::string lastError;
};

// Is told again and again all that is wanted, and prepares it one at a time, so that it never competes with what
// somebody waits for. It drops what nobody wants any more, and tries what fails three times.
class AppearancePrefetchQueue final : public MainTasks {
 public:
  static constexpr std::size_t MaximumActors = 256, MaximumJobsPerActor = 12;
  static constexpr std::size_t PendingCapacity = 32, CompletedCapacity = 128, EventCapacity = 64;
  static constexpr int MaximumAttempts = 3;
  static constexpr double RetryDelaySeconds = 5;
  using Key = AppearancePrefetchKey;
  using Prepare = std::function<Task<std::int64_t>(const Key&, CancelToken)>;  // gives its bytes

  AppearancePrefetchQueue(Prepare prepare, Clock& clock) : prepare(std::move(prepare)), clock(clock) {}
  ~AppearancePrefetchQueue();

  // Forgets everything. From now on only keys with these identities count.
  void Reset(std::string sessionIdentity, std::string contentIdentity);
  // Replaces what is wanted, the most urgent first. A failed key is tried again only after such a call. What is
  // refused changes nothing.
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
  OrderedMap<std::string, std::int64_t> completed;  // bytes by job, the least recently used first
  std::deque<AppearancePrefetchEvent> events;
  AppearancePrefetchSnapshot totals;
};

}  // namespace orvessa
