#pragma once

#include <functional>
#include <memory>

#include "runtime/action.h"

namespace runtime {

class MainThread {
 public:
  // Called in main(), and in the main() of the tests.
  static void Attach();
  static bool IsCurrent();
  // InvalidOperationError on any other thread.
  static void Require(const char* what);

  // Runs an action on the main thread. Can be called from any thread; keeps the order.
  static void Post(Action action);
  // Wraps a function for other threads: each call is posted to the main thread, with copies of its arguments. This is
  // how progress is reported.
  template <class F>
  static auto Forward(F function) {
    return [shared = std::make_shared<F>(std::move(function))](auto... arguments) {
      Post([shared, ... arguments = std::move(arguments)]() mutable { (*shared)(std::move(arguments)...); });
    };
  }

  // Constant in a frame; 1 for the first.
  static int Frame();

  // Only the frame loop calls these two. RunPosted runs what is queued at that moment; what is posted meanwhile waits
  // for the next frame. What throws is logged.
  static void BeginFrame();
  static void RunPosted();

  // Runs frames without an engine, for tests and the shutdown. TimeoutError when `done` does not become true in time.
  static void RunUntil(const std::function<bool()>& done, double seconds = 20);
  template <class T>
    requires requires(const T& task) { task.IsCompleted(); }
  static void RunUntil(const T& task, double seconds = 20) {
    RunUntil([&] { return task.IsCompleted(); }, seconds);
  }

  // For use between tests: drops all queued actions and restarts the frame count.
  static void Reset();
};

}  // namespace runtime
