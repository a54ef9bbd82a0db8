#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/errors.h"

namespace orvessa {

inline constexpr std::int64_t Kibibyte = 1024;
inline constexpr std::int64_t Mebibyte = 1024 * Kibibyte;

// Checks a rule for delivered or stored data. Throws DataError with the message when it is violated.
inline void Demand(bool holds, std::string_view message) {
  if (!holds) throw DataError(std::string(message));
}

}  // namespace orvessa
