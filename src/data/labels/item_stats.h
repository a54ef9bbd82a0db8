#pragma once

#include <string>
#include <string_view>

namespace orvessa {

// The "name: value" lines of an item as a tooltip shows them. The tables write them in Russian.
struct ItemStats {
  // Sorts and translates the lines: attack and defence first, with the bonus of enchanting; armor type, weight and
  // shots last.
  static ItemStats Arrange(std::string_view base, std::string_view extra, int itemId, int enchant);
  // Returns a text like "P.Atk: 24 / M.Atk: 17"; empty for an item that has neither.
  static std::string AttackSummary(std::string_view base);

  std::string lines;
  std::string grade;  // empty: no grade
};

}  // namespace orvessa
