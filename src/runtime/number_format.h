#pragma once

#include <string>
#include <string_view>

#include "runtime/culture.h"

namespace runtime::detail {

// What Culture::Number does.
std::string FormatNumber(const Value& value, std::string_view format, const NumberSymbols& symbols);

}  // namespace runtime::detail
