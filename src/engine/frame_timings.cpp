/*
 * Adds up the time of each step of a frame. Scopes add their lifetimes to `current`, and EndFrame
 * copies the sums to `last`, so that readers see complete frames only. BeginFrame, EndWork and
 * EndFrame must come in this order.
 */
#include "engine/frame_timings.h"

#include "runtime/clock.h"

namespace engine {

using runtime::Nanoseconds;

std::string_view StepName(FrameStep step) {
  // In the order of FrameStep, whose value is the index.
  static constexpr std::array<std::string_view, FrameStepCount> Names = {
      "Input",    "Posted work", "Updates", "Clips",    "Late updates", "Interface", "Layout",
      "Painting", "Gui",         "Culling", "Skinning", "Drawing",      "Showing"};
  return Names[std::size_t(step)];
}

FrameTimings::Scope::Scope(FrameTimings& timings, FrameStep step) : timings(timings), step(step) {
  if (timings.observer) timings.observer(StepName(step), true);
  began = Nanoseconds();
}

FrameTimings::Scope::~Scope() {
  // Adds, as a step can have several scopes. Time in a nested scope counts for both steps.
  timings.current[std::size_t(step)] += Nanoseconds() - began;
  if (timings.observer) timings.observer(StepName(step), false);
}

void FrameTimings::BeginFrame() {
  current = {};
  frameBegan = Nanoseconds();
}

void FrameTimings::EndWork() { workEnded = Nanoseconds(); }

void FrameTimings::EndFrame() {
  last = current;
  started = frameBegan;
  frameMs = double(Nanoseconds() - frameBegan) / NanosecondsPerMs;
  mainThreadMs = double(workEnded - frameBegan) / NanosecondsPerMs;
  waitMs = frameMs - mainThreadMs;
}

}  // namespace engine
