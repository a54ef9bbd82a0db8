/*
 * Turns the begin and end notices of the engine's frame steps into scopes of GamePerformance.
 * Install puts Observe in the place of the timings' observer and keeps the earlier one, which is
 * still called first. Each step is timed on its own, while a phase stays open over consecutive
 * steps with the same entry in PhaseOf. There is one start time for steps, so steps must not nest.
 */
#include "diagnostics/recorder/engine_phase_timing.h"

#include "runtime/clock.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

// The table below needs an entry for each step. One left out would be 0 and count as EarlyUpdate.
constexpr std::string_view PhaseNames[] = {"EarlyUpdate", "Update", "LateUpdate", "Interface", "Rendering", "Present"};
// Index of the phase for each FrameStep.
constexpr std::array<int, FrameStepCount> PhaseOf{0, 0, 1, 1, 2, 3, 3, 3, 3, 4, 4, 4, 5};

struct Handles {
  Handles() {
    for (const std::string_view name : PhaseNames)
      phases.push_back(GamePerformance::Handle(Concat("Engine.Phase.", name)));
    for (int step = 0; step < FrameStepCount; ++step)
      steps.push_back(GamePerformance::Handle(Concat("Engine.", StepName(FrameStep(step)))));
  }
  std::vector<GamePerformance::ScopeHandle> phases, steps;
};

const Handles& TheHandles() {
  static const Handles handles;
  return handles;
}

int StepNamed(std::string_view name) {
  // An unknown name gives FrameStepCount, which Observe ignores.
  int step = 0;
  while (step < FrameStepCount && StepName(FrameStep(step)) != name) ++step;
  return step;
}

}  // namespace

void EnginePhaseTiming::Install() {
  if (std::exchange(installed, true)) return;
  phase = -1;
  stepStarted = Nanoseconds();  // start time for the step that is running now
  // The callback holds `this`, so the object must stay in place while installed. Observers must be
  // removed in reverse order, since Uninstall puts back the one found here.
  before = std::exchange(timings.observer, [this](std::string_view step, bool begins) { Observe(step, begins); });
}

void EnginePhaseTiming::Uninstall() {
  if (std::exchange(installed, false)) timings.observer = std::exchange(before, {});
}

void EnginePhaseTiming::Observe(std::string_view name, bool begins) {
  if (before) before(name, begins);
  const int step = StepNamed(name);
  if (step == FrameStepCount) return;
  const std::int64_t now = Nanoseconds();
  if (!begins) {
    GamePerformance::AddTicks(TheHandles().steps[step], now - stepStarted);
    phaseEnded = now;
    if (FrameStep(step) == FrameStep::Showing) EndPhase();  // the wait for the next frame is not part of it
    return;
  }
  // The old phase ends at the end of its last step, not now, so a gap between phases belongs to
  // neither. A gap inside a phase counts: steps from 10 to 13 ms and 14 to 18 ms make a phase of 8
  // ms.
  if (PhaseOf[step] != phase) {
    EndPhase();
    phase = PhaseOf[step];
    phaseStarted = now;
    phaseHeap = GamePerformance::HeapUsed();
  }
  stepStarted = now;
}

void EnginePhaseTiming::EndPhase() {
  // With -1 no phase is open, as after Install or Showing, and nothing is added.
  if (phase >= 0) GamePerformance::AddTicks(TheHandles().phases[phase], phaseEnded - phaseStarted, phaseHeap);
  phase = -1;
}

}  // namespace orvessa
