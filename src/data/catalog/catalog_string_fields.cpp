/*
 * Parses a JSON object whose values are all strings into a map, in one pass. The reader keeps just
 * the text not yet read, and its methods cut what they take from the front, so the order of their
 * calls is the grammar. Numbers, nested objects, repeated names and text after the closing brace
 * throw.
 */
#include "data/catalog/catalog_string_fields.h"

#include <algorithm>
#include <charconv>

#include "measure/base.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr int MaxUnits = 1 << 20;
constexpr std::size_t MaxFields = 4096;

class FieldReader {
 public:
  explicit FieldReader(std::string_view json) : rest(json) {}

  CatalogStringFields::Map ReadObject() {
    CatalogStringFields::Map fields;
    Expect('{');
    while (!Take('}')) {
      // Each pair adds an entry, so an empty map means the first pair. A trailing comma fails,
      // because a quote must follow it.
      if (!fields.empty()) Expect(',');
      std::string name = ReadText();
      Expect(':');
      std::string value = ReadText();
      Demand(fields.size() < MaxFields && fields.emplace(std::move(name), std::move(value)).second,
             "Duplicate or excessive catalog fields");
    }
    SkipBlanks();
    Demand(rest.empty(), "Trailing catalog string fields");
    return fields;
  }

 private:
  // If only blanks are left, the search returns npos, which the minimum cuts down to the whole
  // rest.
  void SkipBlanks() { rest.remove_prefix(std::min(rest.find_first_not_of(" \t\r\n"), rest.size())); }

  bool Take(char sign) {
    SkipBlanks();
    if (!rest.starts_with(sign)) return false;
    rest.remove_prefix(1);
    return true;
  }

  void Expect(char sign) { Demand(Take(sign), "Invalid catalog string map"); }

  // Does not skip blanks, since those inside a string belong to it.
  char Next(const char* otherwise) {
    if (rest.empty()) throw DataError(otherwise);
    const char sign = rest.front();
    rest.remove_prefix(1);
    return sign;
  }

  std::string ReadText() {
    Expect('"');
    std::string text;
    for (char sign; (sign = Next("Unterminated catalog string")) != '"';) {
      // Compared as an unsigned byte: where char is signed, UTF-8 bytes above 127 would be
      // negative and be taken for control characters.
      if (Byte(sign) < ' ') throw DataError("Unescaped catalog control character");
      if (sign == '\\')
        ReadEscape(text);
      else
        text += sign;
    }
    Demand(IsWellFormed(text), "Unpaired catalog Unicode surrogate");
    return text;
  }

  void ReadEscape(std::string& text) {
    // The two lists run in parallel: n is at index 5 of the first, and the line feed at index 5 of
    // the second.
    constexpr std::string_view Letters = "\"/\\bfnrt", Meanings = "\"/\\\b\f\n\r\t";
    const char letter = Next("Truncated catalog escape");
    if (letter == 'u') {
      // The halves of a surrogate pair are adjacent, and must be converted together.
      std::u16string units(1, ReadUnit());
      while (rest.starts_with("\\u")) {
        rest.remove_prefix(2);
        units += ReadUnit();
      }
      text += FromUtf16(units);
      return;
    }
    Demand(Letters.find(letter) != Letters.npos, "Invalid catalog escape");
    text += Meanings[Letters.find(letter)];
  }

  char16_t ReadUnit() {
    constexpr std::size_t Digits = 4;
    std::uint16_t unit = 0;
    // The size is tested first to keep from_chars inside the text. It stops early at a wrong
    // digit, as after 12 in 12g4, so the end must lie behind all four.
    Demand(rest.size() >= Digits &&
               std::from_chars(rest.data(), rest.data() + Digits, unit, 16).ptr == rest.data() + Digits,
           "Invalid catalog unicode escape");
    rest.remove_prefix(Digits);
    return unit;
  }

  std::string_view rest;
};

}  // namespace

CatalogStringFields::Map CatalogStringFields::Read(std::string_view json) {
  // A text never has more UTF-16 units than UTF-8 bytes, so the units are counted only when the
  // bytes exceed the limit.
  Demand(json.size() <= MaxUnits || Length16(json) <= MaxUnits, "Catalog field map exceeds limit");
  return FieldReader(json).ReadObject();
}

}  // namespace orvessa
