/*
 * Reads, writes, compares and cuts UTF-8 text that may hold half surrogate pairs as three-byte
 * codes. What is not ASCII is decoded by DecodeWide; CodePoints walks over whole code points,
 * while Units splits those above U+FFFF into two halves for comparing and hashing. Case mapping
 * decodes, changes and encodes again with AppendCodePoint, so bad bytes come out as U+FFFD.
 * Trimming, splitting and cutting return views into the caller's text, which must outlive them.
 * simdjson checks validity, and ICU supplies case, categories and letter boundaries.
 */
#include "runtime/text.h"

#include <simdjson.h>
#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/utext.h>

#include <memory>

namespace runtime {
namespace {

constexpr char32_t FirstPaired = 0x10000, FirstHigh = 0xD800, FirstLow = 0xDC00;

// Reads one sequence of two to four bytes. A bad one ends before the first byte that cannot belong to it.
char32_t DecodeWide(std::string_view text, std::size_t& at, bool halvesAllowed) {
  const Byte lead = Byte(text[at++]);
  // Callers handle ASCII themselves. 0x80 to 0xBF cannot start a sequence, 0xC0 and 0xC1 could
  // only start overlong forms, and above 0xF4 lies nothing valid. Just this one byte is consumed.
  if (lead < 0xC2 || lead > 0xF4) return ReplacementSign;
  const int more = lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
  // The second byte's range keeps out overlong forms, halves and what lies above U+10FFFF.
  Byte low = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
  Byte high = lead == 0xED && !halvesAllowed ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
  // Keeps the payload bits of the lead: five, four or three. E2 82 AC gives 2, then 0x82, then
  // 0x20AC.
  char32_t sign = lead & (0x3F >> more);
  for (int i = 0; i < more; ++i, low = 0x80, high = 0xBF) {
    // The offending byte is not consumed, so it starts the next sequence: E2 82 41 gives one
    // U+FFFD and then 'A'.
    if (at == text.size() || Byte(text[at]) < low || Byte(text[at]) > high) return ReplacementSign;
    sign = sign << 6 | (Byte(text[at++]) & 0x3F);
  }
  return sign;
}

// A text as its 16-bit units.
class Units {
 public:
  explicit Units(std::string_view text) : text(text) {}
  bool More() const { return low || at < text.size(); }
  char16_t Next() {
    // Zero can mean "nothing pending" because a low half is at least 0xDC00.
    if (low) return std::exchange(low, 0);
    const char32_t sign = NextCodePoint(text, at);
    if (sign < FirstPaired) return char16_t(sign);
    // U+1F600 becomes D83D now and DE00 on the next call. The low ten bits need no subtraction, as
    // those of 0x10000 are zero.
    low = char16_t(FirstLow + (sign & 0x3FF));
    return char16_t(FirstHigh + ((sign - FirstPaired) >> 10));
  }

