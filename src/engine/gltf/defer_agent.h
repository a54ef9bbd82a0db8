#pragma once

#include "engine/base.h"
#include "runtime/clock.h"
#include "runtime/task.h"

namespace engine::gltf {

/// Spreads the main-thread work of imports and builders over frames.
class DeferAgent {
 public:
  virtual ~DeferAgent() = default;
  virtual bool ShouldDefer() = 0;
  virtual bool ShouldDefer(double expectedSeconds) = 0;
  /// Completes at once while there is time left in the frame; otherwise in a later frame.
  virtual Task<> BreakPoint() = 0;
  virtual Task<> BreakPoint(double expectedSeconds) = 0;
};

/// Gives all its users together so many seconds of a frame, counted from the first call in that frame. The first caller
/// always gets through, so that a step longer than the budget is done, too.
class FrameBudgetAgent final : public DeferAgent, public MainTasks {
 public:
  static constexpr double UsualBudget = 0.0015;

  explicit FrameBudgetAgent(double secondsPerFrame = UsualBudget, Clock& clock = Clock::System());
  ~FrameBudgetAgent() override;

  bool ShouldDefer() override { return ShouldDefer(0); }
  bool ShouldDefer(double expectedSeconds) override;
  Task<> BreakPoint() override { return BreakPoint(0); }
  Task<> BreakPoint(double expectedSeconds) override;

  double secondsPerFrame;

 private:
  Clock& clock;
  int frame = -1;
  double frameBegan = 0;
};

}  // namespace engine::gltf
