#pragma once

namespace runtime {

// For whatever is process-wide: `reset` puts it back to its first state. Call it once, when the thing is first made.
void AddRuntimeReset(void (*reset)());

// Between tests: lets what is still running end, then empties everything that is process-wide. InvalidOperationError
// when a coroutine or a worker job is still alive after `patience` seconds.
void ResetRuntime(double patience = 1);

}  // namespace runtime