 private:
  std::string_view text;
  std::size_t at = 0;
  char16_t low = 0;
};

constexpr auto Same = [](char32_t sign) { return sign; };
constexpr auto Upper = [](char32_t sign) { return ToUpper(sign); };

// Maps each unit separately, so U+1F600 sorts before U+FF5E: its first unit D83D is smaller,
// though its first byte is larger. When one text begins with the other, the shorter comes first.
int CompareUnits(std::string_view a, std::string_view b, auto map) {
  Units left(a), right(b);
  while (left.More() && right.More()) {
    const char32_t x = map(left.Next()), y = map(right.Next());
    if (x != y) return x < y ? -1 : 1;
  }
  return int(left.More()) - int(right.More());
}

template <class Hash>
auto HashUnits(std::string_view text, auto map) {
  auto hash = Hash::Start;
  for (Units units(text); units.More();) hash = Hash::Step(hash, map(units.Next()));
  return hash;
}

// The result can outgrow the reserved size, since a mapped sign may need more bytes: U+0250 takes
// two, its capital U+2C6F three.
std::string MapSigns(std::string_view text, auto map) {
  std::string mapped;
  mapped.reserve(text.size());
  for (char32_t sign : CodePoints(text)) AppendCodePoint(mapped, map(sign));
  return mapped;
}

// Leaving signs above U+FFFF alone keeps this in step with CompareUnits, which sees only their
// halves. A result in ASCII is dropped, so the dotless i (U+0131) does not become 'I', nor the
// Kelvin sign 'k'.
char32_t MapBeyondAscii(char32_t sign, UChar32 (*map)(UChar32)) {
  if (sign >= FirstPaired) return sign;
  const char32_t mapped = char32_t(map(UChar32(sign)));
  return mapped < 0x80 ? sign : mapped;
}

bool IsIn(char32_t sign, std::uint32_t categories) { return U_GET_GC_MASK(UChar32(sign)) & categories; }

}  // namespace

char32_t detail::NextWideCodePoint(std::string_view text, std::size_t& at) { return DecodeWide(text, at, true); }

void AppendCodePoint(std::string& text, char32_t sign) {
  if (sign < 0x80) return text.push_back(char(sign));
  // Must come before the length is chosen. Halves are not replaced here; they are written as three
  // bytes.
  if (sign > 0x10FFFF) sign = ReplacementSign;
  const int more = sign < 0x800 ? 1 : sign < FirstPaired ? 2 : 3;
  // The shift leaves the lead's marker in the low byte: C0, E0 or F0 for one, two or three more
  // bytes. The cast drops the bits above.
  text.push_back(char((0xFF80 >> more) | (sign >> (6 * more))));
  for (int i = more - 1; i >= 0; --i) text.push_back(char(0x80 | ((sign >> (6 * i)) & 0x3F)));
}

bool IsWellFormed(std::string_view text) { return text.empty() || simdjson::validate_utf8(text); }

std::string DecodeUtf8(ByteSpan bytes) {
  if (!IsWellFormed(AsText(bytes))) throw FormatError("Invalid UTF-8");
  return std::string(AsText(bytes));
}

std::string DecodeUtf8Lossy(ByteSpan bytes) {
  const std::string_view raw = AsText(bytes);
  if (IsWellFormed(raw)) return std::string(raw);
  std::string text;
  // Halves are refused here, so the bytes ED A0 80 give three U+FFFD, one for each byte.
  // MakeWellFormed reads them as one half and writes a single U+FFFD.
  for (std::size_t at = 0; at < raw.size();)
    AppendCodePoint(text, bytes[at] < 0x80 ? bytes[at++] : DecodeWide(raw, at, false));
  return text;
}

std::string MakeWellFormed(std::string_view text) {
  if (IsWellFormed(text)) return std::string(text);
  return MapSigns(text, [](char32_t sign) { return IsSurrogate(sign) ? ReplacementSign : sign; });
}

std::string_view SkipMark(std::string_view text) { return text.starts_with("\xEF\xBB\xBF") ? text.substr(3) : text; }

std::string FromUtf16(std::u16string_view units) {
  std::string text;
  text.reserve(units.size());
  for (std::size_t i = 0; i < units.size(); ++i) {
    char32_t sign = units[i];
    // Only a high half directly followed by a low one is joined: D83D DE00 gives 0x10000 + 0xF400
    // + 0x200 = 0x1F600. Any other half is appended as its own code.
    if ((sign & 0xFC00) == FirstHigh && i + 1 < units.size() && (units[i + 1] & 0xFC00) == FirstLow)
      sign = FirstPaired + ((sign - FirstHigh) << 10) + (units[++i] - FirstLow);
    AppendCodePoint(text, sign);
  }
  return text;
}

std::u16string ToUtf16(std::string_view text) {
  std::u16string all;
  // Enough for all units, as no sequence yields more units than it has bytes: four bytes give two
  // units, shorter ones give one.
  all.reserve(text.size());
  for (Units units(text); units.More();) all.push_back(units.Next());
  return all;
}

int Length16(std::string_view text) {
  int length = 0;
  for (char32_t sign : CodePoints(text)) length += sign < FirstPaired ? 1 : 2;
  return length;
}

std::string_view Cut16(std::string_view text, int units) {
  std::size_t end = 0;
  // `end` follows `at` only after a sign has fitted. With two units, "a" and U+1F600 leave just
  // "a", because the break skips the update. Zero or fewer units give an empty view.
  for (std::size_t at = 0; at < text.size() && units > 0; end = at) {
    units -= NextCodePoint(text, at) < FirstPaired ? 1 : 2;
    if (units < 0) break;
  }
  return text.substr(0, end);
}

int Compare16(std::string_view a, std::string_view b) { return CompareUnits(a, b, Same); }
// Orders by capitals, so '_' (0x5F) comes after the ASCII letters, small ones included.
int CompareNoCase(std::string_view a, std::string_view b) { return CompareUnits(a, b, Upper); }
bool EqualsNoCase(std::string_view a, std::string_view b) { return CompareNoCase(a, b) == 0; }

std::size_t FindNoCase(std::string_view text, std::string_view wanted, std::size_t from) {
  // Compares sign by sign, so a match may differ from `wanted` in its length in bytes.
  const auto standsAt = [&](std::size_t at) {
    for (char32_t sign : CodePoints(wanted))
      if (at == text.size() || ToUpper(NextCodePoint(text, at)) != ToUpper(sign)) return false;
    return true;
  };
  // Steps by whole signs, so `from` has to be the start of one.
  for (; from < text.size(); NextCodePoint(text, from))
    if (standsAt(from)) return from;
  // An empty `wanted` is found even at the very end, but not beyond it.
  return wanted.empty() && from == text.size() ? from : std::string_view::npos;
}

std::uint32_t TextHash32(std::string_view text) { return HashUnits<Fnv32Hash>(text, Same); }
std::uint64_t TextHash64(std::string_view text) { return HashUnits<Fnv64Hash>(text, Same); }
// Folds units just as CompareNoCase does, so texts that are equal there have equal hashes, as a
// hash map requires.
std::size_t HashNoCase::operator()(std::string_view text) const { return HashUnits<Fnv64Hash>(text, Upper); }

char32_t ToUpper(char32_t sign) {
  if (sign >= 0x80) return MapBeyondAscii(sign, u_toupper);
  return sign >= 'a' && sign <= 'z' ? sign - 'a' + 'A' : sign;
}

char32_t ToLower(char32_t sign) {
  if (sign >= 0x80) return MapBeyondAscii(sign, u_tolower);
  return sign >= 'A' && sign <= 'Z' ? sign - 'A' + 'a' : sign;
}

std::string ToUpper(std::string_view text) { return MapSigns(text, Upper); }
std::string ToLower(std::string_view text) {
  return MapSigns(text, [](char32_t sign) { return ToLower(sign); });
}

bool IsWhiteSpace(char32_t sign) {
  if (sign < 0x80) return sign == ' ' || (sign >= '\t' && sign <= '\r');
  // U+0085 is a control character by category, so the separator mask alone would miss it.
  return sign == 0x85 || IsIn(sign, U_GC_Z_MASK);
}
bool IsLetter(char32_t sign) { return IsIn(sign, U_GC_L_MASK); }
// Includes the decimal digits of other scripts, so a true answer does not mean '0' to '9'.
bool IsDigit(char32_t sign) { return IsIn(sign, U_GC_ND_MASK); }
bool IsUpper(char32_t sign) { return IsIn(sign, U_GC_LU_MASK); }
bool IsControl(char32_t sign) { return IsIn(sign, U_GC_CC_MASK); }
bool IsFormat(char32_t sign) { return IsIn(sign, U_GC_CF_MASK); }

std::string_view TrimStart(std::string_view text) {
  std::size_t start = 0;
  for (std::size_t at = 0; at < text.size() && IsWhiteSpace(NextCodePoint(text, at));) start = at;
  return text.substr(start);
}

std::string_view TrimEnd(std::string_view text) {
  while (!text.empty()) {
    // White space takes three bytes at most.
    std::size_t start = text.size() - 1;
    while (start > 0 && text.size() - start < 3 && (Byte(text[start]) & 0xC0) == 0x80) --start;
    std::size_t end = start;
    // The sign must reach exactly to the end. In a space followed by a stray 0x80, the step back
    // lands on the space, but its decoding ends one byte early, so nothing is trimmed.
    if (!IsWhiteSpace(NextCodePoint(text, end)) || end != text.size()) break;
    text = text.substr(0, start);
  }
  return text;
}

std::string_view Trim(std::string_view text) { return TrimEnd(TrimStart(text)); }
bool IsBlank(std::string_view text) { return TrimStart(text).empty(); }

std::vector<std::string_view> Split(std::string_view text, char separator) {
  std::vector<std::string_view> pieces;
  // The rest after the last separator is always a piece: "a," gives "a" and "", and an empty text
  // gives one empty piece.
  for (std::size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + 1))
    pieces.push_back(text.substr(0, end));
  pieces.push_back(text);
  return pieces;
}

