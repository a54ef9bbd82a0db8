#pragma once

#include "runtime/action.h"

// Workers may block: when the oldest waiting job has waited 20 ms another thread joins, up to 64.
namespace runtime {

// Number of threads that start without that delay. By default the number of cores, at least 4.
int WorkerCount();
void SetWorkerCount(int count);

// Runs a job on a worker. Exceptions are logged. Use RunOnWorker in task.h to get a result.
void PostToWorker(Action job);
// No job runs or waits.
bool WorkersAreIdle();
// Between tests: the count is the first one again.
void ResetWorkerCount();

}  // namespace runtime
