#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <optional>
#include <string_view>

namespace orvessa {

// The pieces between the separators, empty ones too; none unless there are exactly `Count`.
template <std::size_t Count>
std::optional<std::array<std::string_view, Count>> SplitExactly(std::string_view text, char separator) {
  std::array<std::string_view, Count> pieces;
  for (std::size_t i = 0; i + 1 < Count; ++i) {
    const std::size_t end = text.find(separator);
    if (end == text.npos) return std::nullopt;
    pieces[i] = text.substr(0, end);
    text.remove_prefix(end + 1);
  }
  if (text.find(separator) != text.npos) return std::nullopt;
  pieces.back() = text;
  return pieces;
}

// Removes the first line from `text` and returns it without its line end: LF, CR or both.
inline std::string_view TakeLine(std::string_view& text) {
  std::string_view line = text.substr(0, text.find('\n'));
  line = line.substr(0, line.find('\r'));
  text.remove_prefix(line.size());
  if (text.starts_with('\r')) text.remove_prefix(1);
  if (text.starts_with('\n')) text.remove_prefix(1);
  return line;
}

// Whether no segment of a path with forward slashes is empty, "." or "..". So it is relative and stays below its root.
inline bool HasPlainSegments(std::string_view path) {
  for (std::size_t start = 0; start <= path.size();) {
    const std::size_t end = std::min(path.find('/', start), path.size());
    const std::string_view segment = path.substr(start, end - start);
    if (segment.empty() || segment == "." || segment == "..") return false;
    start = end + 1;
  }
  return true;
}

}  // namespace orvessa
