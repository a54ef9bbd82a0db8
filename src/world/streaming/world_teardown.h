#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <vector>

#include "engine/scene/scene_object.h"
#include "runtime/subscription.h"
#include "settings/base.h"

namespace orvessa {

// Destroys what the world has let go of over several frames, a few milliseconds in each: a whole region at once would
// stall the picture. Its own end finishes all. Main thread.
class WorldTeardown {
 public:
  static constexpr double GameplayMilliseconds = 1.5, BacklogMilliseconds = 4, LoadingMilliseconds = 12;
  static constexpr int SplitChildren = 12;  // an object with more is taken apart child by child

  struct Retirement {
    Ref<SceneObject> root;
    bool hideNow = false;
    // Frees what belongs to the root, until the time in Nanoseconds(); true when nothing is left. Asked after the
    // children have gone. May be empty.
    std::function<bool(std::int64_t deadline)> releaseSome{};
    std::function<void()> done{};  // after the root has gone; may be empty
  };

  WorldTeardown();
  ~WorldTeardown();

  void Retire(Retirement retirement);
  // One slice. It calls this itself, late in every frame.
  void Step(std::int64_t deadline);
  void Flush();
  int Pending() const { return int(queue.size()); }

 private:
  class Pump;
  struct Entry {
    Retirement retirement;
    std::vector<Ref<SceneObject>> path;  // from the root down to what is being taken apart
  };

  double BudgetMilliseconds() const;
  static bool Advance(Entry& entry, std::int64_t deadline);

  std::deque<Entry> queue;
  Owned<SceneObject> pump;
  Subscription flagWatch;
};

}  // namespace orvessa
