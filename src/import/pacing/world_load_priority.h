#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "measure/base.h"
#include "runtime/flow.h"

namespace orvessa {

// Priority of a load, on one scale for everything that competes for frames, network and memory. Lower values go first.
struct WorldLoadPriority {
  static constexpr int ClassStep = 1000, Lowest = 100'000;
  static constexpr double AgingPerSecond = 1000;  // a second of waiting counts as much as one class
  static constexpr int Immediate = 0, NearVisible = 1000, Actor = 1500, Far = 2000, Hidden = 3000, Upgrade = 5000;
  static constexpr int Default = 1500;

  using Scope = runtime::detail::FlowScope;

  static int Current();
  // Applies to everything that is started while the scope exists.
  [[nodiscard]] static Scope Use(int priority);
  // Priority of a chunk with rank class 0 to 3 in a ring of distance.
  static int World(int rankClass, int ring);
  // Returns the queue position of a request made at that time.
  static double Key(int priority, double seconds) { return seconds * AgingPerSecond + priority; }
  // Grows with every promotion of any boost. Queues compare it, to notice that their order may have changed.
  static std::int64_t Version();
};

// The priority of work that several wait for: that of the most urgent of them. Any thread.
class WorldLoadBoost {
 public:
  explicit WorldLoadBoost(int priority);

  int Value() const { return value; }
  // Returns false when the priority was already at least that urgent.
  bool Promote(int priority);

 private:
  std::atomic<int> value;
};

using SharedBoost = std::shared_ptr<WorldLoadBoost>;

}  // namespace orvessa
