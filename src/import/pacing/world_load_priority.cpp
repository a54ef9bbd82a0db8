/*
 * Reads and sets the load priority of the current flow, maps chunks onto the shared scale, and
 * promotes boosts by lowering their value before raising the counter that makes queues recompute
 * their keys.
 */
#include "import/pacing/world_load_priority.h"

#include <algorithm>
#include <optional>

#include "runtime/errors.h"

namespace orvessa {
namespace {

constexpr int LastRankClass = 3;
constexpr int LastRing = 499;  // stays ahead of the actors, who stand half a class behind

constinit FlowLocal<std::optional<int>> ambient;
constinit std::atomic<std::int64_t> promotions = 0;

int Checked(int priority) {
  if (priority < 0 || priority > WorldLoadPriority::Lowest) throw RangeError("No such load priority", "priority");
  return priority;
}

}  // namespace

int WorldLoadPriority::Current() { return ambient.Get().value_or(Default); }

WorldLoadPriority::Scope WorldLoadPriority::Use(int priority) { return ambient.Set(Checked(priority)); }

int WorldLoadPriority::World(int rankClass, int ring) {
  if (rankClass < 0 || rankClass > LastRankClass) throw RangeError("No such rank class", "rankClass");
  // The clamp keeps far rings inside their class: class 1 with ring 800 gives 1000 + 499 = 1499,
  // just ahead of Actor.
  return rankClass * ClassStep + std::clamp(ring, 0, LastRing);
}

std::int64_t WorldLoadPriority::Version() { return promotions; }

WorldLoadBoost::WorldLoadBoost(int priority) : value(Checked(priority)) {}

bool WorldLoadBoost::Promote(int priority) {
  for (int before = value; priority < before;) {
    // A failed exchange reloads before, so the loop ends once another thread has set an equally
    // urgent value.
    if (!value.compare_exchange_weak(before, priority)) continue;
    ++promotions;
    return true;
  }
  return false;
}

}  // namespace orvessa
