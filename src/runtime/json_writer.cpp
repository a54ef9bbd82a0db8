#include "runtime/json_writer.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "runtime/bytes.h"
#include "runtime/text.h"

namespace runtime {

namespace {

constexpr int indentWidth = 2;

void AppendEscaped(std::string& out, std::string_view text) {
  constexpr std::string_view special = "\"\\\b\f\n\r\t", letters = "\"\\bfnrt";
  for (const char c : text) {
    const auto byte = static_cast<Byte>(c);
    if (byte >= ' ' && c != '"' && c != '\\') {
      out += c;
    } else if (const std::size_t at = special.find(c); at != special.npos) {
      out += {'\\', letters[at]};
    } else {
      out += "\\u00" + Hex({&byte, 1});
    }
  }
}

void AppendQuoted(std::string& out, std::string_view text) {
  out += '"';
  if (std::ranges::all_of(text, [](char c) { return static_cast<Byte>(c) < 0x80; })) {
    AppendEscaped(out, text);
  } else {
    AppendEscaped(out, MakeWellFormed(text));
  }
  out += '"';
}

void AppendNumber(std::string& out, std::floating_point auto value) {
  if (!std::isfinite(value)) {
    out += "null";
    return;
  }
  char buffer[32];
  const std::string_view digits(buffer, std::to_chars(buffer, std::end(buffer), value).ptr);
  out += digits;
  if (digits.find_first_of(".e") == digits.npos) out += ".0";
}

}  // namespace

std::string JsonQuote(std::string_view text) {
  std::string quoted;
  AppendQuoted(quoted, text);
  return quoted;
}

void JsonWriter::Name(std::string_view name) {
  BeginValue();
  AppendQuoted(text, name);
  text += style == JsonStyle::Indented ? ": " : ":";
  named = true;
}

void JsonWriter::Null() {
  BeginValue();
  text += "null";
}

void JsonWriter::Bool(bool value) {
  BeginValue();
  text += value ? "true" : "false";
}

void JsonWriter::Integer(std::int64_t value) {
  BeginValue();
  text += std::to_string(value);
}

void JsonWriter::Number(double value) {
  BeginValue();
  AppendNumber(text, value);
}

void JsonWriter::Number(float value) {
  BeginValue();
  AppendNumber(text, value);
}

void JsonWriter::Text(std::string_view value) {
  BeginValue();
  AppendQuoted(text, value);
}

void JsonWriter::Open(char bracket) {
  BeginValue();
  text += bracket;
  ++depth;
  empty = true;
}

void JsonWriter::Close(char bracket) {
  --depth;
  if (!empty) NewLine();
  text += bracket;
  empty = false;
}

void JsonWriter::BeginValue() {
  if (std::exchange(named, false) || depth == 0) return;
  if (!std::exchange(empty, false)) text += ',';
  NewLine();
}

void JsonWriter::NewLine() {
  if (style != JsonStyle::Indented) return;
  text += '\n';
  text.append(depth * indentWidth, ' ');
}

}  // namespace runtime
