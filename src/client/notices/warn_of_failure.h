#pragma once

#include <exception>
#include <string_view>

#include "measure/base.h"
#include "runtime/log.h"

namespace orvessa {

// Calls a notification service whose failure must not affect anything else: an exception is only logged.
template <class F>
void WarnOfFailure(std::string_view prefix, F&& call) {
  try {
    call();
  } catch (const std::exception& error) {
    LogWarning(prefix, error.what());
  }
}

}  // namespace orvessa
