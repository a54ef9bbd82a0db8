#include "import/geometry/geometry_json_scanner.h"

#include <charconv>

#include "content/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr int ValuesPerPoll = 1024, BytesPerPoll = 4096;
constexpr char32_t FirstLowSurrogate = 0xDC00;

}  // namespace

char GeometryJsonScanner::BeginValue(int level) {
  if (values % ValuesPerPoll == 0) token.ThrowIfCancelled();
  Demand(level <= DeepestLevel && ++values <= MostValues, wording.complexity);
  Demand(!AtEnd(), wording.truncated);
  return text[at];
}

bool GeometryJsonScanner::AtEnd() {
  while (Next(" \t\r\n")) {
  }
  return at == text.size();
}

bool GeometryJsonScanner::Take(char sign) { return !AtEnd() && Next({&sign, 1}); }

void GeometryJsonScanner::Expect(char sign) { Demand(Take(sign), wording.malformed); }

bool GeometryJsonScanner::Word(std::string_view word) {
  if (!Rest().starts_with(word)) return false;
  at += word.size();
  return true;
}

bool GeometryJsonScanner::Next(std::string_view oneOf) {
  if (at == text.size() || oneOf.find(text[at]) == oneOf.npos) return false;
  ++at;
  return true;
}

bool GeometryJsonScanner::Digits() {
  const std::size_t from = at;
  while (at < text.size() && text[at] >= '0' && text[at] <= '9') ++at;
  return at > from;
}

std::string_view GeometryJsonScanner::Number() {
  const std::size_t from = at;
  Next("-");
  Demand(at < text.size(), wording.cutNumber);
  Demand(Next("0") || Digits(), wording.badNumber);
  if (Next(".")) Demand(Digits(), wording.fraction);
  if (Next("eE")) {
    Next("+-");
    Demand(Digits(), wording.exponent);
  }
  return text.substr(from, at - from);
}

std::string GeometryJsonScanner::String() {
  Expect('"');
  std::string result;
  for (;;) {
    if (at % BytesPerPoll == 0) token.ThrowIfCancelled();
    if (at == text.size()) throw DataError(wording.cutString);
    const auto byte = static_cast<unsigned char>(text[at++]);
    if (byte == '"') return result;
    if (byte < 0x20) throw DataError(wording.control);
    if (byte == '\\')
      AppendCodePoint(result, Escape());
    else if (byte < 0x80)
      result += char(byte);
    else
      CopySequence(result);
  }
}

char32_t GeometryJsonScanner::Escape() {
  constexpr std::string_view Letters = "\"\\/bfnrt", Meanings = "\"\\/\b\f\n\r\t";
  Demand(at < text.size(), wording.cutEscape);
  if (!Next("u")) {
    const std::size_t found = Letters.find(text[at++]);
    Demand(found != Letters.npos, wording.badEscape);
    return Meanings[found];
  }
  const char32_t high = Unit();
  if (!IsSurrogate(high)) return high;
  Demand(high < FirstLowSurrogate && Word("\\u"), wording.surrogate);
  const char32_t low = Unit();
  Demand(IsSurrogate(low) && low >= FirstLowSurrogate, wording.surrogate);
  return 0x10000 + ((high & 0x3FF) << 10 | (low & 0x3FF));
}

char32_t GeometryJsonScanner::Unit() {
  Demand(text.size() - at >= 4, wording.cutUnicode);
  const char* digits = text.data() + std::exchange(at, at + 4);
  unsigned unit = 0;
  Demand(std::from_chars(digits, digits + 4, unit, 16).ptr == digits + 4, wording.badUnicode);
  return unit;
}

// Only the reader of the header can fail here: the other has checked its whole text before.
void GeometryJsonScanner::CopySequence(std::string& to) {
  const auto lead = static_cast<unsigned char>(text[at - 1]);
  Demand(lead >= 0xC2 && lead <= 0xF4, "Invalid metadata UTF8");
  const std::size_t length = lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
  const std::string_view sequence = text.substr(at - 1, length);
  for (std::size_t i = 1; i < length; ++i) {
    Demand(i < sequence.size(), "Truncated metadata UTF8");
    Demand((sequence[i] & 0xC0) == 0x80, "Invalid metadata UTF8 continuation");
  }
  Demand(IsWellFormed(sequence), "Invalid metadata Unicode scalar");
  to += sequence;
  at += length - 1;
}

}  // namespace orvessa
