#pragma once

#include "runtime/task.h"

namespace runtime {

// Runs work that only waits for a device on separate threads, so that many such waits overlap and none blocks a worker.
Task<> RunOnDeviceThread(Action wait);

}  // namespace runtime
