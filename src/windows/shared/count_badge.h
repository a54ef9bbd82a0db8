#pragma once

#include <cstdint>
#include <string>

namespace orvessa {

// "12.3K", for the badge of a cell; from a trillion on "1E12".
std::string TradeCountBadge(std::int64_t count);

}  // namespace orvessa
