#pragma once

#include <exception>
#include <string_view>

#include "measure/base.h"
#include "runtime/log.h"

namespace orvessa {

// A notice is a courtesy: when its service fails, the log hears of it and all else goes on.
template <class F>
void WarnOfFailure(std::string_view prefix, F&& call) {
  try {
    call();
  } catch (const std::exception& error) {
    LogWarning(prefix, error.what());
  }
}

}  // namespace orvessa
