/*
 * Shares one time budget among all callers in a frame, counted from the first call.
 */
#include "engine/gltf/defer_agent.h"

namespace engine::gltf {

FrameBudgetAgent::FrameBudgetAgent(double secondsPerFrame, Clock& clock)
    : secondsPerFrame(secondsPerFrame), clock(clock) {}

FrameBudgetAgent::~FrameBudgetAgent() { StopTasks(); }

bool FrameBudgetAgent::ShouldDefer(double expectedSeconds) {
  // With a budget of 0.0015 s, 0.0012 gone and 0.0004 expected, the step must wait.
  if (frame == MainThread::Frame()) return clock.Now() - frameBegan + expectedSeconds >= secondsPerFrame;
  frame = MainThread::Frame();
  frameBegan = clock.Now();
  return false;
}

Task<> FrameBudgetAgent::BreakPoint(double expectedSeconds) {
  while (ShouldDefer(expectedSeconds)) co_await NextFrame();
}

}  // namespace engine::gltf
