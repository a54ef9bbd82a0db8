#pragma once

#include <string>
#include <string_view>

namespace orvessa {

// Turns the raw descriptions of the catalog and of the built-in tables into what is shown, in linear time.
struct DescriptionText {
  // Fills $s1, $s2 and so on with the values that stand between semicolons.
  static std::string Resolve(std::string_view text, std::string_view parameters);
  // Plain text: line breaks for their tags and escapes, no other tags, no character references, no markers.
  static std::string Clean(std::string_view text);
  // Both, trimmed.
  static std::string Shown(std::string_view text, std::string_view parameters);
};

}  // namespace orvessa
