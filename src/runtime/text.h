#pragma once

#include <cstdint>
#include <iterator>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/bytes.h"
#include "runtime/text_numbers.h"

// Text is UTF-8. But the protocol, file formats and the interface count 16-bit units, and a text from a server may hold
// half a surrogate pair. Such a half is kept as the three bytes of its own code, so every sequence of units survives
// the way in and out.
namespace runtime {

inline constexpr char32_t ReplacementSign = 0xFFFD;

// Throws FormatError for invalid UTF-8. Keeps a byte-order mark.
std::string DecodeUtf8(ByteSpan bytes);
// U+FFFD for each bad sequence.
std::string DecodeUtf8Lossy(ByteSpan bytes);
std::string_view SkipMark(std::string_view text);
// True when the text has no half surrogate pair and no invalid byte, so that other programs can read it.
bool IsWellFormed(std::string_view text);
// U+FFFD in the place of each half pair and bad sequence.
std::string MakeWellFormed(std::string_view text);

std::string FromUtf16(std::u16string_view units);
std::u16string ToUtf16(std::string_view text);
int Length16(std::string_view text);
// The longest beginning with at most `units` units that does not end in half a surrogate pair.
std::string_view Cut16(std::string_view text, int units);
// Compares by 16-bit units, whose order differs from that of bytes above U+FFFF. Below, at or above zero.
int Compare16(std::string_view a, std::string_view b);

// These convert case by the simple mapping of single units, independent of language. Characters above U+FFFF do not
// change, and no character beyond ASCII becomes an ASCII letter.
char32_t ToUpper(char32_t sign);
char32_t ToLower(char32_t sign);
std::string ToUpper(std::string_view text);
std::string ToLower(std::string_view text);
bool EqualsNoCase(std::string_view a, std::string_view b);
int CompareNoCase(std::string_view a, std::string_view b);
// The position in bytes; npos when the text does not contain `wanted`.
std::size_t FindNoCase(std::string_view text, std::string_view wanted, std::size_t from = 0);

// FNV-1a, one step for each unit.
std::uint32_t TextHash32(std::string_view text);
std::uint64_t TextHash64(std::string_view text);

struct Order16 {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const { return Compare16(a, b) < 0; }
};
struct OrderNoCase {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const { return CompareNoCase(a, b) < 0; }
};
struct HashNoCase {
  using is_transparent = void;
  std::size_t operator()(std::string_view text) const;
};
struct EqualNoCase {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const { return EqualsNoCase(a, b); }
};
// With std::equal_to<>, lets a map of strings be asked with a view.
struct HashText {
  using is_transparent = void;
  std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
};

bool IsWhiteSpace(char32_t sign);
bool IsLetter(char32_t sign);
bool IsDigit(char32_t sign);
bool IsUpper(char32_t sign);
bool IsControl(char32_t sign);
bool IsFormat(char32_t sign);
constexpr bool IsSurrogate(char32_t sign) { return sign >= 0xD800 && sign <= 0xDFFF; }

std::string_view Trim(std::string_view text);
std::string_view TrimStart(std::string_view text);
std::string_view TrimEnd(std::string_view text);
bool IsBlank(std::string_view text);

// Every piece, the empty ones too.
std::vector<std::string_view> Split(std::string_view text, char separator);
std::string Replace(std::string_view text, std::string_view what, std::string_view with);
template <class Range>
std::string Join(const Range& values, std::string_view separator) {
  std::string text;
  bool first = true;
  for (const auto& value : values) {
    if (!std::exchange(first, false)) text += separator;
    Append(text, value);
  }
  return text;
}

// The visible characters: a letter with its combining marks counts as one.
std::vector<std::string_view> Graphemes(std::string_view text);

namespace detail {
char32_t NextWideCodePoint(std::string_view text, std::size_t& at);
}
// The sign at `at`, which must lie inside the text, and moves behind it. Half a pair is its own code; a bad sequence is
// U+FFFD.
inline char32_t NextCodePoint(std::string_view text, std::size_t& at) {
  return Byte(text[at]) < 0x80 ? char32_t(text[at++]) : detail::NextWideCodePoint(text, at);
}
void AppendCodePoint(std::string& text, char32_t sign);

// for (char32_t sign : CodePoints(text))
class CodePoints {
 public:
  class Iterator {
   public:
    using value_type = char32_t;
    using difference_type = std::ptrdiff_t;
    explicit Iterator(std::string_view text) : text(text) { ++*this; }
    char32_t operator*() const { return sign; }
    Iterator& operator++() {
      ended = next >= text.size();
      if (!ended) sign = NextCodePoint(text, next);
      return *this;
    }
    void operator++(int) { ++*this; }
    bool operator==(std::default_sentinel_t) const { return ended; }

   private:
    std::string_view text;
    std::size_t next = 0;
    char32_t sign = 0;
    bool ended = false;
  };

  explicit CodePoints(std::string_view text) : text(text) {}
  Iterator begin() const { return Iterator(text); }
  std::default_sentinel_t end() const { return {}; }

 private:
  std::string_view text;
};

}  // namespace runtime
