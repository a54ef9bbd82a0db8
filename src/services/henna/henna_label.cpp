/*
 * Cuts an item name at its last angle brackets into a trimmed name and a list of signed attribute
 * changes, scanning the bracket text word by word.
 */
#include "services/henna/henna_label.h"

#include "runtime/text_scanner.h"
#include "state/text_parts.h"

namespace orvessa {

HennaLabel HennaLabel::Parse(std::string_view itemName) {
  constexpr std::size_t AttributeLetters = 3;
  const std::size_t open = itemName.rfind('<'), close = itemName.rfind('>');
  // Without '<', open is npos, the largest value, so close < open holds and the name stays whole.
  if (open == 0 || close == itemName.npos || close < open) return {std::string(itemName)};
  HennaLabel label{std::string(TrimEnd(itemName.substr(0, open)))};
  for (TextScanner rest(itemName.substr(open, close - open)); !rest.AtEnd();) {
    rest.While([](char c) { return !IsAsciiLetter(c); });
    const std::string_view word = rest.While(IsAsciiLetter);
    rest.Blanks();
    const std::size_t start = rest.Mark();
    // A longer word counts by its last three letters: "AddStr+1" is filed under STR.
    if (word.size() < AttributeLetters || !(rest.Skip("+") || rest.Skip("-"))) continue;
    rest.Digits();
    if (const auto value = ParseInteger<int>(rest.Since(start)))
      label.changes.emplace_back(ToUpper(word.substr(word.size() - AttributeLetters)), *value);
  }
  return label;
}

}  // namespace orvessa
