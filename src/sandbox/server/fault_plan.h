#pragma once

#include <map>
#include <optional>

#include "sandbox/sandbox_servers.h"

namespace orvessa::sandbox {

// The planned faults, and how often each step was reached.
class FaultPlan {
 public:
  void Plan(SandboxStep step, SandboxFault fault, int times) { planned[step] = {std::move(fault), times}; }
  void Clear() { planned.clear(); }

  // Counts the step, and returns the fault that replaces it, if any.
  std::optional<SandboxFault> Reach(SandboxStep step) {
    ++reached[step];
    Planned& next = planned[step];
    if (next.times <= 0) return {};
    if (next.times != SandboxServers::Always) --next.times;
    return next.fault;
  }
  int Reached(SandboxStep step) { return reached[step]; }

 private:
  struct Planned {
    SandboxFault fault;
    int times = 0;
  };

  std::map<SandboxStep, Planned> planned;
  std::map<SandboxStep, int> reached;
};

}  // namespace orvessa::sandbox
