#pragma once

#include <algorithm>
#include <cstddef>
#include <functional>
#include <memory>

#include "engine/gltf/defer_agent.h"

namespace engine::gltf {

/// Cuts main-thread work into steps, and awaits the agent before each.
class Pacer final : public MainTasks {
 public:
  /// Target length of a step: far enough below the limit of 2 ms for a phone that is several times slower.
  static constexpr double StepSeconds = 0.00025;
  static constexpr std::size_t StepBytes = 256 * 1024;

  Pacer(std::shared_ptr<DeferAgent> agent, CancelToken token) : agent(std::move(agent)), token(std::move(token)) {}
  ~Pacer() { StopTasks(); }

  const CancelToken& Token() const { return token; }
  /// CancelledError as soon as the token says so.
  Task<> Before(double expectedSeconds);
  Task<> BeforeUpload(std::size_t bytes) { return Before(StepSeconds * double(bytes) / StepBytes); }
  /// The only step that cannot be divided: GPU memory is allocated in one piece, and a software renderer clears it
  /// first.
  Task<> BeforeAllocation(std::size_t bytes) { return BeforeUpload(std::min(bytes, 8 * StepBytes)); }
  /// work(0) to work(count - 1), as many in each step as fit.
  Task<> Repeat(std::size_t count, double secondsEach, std::function<void(std::size_t)> work);

 private:
  std::shared_ptr<DeferAgent> agent;
  CancelToken token;
};

/// Frees a large object on a worker, because returning megabytes to the system takes time, too.
template <class T>
void FreeOnWorker(T large) {
  PostToWorker([large = std::move(large)] {});
}

}  // namespace engine::gltf
