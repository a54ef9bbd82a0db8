#pragma once

#include <string>
#include <string_view>

namespace orvessa {

// Turns the raw descriptions of the catalog and of the built-in tables into the displayed texts, in linear time.
struct DescriptionText {
  // Replaces $s1, $s2 and so on by the values, which are separated by semicolons.
  static std::string Resolve(std::string_view text, std::string_view parameters);
  // Returns plain text with line breaks for their tags and escapes, and without other tags, references and markers.
  static std::string Clean(std::string_view text);
  // Applies both, and trims the result.
  static std::string Shown(std::string_view text, std::string_view parameters);
};

}  // namespace orvessa
