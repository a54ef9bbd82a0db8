#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "runtime/task.h"
#include "settings/base.h"

namespace orvessa {

// Commands of the sandbox, one per line, that run one after another, so that reports of the same sequence can be
// compared. "wait SECONDS" is also a command, and a line that begins with # is a comment.
struct SandboxScenario {
  std::string_view name, text;
};

class SandboxScenarios final : public MainTasks {
 public:
  using RunCommand = std::function<std::string(std::string_view line)>;

  static std::span<const SandboxScenario> BuiltIn();

  SandboxScenarios(Clock& clock, RunCommand run) : clock(clock), run(std::move(run)) {}
  ~SandboxScenarios() { StopTasks(); }

  // Replaces the running scenario. A failing command ends the new one. Throws ArgumentError if no scenario begins with
  // `name`.
  void Start(std::string_view name);
  void Cancel();
  // Name of the running scenario; empty if there is none.
  std::string_view Running() const { return running; }

 private:
  Task<> Play(SandboxScenario scenario, CancelToken token);

  Clock& clock;
  const RunCommand run;
  CancelSource course;
  std::string_view running;
};

}  // namespace orvessa
