#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace runtime {

enum class JsonStyle { Compact, Indented };

// The text in quotes, escaped. What is no well-formed UTF-8 becomes U+FFFD.
std::string JsonQuote(std::string_view text);

// Writes a document piece by piece and sets the commas. In an object, Name comes before every value.
class JsonWriter {
 public:
  explicit JsonWriter(JsonStyle style = JsonStyle::Compact) : style(style) {}

  void BeginObject() { Open('{'); }
  void EndObject() { Close('}'); }
  void BeginList() { Open('['); }
  void EndList() { Close(']'); }
  void Name(std::string_view name);

  void Null();
  void Bool(bool value);
  void Integer(std::int64_t value);
  // The shortest exact form, always with a point or an exponent; null when not finite.
  void Number(double value);
  void Number(float value);
  void Text(std::string_view value);

  std::string Take() { return std::move(text); }

 private:
  void Open(char bracket);
  void Close(char bracket);
  void BeginValue();
  void NewLine();

  JsonStyle style;
  std::string text;
  int depth = 0;
  bool empty = true;  // the innermost list or object has nothing yet
  bool named = false;
};

}  // namespace runtime
