#pragma once

#include <functional>

#include "measure/base.h"
#include "runtime/task.h"

namespace orvessa {

using ParallelStep = std::function<Task<>(int index, CancelToken token)>;

// Runs step(0) to step(count - 1) on so many workers at once. The first failure cancels the steps that still run and is
// what the task ends with, not the cancellations that it caused. The caller's own cancel counts before it.
Task<> RunParallelSteps(int count, int atOnce, ParallelStep step, CancelToken token);

}  // namespace orvessa
