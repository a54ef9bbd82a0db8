/*
 * Turns the running text of an enchantment step into key and value lines. EnchantEffectLines has
 * Pieces cut the text at semicolons, line breaks and sentence ends, splits each piece at its first
 * colon, and drops what is empty, begins small, repeats the title or repeats an earlier key.
 */
#include "services/skill_enchant/effect_lines.h"

#include <algorithm>

#include "runtime/text_scanner.h"

namespace orvessa {
namespace {

using namespace runtime;

// Returns the title without its step: "Power" for "+3 Power".
std::string_view WithoutStep(std::string_view title) {
  TextScanner rest(title);
  // Both the plus and the digits must be there, so "+Power" keeps its plus.
  if (rest.Skip("+") && !rest.Digits().empty()) title = rest.Rest();
  return Trim(title);
}

// Returns whether a full stop ends a sentence: after a word of four letters and before a capital. "5 с. Atk." has none.
bool EndsSentence(std::u16string_view text, std::size_t stop) {
  constexpr std::size_t WordLetters = 4;
  if (stop < WordLetters ||
      !std::ranges::all_of(text.substr(stop - WordLetters, WordLetters), [](char16_t c) { return IsLetter(c); }))
    return false;
  std::size_t next = stop + 1;
  while (next < text.size() && IsWhiteSpace(text[next])) ++next;
  return next > stop + 1 && next < text.size() && IsUpper(text[next]);
}

std::vector<std::string> Pieces(std::string_view description) {
  // In UTF-16 a Cyrillic letter is one unit, so EndsSentence can count letters by position.
  const std::u16string text = ToUtf16(description);
  std::vector<std::string> pieces;
  std::size_t start = 0;
  // Runs one past the last character, so the final piece needs no separator; the size test comes
  // first and keeps text[at] in range.
  for (std::size_t at = 0; at <= text.size(); ++at) {
    const bool ends =
        at == text.size() || text[at] == ';' || text[at] == '\n' || (text[at] == '.' && EndsSentence(text, at));
    if (!ends) continue;
    std::string_view piece;
    const std::string whole = FromUtf16(std::u16string_view(text).substr(start, at - start));
    piece = Trim(whole);
    while (piece.ends_with('.')) piece.remove_suffix(1);
    // Trimmed again, since a removed full stop can leave a space at the end.
    pieces.emplace_back(Trim(piece));
    start = at + 1;
  }
  return pieces;
}

bool BeginsSmall(std::string_view piece) {
  std::size_t at = 0;
  const char32_t first = NextCodePoint(piece, at);
  return IsLetter(first) && ToLower(first) == first && ToUpper(first) != first;
}

}  // namespace

std::vector<EffectLine> EnchantEffectLines(std::string_view description, std::string_view title) {
  const std::string_view plainTitle = WithoutStep(title);
  std::vector<EffectLine> lines;
  for (const std::string& piece : Pieces(description)) {
    if (piece.empty() || BeginsSmall(piece)) continue;
    const std::size_t colon = piece.find(':');
    const bool hasValue = colon != piece.npos && colon > 0;
    const EffectLine line = hasValue ? EffectLine{std::string(Trim(std::string_view(piece).substr(0, colon))),
                                                  std::string(Trim(std::string_view(piece).substr(colon + 1)))}
                                     : EffectLine{piece, {}};
    // For the title "+3 Power", both "Power" and "Skill: Power" are dropped, but "Power: 5" stays.
    const bool repeatsTitle = !plainTitle.empty() && plainTitle == (hasValue ? line.value : line.key);
    if (line.key.empty() || repeatsTitle || std::ranges::count(lines, line.key, &EffectLine::key) > 0) continue;
    lines.push_back(line);
  }
  return lines;
}

}  // namespace orvessa
