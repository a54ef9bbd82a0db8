/*
 * Has ShortAmount format a number below 10^12 with the suffixes K, M and B, and writes larger ones
 * in scientific form, independent of the locale.
 */
#include "windows/shared/count_badge.h"

#include "runtime/culture.h"
#include "windows/shared/amounts.h"

namespace orvessa {

std::string TradeCountBadge(std::int64_t number) {
  static constexpr const char* Suffixes[] = {"K", "M", "B"};
  constexpr std::int64_t Trillion = 1'000'000'000'000;
  return number < Trillion ? ShortAmount(number, 10'000, Suffixes) : Culture::Invariant().Number(number, "0E0");
}

}  // namespace orvessa
