#pragma once

#include "inventory/panel/panel_page.h"
#include "state/inventory/macro_execution_lifetime.h"
#include "state/inventory/macro_plan.h"

namespace orvessa {

class PanelActions;

// Runs macros, which the server only stores: one at a time, with an ordinary request for each step.
class MacroRunner final : public MainTasks {
 public:
  static constexpr double StepPauseSeconds = 0.1;

  MacroRunner(PanelSlot& slot, PanelActions& actions) : slot(slot), actions(actions) {}
  ~MacroRunner() { StopTasks(); }

  // Checks all lines before sending anything. The result is shown in `status`.
  Task<> RunMacro(std::int32_t id);
  void CancelMacro();
  bool Running() const { return lifetime.IsRunning(); }
  // Call once a frame: a death ends the macro even during a long delay.
  void Observe();
  void Reset();

  std::string status;  // also written by the editor

 private:
  using Run = MacroExecutionLifetime::Run;

  std::vector<MacroStep> Compile(const GameMacro& macro) const;
  std::int32_t ResolveMacroTarget(std::string_view name) const;
  void CheckMacroSession(const GameMacro& macro, const Run& run) const;
  void RequireMacroEntity(std::int32_t id) const;
  Task<> Perform(Snapshot<GameMacro> macro, std::vector<MacroStep> steps, const Run* run);
  Task<bool> Send(GameSession& session, const MacroStep& step);
  Task<bool> Cast(GameSession& session, std::int32_t skillId) const;
  Task<> AwaitTarget(std::int32_t id, Snapshot<GameMacro> macro, const Run* run);

  PanelSlot& slot;
  PanelActions& actions;
  MacroExecutionLifetime lifetime;
};

}  // namespace orvessa
