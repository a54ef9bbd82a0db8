#pragma once

#include <functional>

#include "measure/base.h"
#include "runtime/task.h"

namespace orvessa {

using ParallelStep = std::function<Task<>(int index, CancelToken token)>;

// Runs step(0) to step(count - 1) on `atOnce` workers. The first failure cancels the running steps and is the task's
// result, not the cancellations that it caused. Cancelling `token` takes precedence over it.
Task<> RunParallelSteps(int count, int atOnce, ParallelStep step, CancelToken token);

}  // namespace orvessa
