#pragma once

#include <string>

#include "runtime/text.h"

namespace orvessa {

// The same for as long as a list asks the same for its goods. It is the subject of the button that pays, which so does
// not depend on what the player puts together. `price` writes that of one.
std::string PricesOf(const auto& goods, auto price) {
  std::string all;
  for (const auto& each : goods) all += price(each) + ' ';
  return Concat(TextHash64(all));
}

}  // namespace orvessa
