#pragma once

#include <functional>
#include <memory>

#include "runtime/action.h"

namespace runtime {

class MainThread {
 public:
  // In main(), and in the main() of the tests.
  static void Attach();
  static bool IsCurrent();
  // InvalidOperationError on any other thread.
  static void Require(const char* what);

  // From any thread, in order.
  static void Post(Action action);
  // A function for other threads: each call is posted, with copies of its arguments. This is how progress is reported.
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

  // Frames without an engine, for tests and the shutdown. TimeoutError when it does not come true in time.
  static void RunUntil(const std::function<bool()>& done, double seconds = 20);
  template <class T>
    requires requires(const T& task) { task.IsCompleted(); }
  static void RunUntil(const T& task, double seconds = 20) {
    RunUntil([&] { return task.IsCompleted(); }, seconds);
  }

  // Between tests: forgets what is queued and counts frames anew.
  static void Reset();
};

}  // namespace runtime
