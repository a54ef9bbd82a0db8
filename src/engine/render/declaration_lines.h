#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/math.h"

namespace engine {

// Walks through the lines of a `.shader` or `.material` file. A `#` begins a comment.
class DeclarationLines {
 public:
  DeclarationLines(std::string_view text, std::string file) : rest(text), file(std::move(file)) {}

  bool Next();
  std::string_view Text() const { return line; }  // as it stands
  std::span<const std::string_view> Words() const { return words; }
  std::string_view Word(std::size_t index) const;  // fails when the line is shorter
  std::string WordsFrom(std::size_t index) const;  // with the blanks between them
  int LineNumber() const { return number; }
  int Integer(std::size_t index) const;
  // The rest of the line as groups of four numbers, which are given as they are or as `color RRGGBB[AA]` in linear
  // light.
  std::vector<Vec4> NumbersFrom(std::size_t index) const;
  [[noreturn]] void Fail(std::string_view problem) const;  // FormatError "file:line: problem"

 private:
  std::string_view rest, line;
  std::string file;
  std::vector<std::string_view> words;
  int number = 0;
};

}  // namespace engine
