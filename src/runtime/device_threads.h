#pragma once

#include "runtime/task.h"

namespace runtime {

// For work that does nothing but wait for a device. It runs on threads of its own, so that many such waits overlap and
// none keeps a worker from computing.
Task<> RunOnDeviceThread(Action wait);

}  // namespace runtime
