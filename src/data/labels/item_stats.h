#pragma once

#include <string>
#include <string_view>

namespace orvessa {

// The "name: value" lines of an item as a tooltip shows them. The tables write them in Russian.
struct ItemStats {
  // Attack and defence first, with what enchanting adds; armor type, weight and shots last. Translated.
  static ItemStats Arrange(std::string_view base, std::string_view extra, int itemId, int enchant);
  // "P.Atk: 24 / M.Atk: 17"; empty for what has neither.
  static std::string AttackSummary(std::string_view base);

  std::string lines;
  std::string grade;  // empty: none
};

}  // namespace orvessa
