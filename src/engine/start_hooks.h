#pragma once

#include <functional>
#include <string>

namespace engine {

enum class StartPhase {
  Reset,    // statics go back to their first state
  Prepare,  // loads what must be there before any object
};

/// Every new engine runs all Reset hooks and then all Prepare hooks, each in the order of adding.
/// A hook replaces an earlier one of the same phase and name.
void AddStartHook(StartPhase phase, std::string name, std::function<void()> hook);
void RemoveStartHook(StartPhase phase, const std::string& name);
/// Runs all hooks of a phase. Exceptions are logged, and the other hooks still run.
void RunStartHooks(StartPhase phase);

}  // namespace engine
