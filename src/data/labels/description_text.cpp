/*
 * Turns raw description templates into display text. Shown runs Resolve, then Clean, then trims;
 * in this order inserted values are cleaned too. For example, "+$s1%%" with the values "10;25"
 * becomes "+10%%" and then "+10%".
 */
#include "data/labels/description_text.h"

#include <algorithm>

#include "data/catalog/display_record.h"
#include "data/labels/tooltip_text.h"
#include "protocol/localization.h"
#include "runtime/html_text.h"

namespace orvessa {
namespace {

// `tag` is the text between the angle brackets.
bool IsLineBreak(std::string_view tag) {
  if (tag.ends_with('/')) tag.remove_suffix(1);
  return EqualsNoCase(TrimEnd(tag), "br");
}

std::string WithoutTags(std::string_view text) {
  std::string result;
  for (std::size_t open, close; (open = text.find('<')) != text.npos && (close = text.find('>', open)) != text.npos;) {
    // In "1 < 2<br>x" the search first finds the lone sign; going back from '>' picks the one that
    // opens "br", so the result is "1 < 2", a line break and "x".
    open = text.rfind('<', close);  // an earlier one belongs to the text
    const std::string_view tag = text.substr(open + 1, close - open - 1);
    result += text.substr(0, open);
    result += tag.empty() ? "<>" : IsLineBreak(tag) ? "\n" : "";
    text.remove_prefix(close + 1);
  }
  return result.append(text);
}

}  // namespace

std::string DescriptionText::Resolve(std::string_view text, std::string_view parameters) {
  constexpr std::size_t Head = 2;
  const std::vector<std::string_view> values = Split(parameters, ';');
  std::string result;
  while (!text.empty()) {
    const bool named = text.starts_with("$s"), opens = named || text.starts_with("$p");
    const std::size_t end = opens ? std::min(text.find_first_not_of("0123456789", Head), text.size()) : 0;
    // Copies one character when no digit follows the sign, so a bare "$s" stays as text.
    if (end <= Head) {
      result += text.front();
      text.remove_prefix(1);
      continue;
    }
    const std::size_t number = ParseDigits<std::size_t>(text.substr(Head, end - Head)).value_or(0);
    // Numbers start at 1. "$p" never has a value here, and a missing or blank value or an
    // unparsable number gets the substitute text.
    const bool known = named && number >= 1 && number <= values.size() && !IsBlank(values[number - 1]);
    result += known ? std::string(values[number - 1]) : L::T("значение не указано");
    text.remove_prefix(end);
  }
  return result;
}

std::string DescriptionText::Clean(std::string_view text) {
  // Tags go before references are decoded, so an escaped "&lt;b&gt;" survives as visible text.
  // Markers are erased afterwards, which also catches those that a reference produced.
  std::string plain = DecodeHtmlReferences(WithoutTags(text));
  std::erase(plain, TooltipMarkers::Marker);
  return std::string(TrimBrackets(Replace(Replace(Replace(plain, "\\n", "\n"), "\\r", ""), "%%", "%")));
}

std::string DescriptionText::Shown(std::string_view text, std::string_view parameters) {
  return std::string(Trim(Clean(Resolve(text, parameters))));
}

}  // namespace orvessa
