#pragma once

#include <functional>

#include "measure/base.h"
#include "runtime/semaphore.h"
#include "runtime/task.h"

namespace orvessa {

// Limits the importer to two loads at a time in the whole process. A load that has started runs to its end: the
// caller's cancellation is checked only before and after it. An object represents one caller, and ends his load when it
// is destroyed. Main thread.
class CommittedEngineLoadGate final : public MainTasks {
 public:
  static constexpr int MaximumActiveLoads = 2;
  using Load = std::function<Task<bool>(CancelToken)>;

  struct Counts {
    int active = 0, waiting = 0, peakActive = 0;
    bool operator==(const Counts&) const = default;
  };

  ~CommittedEngineLoadGate() { StopTasks(); }

  static Counts State();
  Task<bool> Run(Load load, CancelToken intent);
};

}  // namespace orvessa
