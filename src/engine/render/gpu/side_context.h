#pragma once

#include <functional>
#include <mutex>

namespace engine {

// A second OpenGL context that shares its objects with the main thread's, for calls that would stall a frame. It costs
// nothing until it is first used.
class SideContext {
 public:
  // Must be created on the main thread, while its context is current.
  SideContext();

  // Runs `work` with this context. Call it on one worker at a time. Objects made by `work` are complete on return.
  // False, without running `work`, when the system provides no second context, and after Close.
  bool Run(const std::function<void()>& work);
  // Call this before the main context is destroyed. Waits for work in progress.
  void Close();

 private:
  std::mutex gate;
  void *display, *main, *side = nullptr;
};

}  // namespace engine
