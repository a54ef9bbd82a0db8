#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace orvessa {

struct EffectLine {
  std::string key, value;  // the value may be empty

  bool operator==(const EffectLine&) const = default;
};

// What the description of an enchantment's step says, line by line. A line that only repeats the step's title is left
// out, and so is a second one with the same key.
std::vector<EffectLine> EnchantEffectLines(std::string_view description, std::string_view title);

}  // namespace orvessa
