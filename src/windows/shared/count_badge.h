#pragma once

#include <cstdint>
#include <string>

namespace orvessa {

// Formats a count like "12.3K" for the badge of a cell; from a trillion on like "1E12". Rounds down.
std::string TradeCountBadge(std::int64_t count);
// Formats a price in the same way, but rounds it to the nearest.
std::string TradePriceBadge(std::int64_t price);

}  // namespace orvessa
