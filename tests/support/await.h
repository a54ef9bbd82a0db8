#pragma once

#include <functional>
#include <string>

#include "runtime/task.h"

namespace support {

// Runs frames, without an engine, until the task has completed; returns its result or throws its error.
template <class T>
T Await(runtime::Task<T> task, double seconds = 60) {
  runtime::MainThread::RunUntil(task, seconds);
  return std::move(task).Wait();
}

inline void RunFrames(int count = 1) {
  for (int i = 0; i < count; ++i) {
    runtime::MainThread::BeginFrame();
    runtime::MainThread::RunPosted();
  }
}

// Returns the error that `step` throws as "DataError: its message"; empty when it throws nothing.
inline std::string Thrown(const std::function<void()>& step) {
  try {
    step();
    return {};
  } catch (const std::exception& error) {
    return runtime::ErrorName(error) + ": " + error.what();
  }
}

}  // namespace support
