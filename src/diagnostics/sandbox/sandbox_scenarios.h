#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "runtime/task.h"
#include "settings/base.h"

namespace orvessa {

// Commands of the sandbox, one a line, that are given one after another: so that a report can be compared with an
// earlier one of the same course. "wait SECONDS" is among them, and a line that begins with # is a remark.
struct SandboxScenario {
  std::string_view name, text;
};

class SandboxScenarios final : public MainTasks {
 public:
  using RunCommand = std::function<std::string(std::string_view line)>;

  static std::span<const SandboxScenario> BuiltIn();

  SandboxScenarios(Clock& clock, RunCommand run) : clock(clock), run(std::move(run)) {}
  ~SandboxScenarios() { StopTasks(); }

  // In the place of the one that runs; a command that fails ends it. ArgumentError for a name that none begins with.
  void Start(std::string_view name);
  void Cancel();
  // Its name; empty while none runs.
  std::string_view Running() const { return running; }

 private:
  Task<> Play(SandboxScenario scenario, CancelToken token);

  Clock& clock;
  const RunCommand run;
  CancelSource course;
  std::string_view running;
};

}  // namespace orvessa
