#pragma once

namespace runtime {

// Registers a function that restores the first state of something process-wide. Call this once, when that is first
// created.
void AddRuntimeReset(void (*reset)());

// For use between tests: waits for running work to end, then resets everything process-wide. InvalidOperationError when
// a coroutine or a worker job is still alive after `patience` seconds.
void ResetRuntime(double patience = 1);

}  // namespace runtime
