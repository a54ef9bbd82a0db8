#pragma once

#include <charconv>
#include <concepts>
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace modelling {

/// The text of one JSON value: Json::Object({{"id", 7}, {"size", Json::List({1, 2.5})}}).Text()
class Json {
 public:
  using Members = std::vector<std::pair<std::string, Json>>;

  Json() : text("null") {}
  Json(bool value) : text(value ? "true" : "false") {}
  Json(const char* value) : Json(std::string_view(value)) {}
  Json(const std::string& value) : Json(std::string_view(value)) {}
  Json(std::string_view value);
  template <class Number>
    requires std::integral<Number> || std::floating_point<Number>
  Json(Number value) {
    char digits[32];
    text.assign(digits, std::to_chars(digits, std::end(digits), value).ptr);
  }

  static Json Object(const Members& members);
  static Json List(std::initializer_list<Json> items) { return List<std::initializer_list<Json>>(items); }
  /// A list of anything that a Json can be made from.
  template <class Items>
  static Json List(const Items& items) {
    std::string text = "[";
    for (const auto& item : items) text.append(text.size() > 1 ? "," : "").append(Json(item).text);
    return Raw(text + ']');
  }
  /// Text that is JSON already.
  static Json Raw(std::string text);

  const std::string& Text() const { return text; }
  bool IsNull() const { return text == "null"; }

 private:
  std::string text;
};

}  // namespace modelling
