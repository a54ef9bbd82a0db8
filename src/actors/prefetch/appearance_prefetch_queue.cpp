/*
 * Keeps the set of wanted models and prepares them one after another in a coroutine. Reset must
 * set the identities first. Each Reconcile then checks the list, lets Select carry over what is
 * known about each key, and lets Fill move eligible keys to the pending line, from which Pump
 * takes them. Finish records each result, and Pump calls Fill again to use the freed place. The
 * pending line holds only selected keys, which the lookups with at() rely on.
 */
#include "actors/prefetch/appearance_prefetch_queue.h"

#include <algorithm>
#include <set>

#include "runtime/text.h"

namespace orvessa {
namespace {

using Kind = AppearancePrefetchEvent::Kind;

constexpr int LongestText = 2048;

bool IsIdentity(std::string_view text) { return !IsBlank(text) && Length16(text) <= LongestText; }

}  // namespace

bool AppearancePrefetchKey::IsValid() const {
  return IsIdentity(sessionIdentity) && IsIdentity(contentIdentity) && IsIdentity(modelIdentity);
}

AppearancePrefetchQueue::~AppearancePrefetchQueue() {
  StopTasks();
  if (running) running->cancel.Cancel();
}

void AppearancePrefetchQueue::Reset(std::string sessionIdentity, std::string contentIdentity) {
  // Both are checked before anything is assigned, so a rejected call leaves the old session in
  // place.
  if (!IsIdentity(sessionIdentity) || !IsIdentity(contentIdentity))
    throw ArgumentError("Exact session and content identities are required");
  session = std::move(sessionIdentity);
  content = std::move(contentIdentity);
  completed.Clear();
  // Must be set before Select, which cancels the running preparation. Finish may run inside that
  // cancel, and it reads this flag to report Stale instead of Cancelled.
  if (running) running->stale = true;
  Select({});
}

void AppearancePrefetchQueue::Reconcile(std::span<const AppearancePrefetchInterest> interests) {
  if (session.empty()) throw InvalidOperationError("Reset with exact identities before selecting actors");
  if (interests.size() > MaximumActors * MaximumModelsPerActor)
    throw ArgumentError("Selected appearance interests exceed actor/job limits");
  // Wanted throws on a bad list before Select has touched any state.
  Select(Wanted(interests));
  Fill();
  // A pump that is still running finds the new pending keys itself. Starting a second one would
  // break the rule of one preparation at a time.
  if (pump.IsCompleted() && !pending.empty()) pump = Pump();
}

// Each key once, in the order in which they are first named.
std::vector<AppearancePrefetchKey> AppearancePrefetchQueue::Wanted(
    std::span<const AppearancePrefetchInterest> interests) {
  struct Actor {
    std::int64_t generation;
    std::set<std::string_view> models{};
  };
  std::map<std::int64_t, Actor> actors;
  // Shared by all actors, while the set in Actor counts per actor. A model wanted by three actors
  // is queued once but counts towards the limit of each. The views point into the caller's list,
  // which outlives this call.
  std::set<std::string_view> seen;
  std::vector<Key> wanted;
  // Counted locally and added to the totals at the end, so a list that throws halfway does not
  // change them.
  int missing = 0, stale = 0;
  for (const auto& [actorId, generation, key] : interests) {
    Actor& actor = actors.try_emplace(actorId, Actor{generation}).first->second;
    if (actor.generation != generation) throw ArgumentError("One actor has conflicting appearance generations");
    if (actors.size() > MaximumActors) throw ArgumentError("Selected appearance actors exceed capacity");
    if (!key.IsValid()) {
      ++missing;
    } else if (key.sessionIdentity != session || key.contentIdentity != content) {
      ++stale;
    } else {
      actor.models.insert(key.modelIdentity);
      if (actor.models.size() > MaximumModelsPerActor)
        throw ArgumentError("One actor has more than twelve appearance jobs");
      if (seen.insert(key.modelIdentity).second) wanted.push_back(key);
    }
  }
  totals.missingBindings += missing;
  totals.staleInterests += stale;
  return wanted;
}

void AppearancePrefetchQueue::Select(std::vector<Key> wanted) {
  ++revision;
  order = std::move(wanted);
  auto before = std::exchange(selected, {});
  for (const Key& key : order) {
    // A key that stays selected keeps its attempts and retry time. One that was dropped and comes
    // back starts with a fresh count.
    if (before.contains(key)) {
      selected.insert(before.extract(key));
    } else if (const std::int64_t* bytes = completed.Find(key.modelIdentity)) {
      selected[key].prepared = true;
      // Marks the model as recently used, so that Finish evicts others before it.
      completed.MoveToEnd(key.modelIdentity);
      ++totals.cacheHits;
      Emit({Kind::CacheHit, key, *bytes});
    } else {
      selected[key];
    }
  }
  std::erase_if(pending, [&](const Key& key) {
    if (selected.contains(key)) return false;
    ++totals.cancelled;
    Emit({Kind::Cancelled, key});
    return true;
  });
  // Cancels through a copy, because the preparation may end inside the call.
  if (running && !selected.contains(running->key)) CancelSource(running->cancel).Cancel();
}

void AppearancePrefetchQueue::Fill() {
  for (const Key& key : order) {
    Selection& selection = selected.at(key);
    // A key stays scheduled from here until Finish, so one that is waiting or being prepared is
    // not queued twice.
    if (selection.prepared || selection.scheduled || selection.attempts >= MaximumAttempts) continue;
    // A retry needs both a newer revision and the delay. A key that failed at 10 s in revision 7
    // waits for revision 8 or later and for 15 s.
    if (selection.attempts > 0 && (selection.failedRevision == revision || clock.Now() < selection.retryAt)) continue;
    // Keys left over stay unscheduled, and a later Fill takes them in order. The counter grows
    // once for a call that stops here, not once per key.
    if (pending.size() >= PendingCapacity) return void(++totals.capacityDeferrals);
    selection.scheduled = true;
    pending.push_back(key);
  }
}

Task<> AppearancePrefetchQueue::Pump() {
  while (!pending.empty()) {
    co_await NextFrame();
    // Reconcile or Reset may have emptied the line during the wait for the frame.
    if (pending.empty()) break;
    running.emplace(Running{std::move(pending.front())});
    pending.pop_front();
    ++selected.at(running->key).attempts;
    ++totals.started;
    AppearancePrefetchEvent outcome{Kind::Prepared, running->key};
    const double started = clock.Now();
    try {
      outcome.bytes = co_await prepare(outcome.key, running->cancel.Token());
      if (outcome.bytes < 0) throw InvalidOperationError("Appearance prepare returned a negative byte count");
    } catch (const std::exception& error) {
      outcome.kind = Kind::Failed;
      outcome.bytes = 0;
      outcome.error = Cut16(Concat(ErrorName(error), ": ", error.what()), LongestText);
    }
    outcome.durationUs = std::int64_t((clock.Now() - started) * 1e6);
    Finish(std::move(outcome));
    Fill();
  }
}

void AppearancePrefetchQueue::Finish(AppearancePrefetchEvent outcome) {
  const Running work = *std::exchange(running, std::nullopt);
  // This has to come before the lookup below. A cancelled key has left the selection, or has been
  // selected again with a fresh state that this old result must not touch.
  if (work.cancel.IsCancelled()) {
    ++(work.stale ? totals.staleCompletions : totals.cancelled);
    return Emit({work.stale ? Kind::Stale : Kind::Cancelled, work.key, 0, outcome.durationUs});
  }
  Selection& selection = selected.at(work.key);
  selection.scheduled = false;
  selection.prepared = outcome.kind == Kind::Prepared;
  if (selection.prepared) {
    ++totals.prepared;
    totals.bytes += outcome.bytes;
    completed.Set(work.key.modelIdentity, outcome.bytes);
    if (completed.size() > CompletedCapacity) completed.Remove(std::string(completed.begin()->first));
  } else {
    ++totals.failures;
    totals.lastError = outcome.error;
    selection.failedRevision = revision;
    selection.retryAt = clock.Now() + RetryDelaySeconds;
  }
  Emit(std::move(outcome));
}

void AppearancePrefetchQueue::Emit(AppearancePrefetchEvent event) {
  if (events.size() >= EventCapacity) {
    events.pop_front();
    ++totals.droppedEvents;
  }
  events.push_back(std::move(event));
}

bool AppearancePrefetchQueue::IsPrepared(const Key& key) const {
  // The selection decides first, so a selected key stays prepared even after its entry in
  // `completed` has been evicted.
  if (const auto found = selected.find(key); found != selected.end()) return found->second.prepared;
  return key.sessionIdentity == session && key.contentIdentity == content && completed.Contains(key.modelIdentity);
}

AppearancePrefetchSnapshot AppearancePrefetchQueue::Snapshot() const {
  AppearancePrefetchSnapshot now = totals;
  now.used = int(selected.size());
  now.queued = int(pending.size());
  now.active = running.has_value();
  now.completed = int(completed.size());
  return now;
}

}  // namespace orvessa
