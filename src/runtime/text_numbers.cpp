/*
 * Writes numbers in the shortest form that reads back exactly, and parses them strictly,
 * independent of the locale.
 */
#include "runtime/text_numbers.h"

#include <cmath>

#include "runtime/text.h"

namespace runtime {
namespace {

void AppendChars(std::string& text, auto number, auto... format) {
  char digits[48];
  text.append(digits, std::to_chars(digits, std::end(digits), number, format...).ptr);
}

void AppendReal(std::string& text, auto number) {
  // Plain digits serve zero and sizes from 1e-5 to below 1e15, which also keeps them within the
  // buffer of AppendChars; 1e15 itself becomes "1e+15".
  const double size = std::fabs(number);
  if (std::isnan(number))
    text += "NaN";
  else if (std::isinf(number))
    text += number < 0 ? "-Infinity" : "Infinity";
  else if (size == 0 || (size >= 1e-5 && size < 1e15))
    AppendChars(text, number, std::chars_format::fixed);
  else
    AppendChars(text, number, std::chars_format::scientific);
}

}  // namespace

std::string_view detail::BareNumber(std::string_view text) {
  text = Trim(text);
  // std::from_chars takes a minus but no plus. Without this check, "+-5" would lose its plus and
  // pass as -5.
  if (text.starts_with("+-")) return {};
  return text.starts_with('+') ? text.substr(1) : text;
}

std::optional<double> ParseDouble(std::string_view text) {
  const auto number = detail::ParseWhole<double>(detail::BareNumber(text));
  // std::from_chars also accepts "inf" and "nan", which are turned away here.
  return number && std::isfinite(*number) ? number : std::nullopt;
}

void detail::AppendNumber(std::string& text, std::int64_t number) { AppendChars(text, number); }
void detail::AppendNumber(std::string& text, std::uint64_t number) { AppendChars(text, number); }
void detail::AppendNumber(std::string& text, float number) { AppendReal(text, number); }
void detail::AppendNumber(std::string& text, double number) { AppendReal(text, number); }

void detail::AppendValue(std::string& text, const Value& value) {
  std::visit([&](const auto& held) { Append(text, held); }, value.data);
}

}  // namespace runtime
