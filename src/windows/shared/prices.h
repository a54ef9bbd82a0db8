#pragma once

#include <string>

#include "runtime/text.h"

namespace orvessa {

// Returns a text that stays the same while the prices of a list do. It is the subject of the button that pays, which
// therefore does not depend on the player's selection. `price` returns the price of one article as text.
std::string PricesOf(const auto& goods, auto price) {
  std::string all;
  for (const auto& each : goods) all += price(each) + ' ';
  return Concat(TextHash64(all));
}

}  // namespace orvessa
