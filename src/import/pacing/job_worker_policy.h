#pragma once

namespace orvessa {

struct JobWorkerPolicy {
  static constexpr int MostWorkers = 7;

  // Once, at the start: at least one worker for each core beside the main thread's. Gives the number in force.
  static int Configure(int cores);
};

}  // namespace orvessa
