/*
 * Splits main-thread work into steps, with a wait for the agent and a check for cancellation
 * before each.
 */
#include "engine/gltf/make/pacer.h"

namespace engine::gltf {

Task<> Pacer::Before(double expectedSeconds) {
  token.ThrowIfCancelled();
  if (agent) co_await agent->BreakPoint(expectedSeconds).Until(token);
  token.ThrowIfCancelled();
}

Task<> Pacer::Repeat(std::size_t count, double secondsEach, std::function<void(std::size_t)> work) {
  // At least one item for each step. At 0.00002 s each, 12.5 is cut to 12, so 30 items run as 12,
  // 12 and 6.
  const auto perStep = static_cast<std::size_t>(std::max(1.0, StepSeconds / secondsEach));
  for (std::size_t done = 0; done < count;) {
    const std::size_t end = std::min(count, done + perStep);
    co_await Before(secondsEach * double(end - done));
    while (done < end) work(done++);
  }
}

}  // namespace engine::gltf
