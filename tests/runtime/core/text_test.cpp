/*
 * Pins down text kept as UTF-8 but measured, cut and ordered in UTF-16 units. A lone surrogate
 * half travels as three bytes through the UTF-16 conversions, while strict UTF-8 decoding refuses
 * it and the lossy one replaces it. Further cases fix case mapping, trimming, number parsing and
 * formatting, and a scanner whose position moves on success only.
 */
#include "runtime/text.h"

#include <gmock/gmock.h>

#include "runtime/text_scanner.h"

namespace runtime {
namespace {

using testing::ElementsAre;

const std::string high = "\xED\xA0\x80", low = "\xED\xB0\x80";  // halves of a surrogate pair

TEST(Text, CountsAndCutsInUnits) {
  const std::string text = "a\uFFFF\U00010000" + high + "я";
  EXPECT_EQ(Length16(text), 6);
  // Byte length of the longest prefix that fits in each number of units. U+10000 takes two units,
  // so a cut at 3 would split it and falls back to 4 bytes; 4 units reach 8. Past the end, 7 units
  // give the whole 13 bytes.
  const std::size_t bytes[] = {0, 1, 4, 4, 8, 11, 13, 13};
  for (int units = 0; units < 8; ++units) EXPECT_EQ(Cut16(text, units).size(), bytes[units]) << units;
  // U+10000 starts with unit D800, below FFFF, although its UTF-8 bytes sort above.
  EXPECT_LT(Compare16("\U00010000", "\uFFFF"), 0);
  EXPECT_LT(Compare16("a", "ab"), 0);
  EXPECT_EQ(TextHash32("foobar"), Fnv32(AsBytes("foobar")));
  // The hash takes a whole unit per step, so U+044F is mixed in once, not as two bytes; ASCII text
  // therefore hashes like its bytes.
  EXPECT_EQ(TextHash32("я"), (2166136261u ^ 0x44F) * 16777619u);
}

TEST(Text, EveryUnitSurvivesTheWayInAndOut) {
  for (int unit = 0; unit < 0x10000; ++unit) {
    // A high half pairs with DC00 in the middle but stands alone at the end, so both cases are
    // met.
    const std::u16string units{u'a', char16_t(unit), u'\xDC00', char16_t(unit)};
    ASSERT_EQ(ToUtf16(FromUtf16(units)), units) << unit;
  }
  EXPECT_EQ(FromUtf16(u"\xD800\xDC00"), "\U00010000");
  EXPECT_EQ(FromUtf16(u"\xDC00\xD800"), low + high);
  EXPECT_FALSE(IsWellFormed(high));
  EXPECT_EQ(MakeWellFormed("a" + high + "b"), "a\uFFFDb");
}

TEST(Text, BadBytesAreRefusedOrReplaced) {
  // Each "?" stands for one U+FFFD. A cut but valid start such as E2 82 becomes one mark, while
  // the impossible start E0 80 AF becomes one per byte.
  const std::pair<std::string, std::string> table[] = {
      {"\xC0\xAF", "??"},  {"\xE0\x80\xAF", "???"}, {"\xF0\x8F\xBF\xBF", "????"}, {"a\xD1", "a?"},
      {"\xE2\x82z", "?z"}, {high, "???"},           {"\xF4\x90\x80\x80", "????"}, {"\x80", "?"}};
  for (const auto& [bad, lossy] : table) {
    EXPECT_THROW(DecodeUtf8(AsBytes(bad)), FormatError);
    EXPECT_EQ(DecodeUtf8Lossy(AsBytes(bad)), Replace(lossy, "?", "\uFFFD"));
  }
  EXPECT_EQ(DecodeUtf8(AsBytes("\uFEFFя")), "\uFEFFя");
  EXPECT_EQ(SkipMark("\uFEFFя"), "я");
}

TEST(Text, CaseIsSimpleAndNeverLeadsIntoAscii) {
  EXPECT_EQ(ToUpper("яёßıſi\U00010428"), "ЯЁßıſI\U00010428");
  EXPECT_EQ(ToLower("ЯЁİ\u212AI"), "яёİ\u212Ai");
  EXPECT_TRUE(EqualsNoCase("Ёлка", "ёЛКА"));
  EXPECT_FALSE(EqualsNoCase("admın", "ADMIN"));
  EXPECT_EQ(HashNoCase()("Ёлка"), HashNoCase()("ёЛКА"));
  // Holds because letters are compared as capitals: A is 0x41 and _ is 0x5F, while a small a is
  // 0x61.
  EXPECT_LT(CompareNoCase("a", "_"), 0);
  EXPECT_EQ(FindNoCase("ёж ЁЖ", "Ёж", 2), 5u);
  EXPECT_EQ(FindNoCase("ё", "ёж"), std::string::npos);
}

TEST(Text, WhiteSpaceAndLetters) {
  EXPECT_EQ(Trim("\t\u00A0\u2028 а б\u0085\u3000\r\n"), "а б");
  EXPECT_EQ(Trim("\u200Bа\uFEFF"), "\u200Bа\uFEFF");
  EXPECT_EQ(Trim("Р"), "Р");  // ends with the same byte as U+00A0
  EXPECT_TRUE(IsBlank(" \u2003"));
  EXPECT_TRUE(IsFormat(0x200B));
  EXPECT_THAT(Graphemes("и\u0306a\U0001F44D\U0001F3FD"), ElementsAre("и\u0306", "a", "\U0001F44D\U0001F3FD"));
  EXPECT_THAT(Split(",a,", ','), ElementsAre("", "a", ""));
}

TEST(Text, NumbersAreParsedStrictly) {
  constexpr std::nullopt_t no = std::nullopt;
  // The columns expect ParseDigits, ParseInteger and ParseDouble. Only the last two take one sign
  // and outer blanks, and a value out of range gives nothing rather than a limit or infinity.
  const std::tuple<const char*, std::optional<int>, std::optional<int>, std::optional<double>> table[] = {
      {"007", 7, 7, 7},     {"", no, no, no},    {"-1", no, -1, -1},  {" +1\t", no, 1, 1},
      {"+-1", no, no, no},  {"++1", no, no, no}, {"1 2", no, no, no}, {"2147483648", no, no, 2147483648.0},
      {"1.5", no, no, 1.5}, {"1,5", no, no, no}, {"nan", no, no, no}, {"1e999", no, no, no},
      {"inf", no, no, no},  {"0x10", no, no, no}};
  for (const auto& [text, digits, integer, real] : table) {
    EXPECT_EQ(ParseDigits<int>(text), digits) << text;
    EXPECT_EQ(ParseInteger<int>(text), integer) << text;
    EXPECT_EQ(ParseDouble(text), real) << text;
  }
  EXPECT_EQ(Concat(0.1f, ' ', 100000.0, ' ', 1e21, ' ', true, ' ', Byte(7), ' ', INT64_MIN, ' ', Value("x")),
            "0.1 100000 1e+21 True 7 -9223372036854775808 x");
}

TEST(TextScanner, MovesOnlyWhenItFinds) {
  TextScanner scanner("<A id=12 >rest");
  EXPECT_FALSE(scanner.Skip("<a"));
  EXPECT_TRUE(scanner.SkipNoCase("<a"));
  const std::size_t mark = scanner.Mark();
  EXPECT_EQ(scanner.Blanks(), " ");
  EXPECT_EQ(scanner.Until("?"), std::nullopt);
  // Until returns the text before the mark and steps past it, which is why Digits can start at
  // "12".
  EXPECT_EQ(scanner.Until("="), "id");
  EXPECT_EQ(scanner.Digits(), "12");
  scanner.Return(mark);
  EXPECT_EQ(scanner.Until("rest"), " id=12 >");
  EXPECT_EQ(scanner.Peek(), '\0');
}

}  // namespace
}  // namespace runtime
