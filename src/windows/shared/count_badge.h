#pragma once

#include <cstdint>
#include <string>

namespace orvessa {

// Formats a count or a price like "12.3K" for the badge of a cell; from a trillion on like "1E12".
std::string TradeCountBadge(std::int64_t number);

}  // namespace orvessa
