#pragma once

#include <concepts>
#include <optional>
#include <ranges>
#include <string>
#include <string_view>

#include "measure/base.h"

namespace orvessa {

// Writes one object of a recording as JSON, piece by piece:
//
//   RecordLine line(text);
//   line.Object([&] { line("type", "window")("elapsed_s", 2.5); });
//
// A number has at most six decimals and no exponent; one that is not finite, and an empty optional, is null.
class RecordLine {
 public:
  explicit RecordLine(std::string& text) : text(text) {}

  static void Quote(std::string& text, std::string_view value);
  static void Number(std::string& text, double value);

  template <class V>
  RecordLine& operator()(std::string_view name, const V& value) {
    Name(name);
    Add(value);
    return *this;
  }

  template <std::invocable F>
  void Object(F&& fill) {
    text += '{';
    fill();
    text += '}';
  }
  template <std::invocable F>
  void Object(std::string_view name, F&& fill) {
    Name(name);
    Object(fill);
  }
  // Writes an array with one object for each item.
  template <class Items, class F>
  void Objects(std::string_view name, const Items& items, F&& fill) {
    Name(name);
    text += '[';
    for (const auto& item : items) {
      Separate();
      Object([&] { fill(item); });
    }
    text += ']';
  }

 private:
  void Name(std::string_view name) {
    Separate();
    Quote(text, name);
    text += ':';
  }
  void Separate() {
    if (const char last = text.back(); last != '{' && last != '[') text += ',';
  }

  void Add(bool value) { text += value ? "true" : "false"; }
  void Add(std::integral auto value) { text += std::to_string(value); }
  void Add(std::floating_point auto value) { Number(text, value); }
  void Add(std::string_view value) { Quote(text, value); }
  void Add(const std::string& value) { Quote(text, value); }
  void Add(const char* value) { Quote(text, value); }
  template <class V>
  void Add(const std::optional<V>& value) {
    value ? Add(*value) : void(text += "null");
  }
  template <std::ranges::range Items>
  void Add(const Items& items) {
    text += '[';
    for (const auto& item : items) {
      Separate();
      Add(item);
    }
    text += ']';
  }

  std::string& text;
};

}  // namespace orvessa
