/*
 * Converts control messages between bytes and a flat list of named texts and integers; nested
 * values, fractions, true, false and null are refused. Decoding checks the size, turns UTF-8 into
 * 16-bit units and parses them in one forward pass that throws at the first error. Encoding
 * applies the same limits to members, texts and total size. Text and Number then fetch a member
 * and check its kind and range.
 */
#include "protocol/guard/guard_json.h"

#include <algorithm>
#include <charconv>

#include "protocol/guard/guard_frame.h"
#include "runtime/errors.h"
#include "runtime/numbers.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

// Returns null for a missing name. std::get_if accepts that null, so Text and Number treat a
// missing member and one of the wrong kind alike.
const GuardJson::Scalar* Find(const GuardJson::Message& message, std::string_view name) {
  const auto found = std::ranges::find_if(message, [name](const auto& member) { return member.first == name; });
  return found == message.end() ? nullptr : &found->second;
}

// Works on 16-bit units, which is what escapes name and limits count.
class Parser {
 public:
  explicit Parser(std::u16string text) : text(std::move(text)) {}

  GuardJson::Message Read() {
    GuardJson::Message message;
    Take('{');
    while (Peek() != '}') {
      // After a comma a name must follow, so a trailing comma as in {"a":1,} fails at String.
      if (!message.empty()) Take(',');
      std::string name = String();
      if (Find(message, name) || message.size() == GuardJson::MaxMembers) Bad();
      Take(':');
      // Peek also skips the white space before the value, which Integer relies on because it does
      // not skip any itself.
      message.emplace_back(std::move(name), Peek() == '"' ? GuardJson::Scalar(String()) : Integer());
    }
    Take('}');
    if (Peek() != End) Bad();
    return message;
  }

 private:
  static constexpr int End = -1;

  [[noreturn]] static void Bad() { throw DataError("Invalid bounded Guard JSON"); }

  int Current() const { return position < text.size() ? text[position] : End; }

  int Next() {
    if (Current() == End) Bad();
    return text[position++];
  }

  // The next character behind white space.
  int Peek() {
    // When only white space is left, the search returns npos, and the minimum turns that into the
    // end of the text.
    position = std::min(text.size(), text.find_first_not_of(u" \r\n\t", position));
    return Current();
  }

  void Take(char expected) {
    if (Peek() != expected) Bad();
    ++position;
  }

  template <class N>
  static N Convert(std::string_view digits, int base) {
    N value = 0;
    // The whole input must be used up, so no digits, a lone minus sign, a foreign character and a
    // value out of range all fail.
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value, base);
    if (error != std::errc() || end != digits.data() + digits.size()) Bad();
    return value;
  }

  std::int64_t Integer() {
    std::string number;
    if (Current() == '-') number += static_cast<char>(Next());
    const std::size_t first = number.size();
    while (Current() >= '0' && Current() <= '9') number += static_cast<char>(Next());
    // 0 and -0 pass, but 007 does not. For 1.5 this method stops after the 1, and Read then fails
    // at the point.
    if (number.size() > first + 1 && number[first] == '0') Bad();
    return Convert<std::int64_t>(number, 10);
  }

  char16_t Escaped() {
    // The two strings run in parallel: n is at index 5 of the first, and the line feed at index 5
    // of the second.
    constexpr std::u16string_view Letters = u"\"\\/bfnrt", Meanings = u"\"\\/\b\f\n\r\t";
    const auto letter = static_cast<char16_t>(Next());
    if (const std::size_t index = Letters.find(letter); index != Letters.npos) return Meanings[index];
    if (letter != 'u') Bad();
    std::u16string digits;
    while (digits.size() < 4) digits += static_cast<char16_t>(Next());
    return Convert<std::uint16_t>(FromUtf16(digits), 16);
  }

  std::string String() {
    Take('"');
    std::u16string value;
    // An escaped quote is consumed inside Escaped, so only a bare one ends the text.
    for (int c = Next(); c != '"'; c = Next()) {
      if (c < ' ' || value.size() == GuardJson::MaxTextLength) Bad();
      value += c == '\\' ? Escaped() : static_cast<char16_t>(c);
    }
    // Converting the whole text at once lets two escapes that form a surrogate pair become one
    // character.
    return FromUtf16(value);
  }

  std::u16string text;
  std::size_t position = 0;
};

void Quote(std::string& json, std::string_view text) {
  if (Length16(text) > GuardJson::MaxTextLength) throw ArgumentError("Guard string limit");
  json += '"';
  for (const Byte c : text) {
    if (c < ' ') {
      json += "\\u00" + Hex(ByteSpan(&c, 1));
      continue;
    }
    if (c == '"' || c == '\\') json += '\\';
    json += static_cast<char>(c);
  }
  json += '"';
}

}  // namespace

GuardJson::Message GuardJson::Decode(ByteSpan bytes) {
  if (bytes.size() > GuardFrame::MaxControlSize) throw DataError("Guard JSON size");
  return Parser(ToUtf16(DecodeUtf8(bytes))).Read();
}

Bytes GuardJson::Encode(const Message& message) {
  if (message.size() > MaxMembers) throw ArgumentError("Guard JSON field limit");
  std::string json = "{";
  for (const auto& [name, value] : message) {
    // More than the opening brace means that a member is already written.
    if (json.size() > 1) json += ',';
    Quote(json, name);
    json += ':';
    if (const auto* text = std::get_if<std::string>(&value)) {
      Quote(json, *text);
    } else {
      json += Concat(std::get<std::int64_t>(value));
    }
  }
  json += '}';
  if (json.size() > GuardFrame::MaxControlSize) throw DataError("Guard control exceeds limit");
  return Bytes(json.begin(), json.end());
}

std::string GuardJson::Text(const Message& message, std::string_view name, int max) {
  const auto* text = std::get_if<std::string>(Find(message, name));
  // An empty text counts as missing, and the maximum is in 16-bit units, not bytes.
  if (!text || text->empty() || Length16(*text) > max) {
    throw DataError(Concat("Missing or invalid Guard field: ", name));
  }
  return *text;
}

std::int64_t GuardJson::Number(const Message& message, std::string_view name, std::int64_t min, std::int64_t max) {
  const auto* number = std::get_if<std::int64_t>(Find(message, name));
  if (!number || *number < min || *number > max) throw DataError(Concat("Invalid Guard number: ", name));
  return *number;
}

}  // namespace orvessa
