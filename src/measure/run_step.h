#pragma once

#include <exception>
#include <string_view>

#include "measure/base.h"

namespace orvessa {

struct StepArea {
  std::string_view tag, kind;  // for the log, and for the problem report
};
inline constexpr StepArea FrameArea{"[Client]", "frame"}, InterfaceArea{"[Toolkit]", "ui"};

// Logs and reports a failed step, unless it has failed in the same way within the last five minutes. Ignores
// cancellations.
void ReportFailedStep(StepArea area, std::string_view name, const std::exception_ptr& error);

// Runs one step of a list, so that its failure stops no neighbour and does not fill the log. False when it threw.
template <class F>
bool RunStep(std::string_view name, F&& step, StepArea area = FrameArea) {
  try {
    step();
    return true;
  } catch (...) {
    ReportFailedStep(area, name, std::current_exception());
    return false;
  }
}

}  // namespace orvessa
