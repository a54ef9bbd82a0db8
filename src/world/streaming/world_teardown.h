#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <vector>

#include "engine/scene/scene_object.h"
#include "runtime/subscription.h"
#include "settings/base.h"

namespace orvessa {

// Destroys discarded parts of the world over several frames, a few milliseconds in each, because destroying a whole
// region at once would stall the picture. The destructor finishes all that is left. Main thread.
class WorldTeardown {
 public:
  static constexpr double GameplayMilliseconds = 1.5, BacklogMilliseconds = 4, LoadingMilliseconds = 12;
  static constexpr int SplitChildren = 12;  // an object with more children is destroyed child by child

  struct Retirement {
    Ref<SceneObject> root;
    bool hideNow = false;
    // Frees resources of the root until the time in Nanoseconds(); returns true when nothing is left. Called after the
    // children are gone. Optional.
    std::function<bool(std::int64_t deadline)> releaseSome{};
    std::function<void()> done{};  // called after the root is gone; optional
  };

  WorldTeardown();
  ~WorldTeardown();

  void Retire(Retirement retirement);
  // Runs one slice. Called automatically, late in every frame.
  void Step(std::int64_t deadline);
  void Flush();
  int Pending() const { return int(queue.size()); }

 private:
  class Pump;
  struct Entry {
    Retirement retirement;
    std::vector<Ref<SceneObject>> path;  // path from the root down to the object that is being destroyed
  };

  double BudgetMilliseconds() const;
  static bool Advance(Entry& entry, std::int64_t deadline);

  std::deque<Entry> queue;
  Owned<SceneObject> pump;
  Subscription flagWatch;
};

}  // namespace orvessa
