#pragma once

#include <functional>
#include <mutex>

namespace engine {

// A second OpenGL context that shares its objects with the main thread's, for calls that would stall a frame. It costs
// nothing until it is first used.
class SideContext {
 public:
  // On the main thread, while its context is current.
  SideContext();

  // On a worker, one at a time. What `work` has made is complete on return. False, and nothing has run, where the
  // system gives no second context, and after Close.
  bool Run(const std::function<void()>& work);
  // Before the main context ends. Waits for work that is under way.
  void Close();

 private:
  std::mutex gate;
  void *display, *main, *side = nullptr;
};

}  // namespace engine
