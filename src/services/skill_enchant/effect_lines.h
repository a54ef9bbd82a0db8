#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace orvessa {

struct EffectLine {
  std::string key, value;  // the value may be empty

  bool operator==(const EffectLine&) const = default;
};

// Returns the lines of an enchantment step's description. Lines that only repeat the step's title are left out, and so
// are further ones with the same key.
std::vector<EffectLine> EnchantEffectLines(std::string_view description, std::string_view title);

}  // namespace orvessa
