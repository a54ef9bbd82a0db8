#include "windows/shared/count_badge.h"

#include "runtime/text.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

std::string Badge(std::int64_t number, Rounding rounding) {
  static constexpr const char* Suffixes[] = {"K", "M", "B"};
  constexpr std::int64_t Trillion = 1'000'000'000'000;
  if (number < Trillion) return ShortAmount(number, 10'000, Suffixes, rounding);
  int exponent = 0;
  for (; number >= 10; ++exponent) {
    const bool up = rounding == Rounding::Nearest && number < 100 && number % 10 >= 5;
    number = number / 10 + up;
  }
  return Concat(number, 'E', exponent);
}

}  // namespace

std::string TradeCountBadge(std::int64_t count) { return Badge(count, Rounding::Down); }

std::string TradePriceBadge(std::int64_t price) { return Badge(price, Rounding::Nearest); }

}  // namespace orvessa
