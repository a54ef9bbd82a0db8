#pragma once

#include "runtime/action.h"

// Workers may block: when the oldest waiting job has waited 20 ms another thread joins, up to 64.
namespace runtime {

// How many start without that wait. At first the number of cores, at least 4.
int WorkerCount();
void SetWorkerCount(int count);

// What throws is logged. For a result there is RunOnWorker in task.h.
void PostToWorker(Action job);
// No job runs or waits.
bool WorkersAreIdle();
// Between tests: the count is the first one again.
void ResetWorkerCount();

}  // namespace runtime
