#pragma once

#include <charconv>
#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>

namespace runtime {

namespace detail {
// Removes surrounding blanks and a plus; empty when a second sign follows the plus.
std::string_view BareNumber(std::string_view text);

template <class N>
std::optional<N> ParseWhole(std::string_view text) {
  N value{};
  const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), value);
  return problem == std::errc() && end == text.data() + text.size() ? std::optional(value) : std::nullopt;
}
}  // namespace detail

// Digits only. Nothing for an empty text, a sign, a blank or a number that does not fit.
template <std::integral I>
std::optional<I> ParseDigits(std::string_view text) {
  return text.starts_with('-') ? std::nullopt : detail::ParseWhole<I>(text);
}

// Blanks around it and one sign are allowed.
template <std::integral I>
std::optional<I> ParseInteger(std::string_view text) {
  return detail::ParseWhole<I>(detail::BareNumber(text));
}

// The same, with a decimal point and an exponent. Always finite.
std::optional<double> ParseDouble(std::string_view text);

// A value that can be formatted: a text, an integer, a float, a double or a bool.
struct Value {
  std::variant<std::string, bool, std::int32_t, std::uint32_t, std::int64_t, std::uint64_t, float, double> data;

  Value() = default;
  Value(std::string text) : data(std::move(text)) {}
  Value(std::string_view text) : data(std::string(text)) {}
  Value(const char* text) : data(std::string(text)) {}
  template <class N>
    requires std::is_arithmetic_v<N>
  Value(N number) {
    if constexpr (std::is_same_v<N, char>)
      data = std::string(1, number);
    else if constexpr (std::is_same_v<N, bool> || std::is_floating_point_v<N>)
      data = number;
    else if constexpr (sizeof(N) < 4)
      data = std::int32_t(number);
    else if constexpr (sizeof(N) == 4)
      data = std::conditional_t<std::is_signed_v<N>, std::int32_t, std::uint32_t>(number);
    else
      data = std::conditional_t<std::is_signed_v<N>, std::int64_t, std::uint64_t>(number);
  }
};

namespace detail {
void AppendNumber(std::string& text, std::int64_t number);
void AppendNumber(std::string& text, std::uint64_t number);
void AppendNumber(std::string& text, float number);
void AppendNumber(std::string& text, double number);
void AppendValue(std::string& text, const Value& value);
}  // namespace detail

// Adds one value as Concat writes it.
template <class V>
void Append(std::string& text, const V& value) {
  if constexpr (std::is_same_v<V, bool>)
    text += value ? "True" : "False";
  else if constexpr (std::is_same_v<V, char>)
    text += value;
  else if constexpr (std::is_floating_point_v<V>)
    detail::AppendNumber(text, value);
  else if constexpr (std::is_enum_v<V>)
    detail::AppendNumber(text, std::int64_t(value));
  else if constexpr (std::is_integral_v<V>)
    detail::AppendNumber(text, std::conditional_t<std::is_signed_v<V>, std::int64_t, std::uint64_t>(value));
  else if constexpr (std::is_same_v<V, Value>)
    detail::AppendValue(text, value);
  else if constexpr (std::is_convertible_v<const V&, std::string_view>)
    text += std::string_view(value);
  else
    text += std::string(value);  // a path
}

// Joins values to a text. Numbers have their shortest exact form, and a bool is True or False.
template <class... V>
std::string Concat(const V&... values) {
  std::string text;
  (Append(text, values), ...);
  return text;
}

}  // namespace runtime
