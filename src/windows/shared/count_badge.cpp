#include "windows/shared/count_badge.h"

#include "runtime/text.h"
#include "windows/shared/amounts.h"

namespace orvessa {

std::string TradeCountBadge(std::int64_t count) {
  static constexpr const char* Suffixes[] = {"K", "M", "B"};
  constexpr std::int64_t Trillion = 1'000'000'000'000;
  if (count < Trillion) return ShortAmount(count, 10'000, Suffixes);
  int exponent = 0;
  for (; count >= 10; ++exponent) count /= 10;
  return Concat(count, 'E', exponent);
}

}  // namespace orvessa
