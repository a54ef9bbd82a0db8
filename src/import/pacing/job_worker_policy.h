#pragma once

namespace orvessa {

struct JobWorkerPolicy {
  static constexpr int MostWorkers = 7;

  // Call once, at the start. Ensures at least one worker for each core except the main thread's. Returns the resulting
  // number.
  static int Configure(int cores);
};

}  // namespace orvessa
