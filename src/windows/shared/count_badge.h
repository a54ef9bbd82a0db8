#pragma once

#include <cstdint>
#include <string>

namespace orvessa {

// Formats a count like "12.3K" for the badge of a cell; from a trillion on like "1E12". Rounds down.
std::string TradeCountBadge(std::int64_t count);

}  // namespace orvessa
