#pragma once

#include <string>
#include <string_view>

#include "runtime/errors.h"

namespace runtime {

// Checks a rule for input from outside. Throws a DataError with the message when it is broken.
inline void Demand(bool holds, std::string_view message) {
  if (!holds) throw DataError(std::string(message));
}

}  // namespace runtime
