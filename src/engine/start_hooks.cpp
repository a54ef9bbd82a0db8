/*
 * Keeps two lists of named callbacks, one for each phase, and runs a list in order, logging
 * whatever a callback throws.
 */
#include "engine/start_hooks.h"

#include <algorithm>
#include <vector>

#include "engine/base.h"
#include "runtime/log.h"

namespace engine {
namespace {

struct Hook {
  std::string name;
  std::function<void()> run;
};

std::vector<Hook>& HooksOf(StartPhase phase) {
  static std::vector<Hook> reset, prepare;
  return phase == StartPhase::Reset ? reset : prepare;
}

}  // namespace

void AddStartHook(StartPhase phase, std::string name, std::function<void()> hook) {
  std::vector<Hook>& hooks = HooksOf(phase);
  if (const auto earlier = std::ranges::find(hooks, name, &Hook::name); earlier != hooks.end()) {
    // The new function takes the old place in the order, so replacing a hook does not move it
    // behind later ones.
    earlier->run = std::move(hook);
  } else {
    hooks.push_back({std::move(name), std::move(hook)});
  }
}

void RemoveStartHook(StartPhase phase, const std::string& name) {
  std::erase_if(HooksOf(phase), [&](const Hook& hook) { return hook.name == name; });
}

void RunStartHooks(StartPhase phase) {
  // Walks over a copy, because a hook may itself add or remove hooks of this phase.
  for (const Hook& hook : std::vector(HooksOf(phase))) {
    try {
      hook.run();
    } catch (...) {
      LogException("[Engine] start hook " + hook.name, std::current_exception());
    }
  }
}

}  // namespace engine
