#pragma once

#include <string>
#include <string_view>

#include "runtime/culture.h"

namespace runtime::detail {

// Implements Culture::Number.
std::string FormatNumber(const Value& value, std::string_view format, const NumberSymbols& symbols);

}  // namespace runtime::detail
