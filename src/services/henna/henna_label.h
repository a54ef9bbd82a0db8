#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace orvessa {

// Splits the name of a dye, which ends in its effect: "Dye of wit <Int+1 Men-1>".
struct HennaLabel {
  using Changes = std::vector<std::pair<std::string, int>>;  // by attribute, in capitals

  static HennaLabel Parse(std::string_view itemName);

  std::string name;
  Changes changes;
};

}  // namespace orvessa
