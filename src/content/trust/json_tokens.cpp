/*
 * Implements the token rules that the JSON readers share, working directly on the text at the
 * current position. Each method moves the position past what it accepted and skips no white space,
 * so a caller that allows space must skip it first.
 */
#include "content/trust/json_tokens.h"

#include <charconv>

#include "measure/base.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

bool IsHighSurrogate(char16_t unit) { return unit >= 0xD800 && unit <= 0xDBFF; }
bool IsLowSurrogate(char16_t unit) { return unit >= 0xDC00 && unit <= 0xDFFF; }

}  // namespace

void JsonTokens::Expect(char token) { Demand(Take(token), wording.malformed); }

bool JsonTokens::Word(std::string_view word) {
  if (!Rest().starts_with(word)) return false;
  position += word.size();
  return true;
}

bool JsonTokens::Digits() {
  const std::size_t start = position;
  while (position < text.size() && text[position] >= '0' && text[position] <= '9') ++position;
  return position > start;
}

// A leading zero ends the integer part: from "012" this returns "0" and leaves "12" for the caller
// to trip over. Only the form is checked, so the range is left to whoever converts the text.
std::string_view JsonTokens::Number() {
  const std::size_t start = position;
  Next('-');
  Demand(position < text.size(), wording.cutNumber);
  Demand(Next('0') || Digits(), wording.badNumber);
  if (Next('.')) Demand(Digits(), wording.fraction);
  if (Next('e') || Next('E')) {
    if (!Next('+')) Next('-');
    Demand(Digits(), wording.exponent);
  }
  return text.substr(start, position - start);
}

void JsonTokens::Escape(std::string& to) {
  // The two texts run in parallel: 'n' is at index 5 of the first and the line feed at index 5 of
  // the second.
  constexpr std::string_view letters = "\"\\/bfnrt", meanings = "\"\\/\b\f\n\r\t";
  Demand(position < text.size(), wording.cutEscape);
  const char letter = text[position++];
  if (const auto index = letters.find(letter); index != letters.npos) {
    to += meanings[index];
    return;
  }
  Demand(letter == 'u', wording.badEscape);
  std::u16string units(1, Unicode());
  Demand(!IsLowSurrogate(units[0]), wording.surrogate);
  if (IsHighSurrogate(units[0])) {
    Demand(Word("\\u"), wording.surrogate);
    units += Unicode();
    Demand(IsLowSurrogate(units[1]), wording.surrogate);
  }
  to += FromUtf16(units);
}

char16_t JsonTokens::Unicode() {
  constexpr std::size_t digits = 4;
  Demand(text.size() - position >= digits, wording.cutUnicode);
  const char* first = text.data() + position;
  std::uint16_t unit = 0;
  // The end pointer must be checked, as from_chars stops quietly at the first other character:
  // "12g4" would otherwise pass as 0x12.
  Demand(std::from_chars(first, first + digits, unit, 16).ptr == first + digits, wording.badUnicode);
  position += digits;
  return unit;
}

}  // namespace orvessa
