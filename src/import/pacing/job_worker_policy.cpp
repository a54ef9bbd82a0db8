/*
 * Raises the number of workers to one less than the cores, within fixed bounds, and returns the
 * count that then applies; it does not lower it.
 */
#include "import/pacing/job_worker_policy.h"

#include <algorithm>

#include "measure/base.h"
#include "runtime/log.h"
#include "runtime/workers.h"

namespace orvessa {

int JobWorkerPolicy::Configure(int cores) {
  // One core still gives one worker.
  const int before = WorkerCount(), target = std::clamp(cores - 1, 1, MostWorkers);
  if (before < target) SetWorkerCount(target);
  LogInfo("OVJobs workers=", WorkerCount(), " (was ", before, ", max ", MostWorkers, ", cores ", cores, ")");
  return WorkerCount();
}

}  // namespace orvessa
