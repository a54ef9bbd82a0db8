#pragma once

#include <cstddef>
#include <string_view>

namespace engine::ui {

// Walks through the text of a sheet or a tree, and knows the line for what goes wrong.
class SourceReader {
 public:
  struct Syntax {
    std::string_view commentStart, commentEnd;
    std::size_t maxBytes;
  };

  SourceReader(std::string_view text, std::string_view name, const Syntax& syntax);

  bool AtEnd() const { return at == text.size(); }
  // '\0' at the end.
  char Peek() const { return AtEnd() ? '\0' : text[at]; }
  std::string_view Rest() const { return text.substr(at); }
  void Advance(std::size_t bytes) { at += bytes; }

  // Blanks and comments. True if there were any.
  bool SkipBlanks();
  bool Skip(std::string_view wanted);
  void Expect(std::string_view wanted);
  // Letters, digits, '-' and '_'; at least one. `what` is for the error.
  std::string_view Name(std::string_view what);
  // Skips `wanted` only if it is a whole name.
  bool SkipName(std::string_view wanted);
  // Reads the text between a pair of single or double quotes.
  std::string_view Quoted();

  // FormatError, with the name and the line.
  [[noreturn]] void Fail(std::string_view problem) const;

 private:
  std::size_t NameLength() const;

  std::string_view text, name;
  Syntax syntax;
  std::size_t at = 0;
};

}  // namespace engine::ui
