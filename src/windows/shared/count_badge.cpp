#include "windows/shared/count_badge.h"

#include <algorithm>

#include "measure/base.h"
#include "runtime/text.h"

namespace orvessa {

std::string TradeCountBadge(std::int64_t count) {
  struct Unit {
    std::int64_t size;
    char suffix;
  };
  static constexpr Unit Units[] = {{1'000'000'000, 'B'}, {1'000'000, 'M'}, {1000, 'K'}};
  constexpr std::int64_t Shortened = 10'000, Largest = 1'000'000'000'000;
  if (count < Shortened) return Concat(count);
  if (count < Largest) {
    const Unit& unit = *std::ranges::find_if(Units, [count](const Unit& each) { return count >= each.size; });
    const std::int64_t tenths = (count * 10 + unit.size / 2) / unit.size;
    return Concat(tenths / 10, tenths % 10 == 0 ? "" : Concat('.', tenths % 10), unit.suffix);
  }
  int exponent = 0;
  std::int64_t power = 1;
  for (; count / power >= 10; ++exponent) power *= 10;
  const std::int64_t digit = count / power + (count % power >= power / 2);
  return digit < 10 ? Concat(digit, 'E', exponent) : Concat("1E", exponent + 1);
}

}  // namespace orvessa
