/*
 * Splits a text into lines and each line into words, and reads words as numbers or colours. Next
 * has to succeed before the words are used, and each call replaces them. Lines and words are views
 * into the given text, which must outlive this object. Problems end in Fail, which adds the file
 * and line number.
 */
#include "engine/render/declaration_lines.h"

#include <limits>

#include "engine/base.h"
#include "runtime/errors.h"
#include "runtime/text_numbers.h"

namespace engine {

bool DeclarationLines::Next() {
  if (rest.empty()) return false;
  line = rest.substr(0, rest.find('\n'));
  // The newline goes too, if there is one: "a\nb" and "a\nb\n" both have two lines.
  rest.remove_prefix(std::min(rest.size(), line.size() + 1));
  ++number;

  constexpr std::string_view Blanks = " \t\r";
  const std::string_view meant = line.substr(0, line.find('#'));
  words.clear();
  for (std::size_t at = meant.find_first_not_of(Blanks); at != meant.npos; at = meant.find_first_not_of(Blanks, at)) {
    words.push_back(meant.substr(at, meant.find_first_of(Blanks, at) - at));
    at += words.back().size();
  }
  return true;
}

std::string_view DeclarationLines::Word(std::size_t index) const {
  if (index >= words.size()) Fail("the line ends too early");
  return words[index];
}

std::string DeclarationLines::WordsFrom(std::size_t index) const {
  const char* first = Word(index).data();
  // Works because all words are views into the same line; a comment after the last word stays out.
  return {first, words.back().data() + words.back().size()};
}

int DeclarationLines::Integer(std::size_t index) const {
  const std::optional<int> value = ParseInteger<int>(Word(index));
  if (!value) Fail(Concat("'", Word(index), "' is no whole number"));
  return *value;
}

std::vector<Vec4> DeclarationLines::NumbersFrom(std::size_t index) const {
  if (Word(index) == "color") {
    // The sign is added here because in the file it would begin a comment.
    const std::optional<Color> color = ParseColor(Concat("#", WordsFrom(index + 1)));
    if (!color) Fail(Concat("'", WordsFrom(index + 1), "' is no colour"));
    return {ToLinear(*color)};
  }
  // Rounds up to whole groups: 5 numbers make 2, the second padded with zeros. Word has already
  // made sure that index is within the line.
  std::vector<Vec4> numbers((words.size() - index + 3) / 4, Vec4(0));
  for (std::size_t i = 0; index + i < words.size(); ++i) {
    const std::optional<double> value = ParseDouble(words[index + i]);
    if (!value || std::abs(*value) > std::numeric_limits<float>::max())
      Fail(Concat("'", words[index + i], "' is no number"));
    numbers[i / 4][i % 4] = static_cast<float>(*value);
  }
  return numbers;
}

void DeclarationLines::Fail(std::string_view problem) const {
  throw FormatError(Concat(file, ":", number, ": ", problem));
}

}  // namespace engine
