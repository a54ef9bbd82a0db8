/*
 * Runs the registered benchmarks, after making this thread the main thread.
 */
#include <benchmark/benchmark.h>

#include "runtime/main_thread.h"

int main(int count, char** arguments) {
  runtime::MainThread::Attach();
  benchmark::Initialize(&count, arguments);
  benchmark::RunSpecifiedBenchmarks();
}