std::string Replace(std::string_view text, std::string_view what, std::string_view with) {
  std::string result;
  // Goes once from left to right and does not search what it inserted: "aaa" with "aa" replaced by
  // "b" gives "ba". An empty `what` changes nothing, where a search would match forever.
  for (std::size_t at; !what.empty() && (at = text.find(what)) != text.npos; text.remove_prefix(at + what.size()))
    result.append(text.substr(0, at)).append(with);
  return result.append(text);
}

std::vector<std::string_view> Graphemes(std::string_view text) {
  std::vector<std::string_view> graphemes;
  if (text.empty()) return graphemes;
  UErrorCode status = U_ZERO_ERROR;
  // Reads the UTF-8 in place, and its positions are byte offsets, so boundaries can cut the view
  // directly. The iterator is declared later and thus closed before the text it reads.
  std::unique_ptr<UText, decltype(&utext_close)> source(
      utext_openUTF8(nullptr, text.data(), std::int64_t(text.size()), &status), utext_close);
  std::unique_ptr<UBreakIterator, decltype(&ubrk_close)> breaks(ubrk_open(UBRK_CHARACTER, "", nullptr, 0, &status),
                                                                ubrk_close);
  if (U_SUCCESS(status)) ubrk_setUText(breaks.get(), source.get(), &status);
  // One check covers all calls above, because ICU functions do nothing once the status holds a
  // failure.
  if (U_FAILURE(status)) throw NotSupportedError(Concat("Text cannot be cut into letters: ", u_errorName(status)));
  for (int start = 0, end; (end = ubrk_next(breaks.get())) != UBRK_DONE; start = end)
    graphemes.push_back(text.substr(std::size_t(start), std::size_t(end - start)));
  return graphemes;
}

}  // namespace runtime
