/*
 * Moves one position through a text that it only views, so the text must outlive the reader and
 * every piece it returns. Skip and SkipName leave the position alone when they do not match, so a
 * caller can try one form after another. Expect, Name and Quoted throw instead, and Fail derives
 * the line from the position reached.
 */
#include "engine/ui/core/source_reader.h"

#include <algorithm>

#include "engine/base.h"
#include "runtime/errors.h"
#include "runtime/text_numbers.h"

namespace engine::ui {
namespace {

bool IsBlankSign(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

bool IsNameSign(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '_';
}

}  // namespace

SourceReader::SourceReader(std::string_view text, std::string_view name, const Syntax& syntax)
    : text(text), name(name), syntax(syntax) {
  if (text.size() > syntax.maxBytes) Fail(Concat("longer than ", syntax.maxBytes, " bytes"));
}

bool SourceReader::SkipBlanks() {
  const std::size_t before = at;
  while (true) {
    while (IsBlankSign(Peek())) ++at;
    if (!Skip(syntax.commentStart)) return at != before;
    // The position is already behind the opening sign, so the search cannot reuse its characters,
    // and an endless comment is reported on the line where it opens.
    const std::size_t end = text.find(syntax.commentEnd, at);
    if (end == std::string_view::npos) Fail("a comment does not end");
    at = end + syntax.commentEnd.size();
  }
}

bool SourceReader::Skip(std::string_view wanted) {
  if (!Rest().starts_with(wanted)) return false;
  at += wanted.size();
  return true;
}

void SourceReader::Expect(std::string_view wanted) {
  if (!Skip(wanted)) Fail(Concat("expected '", wanted, "'"));
}

std::size_t SourceReader::NameLength() const {
  const std::string_view rest = Rest();
  return std::ranges::find_if_not(rest, IsNameSign) - rest.begin();
}

std::string_view SourceReader::Name(std::string_view what) {
  const std::string_view found = text.substr(at, NameLength());
  if (found.empty()) Fail(Concat("expected ", what));
  at += found.size();
  return found;
}

// Comparing the lengths first keeps "none" from matching the start of "none-x", whose name is 6
// long.
bool SourceReader::SkipName(std::string_view wanted) { return NameLength() == wanted.size() && Skip(wanted); }

std::string_view SourceReader::Quoted() {
  const char quote = Peek();
  if (quote != '"' && quote != '\'') Fail("expected a text in quotes");
  // There are no escapes: the next quote of the same kind ends the text.
  const std::size_t end = text.find(quote, at + 1);
  if (end == std::string_view::npos) Fail("a text in quotes does not end");
  const std::string_view found = text.substr(at + 1, end - at - 1);
  at = end + 1;
  return found;
}

void SourceReader::Fail(std::string_view problem) const {
  const auto line = 1 + std::count(text.begin(), text.begin() + at, '\n');
  throw FormatError(Concat(name, ", line ", line, ": ", problem));
}

}  // namespace engine::ui
