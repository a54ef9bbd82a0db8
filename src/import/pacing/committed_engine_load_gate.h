#pragma once

#include <functional>

#include "measure/base.h"
#include "runtime/semaphore.h"
#include "runtime/task.h"

namespace orvessa {

// Lets two loads of the importer run at a time, in the whole process. A load that has begun runs to its end: the
// caller's intent counts before it and after it. The object is one caller's way through the gate, and ends his load
// when it dies. Main thread.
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
