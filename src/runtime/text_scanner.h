#pragma once

#include <optional>
#include <string_view>

#include "runtime/text.h"

namespace runtime {

// Walks through a text once. We have no regular expressions: a pattern is a function on this that looks at each
// character a fixed number of times at most, because pages of servers and texts of players reach it on the main thread.
class TextScanner {
 public:
  explicit TextScanner(std::string_view text) : text(text) {}

  bool AtEnd() const { return at == text.size(); }
  std::string_view Rest() const { return text.substr(at); }
  // The next byte; NUL at the end.
  char Peek() const { return AtEnd() ? '\0' : text[at]; }
  char Take() { return AtEnd() ? '\0' : text[at++]; }

  // Moves behind `wanted` if that comes next.
  bool Skip(std::string_view wanted) {
    if (!Rest().starts_with(wanted)) return false;
    at += wanted.size();
    return true;
  }
  bool SkipNoCase(std::string_view wanted) {
    if (!EqualsNoCase(Rest().substr(0, wanted.size()), wanted)) return false;
    at = std::min(text.size(), at + wanted.size());
    return true;
  }

  // These three take as much as there is, which may be nothing.
  template <class F>
  std::string_view While(F fits) {
    const std::size_t start = at;
    while (!AtEnd() && fits(text[at])) ++at;
    return Since(start);
  }
  std::string_view Digits() {
    return While([](char c) { return c >= '0' && c <= '9'; });
  }
  std::string_view Blanks() {
    const std::size_t start = at;
    at = text.size() - TrimStart(Rest()).size();
    return Since(start);
  }

  // Returns the text before the next `end`, and moves behind that. Empty, without moving, when it never comes.
  std::optional<std::string_view> Until(std::string_view end) {
    const std::size_t found = text.find(end, at);
    if (found == text.npos) return std::nullopt;
    const std::string_view before = text.substr(at, found - at);
    at = found + end.size();
    return before;
  }

  std::size_t Mark() const { return at; }
  void Return(std::size_t mark) { at = std::min(mark, text.size()); }
  std::string_view Since(std::size_t mark) const { return text.substr(mark, at - mark); }

 private:
  std::string_view text;
  std::size_t at = 0;
};

}  // namespace runtime
