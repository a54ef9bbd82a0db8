/*
 * Checks how numbers and times become text under different cultures. A table covers standard
 * formats such as F2 and custom patterns such as "0.#", followed by tests for sorting, for
 * patterns with holes and for time zones. The current culture and the TZ variable are shared by
 * the whole process, so the tests that change them put them back to a default before they end.
 */
#include "runtime/format.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <limits>

#include "runtime/errors.h"
#include "runtime/reset.h"

namespace runtime {
namespace {

TEST(Culture, FormatsNumbers) {
  // Halves round away from zero, judged by the shortest decimal text: 1.005 gives 1.01 although
  // the stored double is slightly smaller. A result that rounds to zero loses its sign. Rounding
  // comes before the choice of exponent, so 96 as "0e+0" goes from 9.6e1 to 1e+2. In hexadecimal,
  // a negative number is as wide as its type: eight digits for int, sixteen for int64.
  const struct {
    Value value;
    // A pattern with sections chooses again after rounding: -0.2 under "+0;-0;0" becomes zero and
    // takes the third, while under "0;(0)" it takes the first. Quoted text is literal, so the
    // percent sign in '0%' does not multiply by 100.
    const char *format, *culture, *text;
  } cases[] = {
      {1234.5, "F2", "", "1234.50"},
      {1234.5, "F2", "ru", "1234,50"},
      {1.005, "F2", "", "1.01"},
      {2.675f, "F2", "", "2.68"},
      {-2.5, "F0", "", "-3"},
      {-0.004, "F2", "", "0.00"},
      {0.005, "F2", "", "0.01"},
      {0.0005, "F2", "", "0.00"},
      {1e21, "F0", "", "1000000000000000000000"},
      {7, "F", "", "7.00"},
      {1234567, "N0", "ru", "1\u00A0234\u00A0567"},
      {-1234, "N1", "de", "-1.234,0"},
      {999.5, "N0", "en-US", "1,000"},
      {std::numeric_limits<std::int64_t>::min(), "N0", "", "-9,223,372,036,854,775,808"},
      {std::numeric_limits<std::uint64_t>::max(), "D", "", "18446744073709551615"},
      {0.1235, "P1", "", "12.4 %"},
      {0.1235, "P1", "ru", "12,4\u00A0%"},
      {0.5, "P0", "en", "50%"},
      {-42, "D4", "", "-0042"},
      {0, "D0", "", "0"},
      {10, "X2", "", "0A"},
      {0xabc, "x2", "", "abc"},
      {-1, "X2", "", "FFFFFFFF"},
      {std::int64_t{-2}, "x", "", "fffffffffffffffe"},
      {12345 / 1000.0, "0.#", "", "12.3"},
      {1.25, "0.#", "ru", "1,3"},
      {999.95, "0.#", "", "1000"},
      {0.1f, "0.##########", "", "0.1"},
      {0.5, "#.00", "", ".50"},
      {12.5, ".0#", "", "12.5"},
      {0, "#", "", ""},
      {5, "00", "", "05"},
      {123, "00", "", "123"},
      {-0.04, "0.#", "", "0"},
      {-1234567, "#,0", "ru", "-1\u00A0234\u00A0567"},
      {12, "#,0", "", "12"},
      {0.255, "0%", "", "26%"},
      {12345, "0E0", "", "1E4"},
      {0.00996, "0.0e+00", "", "1.0e-02"},
      {96, "0e+0", "", "1e+2"},
      {0, "0E0", "", "0E0"},
      {5, "+0;-0;0", "", "+5"},
      {-5, "+0;-0;0", "", "-5"},
      {-0.2, "+0;-0;0", "", "0"},
      {0.2, "+0;-0;0", "", "0"},
      {-5, "0;(0)", "", "(5)"},
      {-0.2, "0;(0)", "", "0"},
      {1.5, "×0.0 км", "ru", "×1,5 км"},
      {1234, "00:00 '0%'", "", "12:34 0%"},
      {1.5, "", "ru", "1,5"},
      {NAN, "F2", "", "NaN"},
      {"1.5", "F2", "ru", "1.5"},
      {true, "", "", "True"},
  };
  for (const auto& [value, format, culture, text] : cases) {
    EXPECT_EQ(Culture::Of(culture).Number(value, format), text) << Concat(value) << " as " << format;
  }
}

TEST(Culture, IsRussianUntilSetAndSortsLikeADictionary) {
  Culture::SetCurrent("en");
  EXPECT_EQ(Culture::Current().Number(0.5), "0.5");
  // The reset has to bring back the default culture, whose decimal sign is the comma.
  ResetRuntime();
  EXPECT_EQ(Culture::Current().Number(0.5), "0,5");

  std::vector<std::string> names = {"Яма", "жук", "ёж", "Ель", "арка"};
  // Plain code order would put capitals first and "ё" after "я". Here "ё" sorts like "е", so "ёж"
  // comes before "Ель" because ж precedes л.
  std::ranges::sort(names, [](auto& a, auto& b) { return Culture::Current().Compare(a, b) < 0; });
  EXPECT_THAT(names, testing::ElementsAre("арка", "ёж", "Ель", "жук", "Яма"));
  // By character code "B" (66) would precede "a" (97).
  EXPECT_LT(Culture::Invariant().Compare("apple", "Banana"), 0);
}

TEST(Format, FillsHolesAndRefusesBadPatterns) {
  const Culture& russian = Culture::Of("ru");
  // Width counts characters, not bytes: "12 345" has six, so two spaces are added to fill eight.
  // The no-break space alone takes two bytes.
  EXPECT_EQ(Format(russian, "{0:00}:{1:00} · {2,8:N0}", 3, 7, 12345), "03:07 ·   12\u00A0345");
  // A negative width pads on the right, and a width smaller than the text cuts nothing. Of three
  // braces in a row, two make a literal one and the third belongs to the hole.
  EXPECT_EQ(Format(russian, "{{{1,-4}}}{0,1}{0:0.0}", 25, "ёж"), "{ёж  }2525,0");
  EXPECT_EQ(Format(russian, "plain"), "plain");
  // With a single argument, {1} is out of range. D2 and X are refused because 1.5 is not a whole
  // number.
  for (const char* pattern : {"{", "}", "{0", "{}", "{1}", "{-1}", "{a}", "{0,}", "{0,99999999}", "{0:{}", "{0:Q}",
                              "{0:D2}", "{0:X}", "{0:F100}", "{0:0'}"}) {
    EXPECT_THROW(Format(russian, pattern, 1.5), FormatError) << pattern;
  }
}

TEST(Format, WritesTimes) {
  // A tick is 100 nanoseconds, so 123456 of them are .0123456 seconds. The shorter "fff" cuts this
  // to 012 and does not round.
  const UtcTicks leapDay = FromUnix(1'709'247'845) + 123'456;  // a Thursday
  EXPECT_EQ(FormatTime(leapDay, "yyyy-MM-ddTHH:mm:ss.fffffffzzz", Zone::Utc), "2024-02-29T23:04:05.0123456+00:00");
  EXPECT_EQ(FormatTime(leapDay, "d.M.yy · fff 'ms'", Zone::Utc), "29.2.24 · 012 ms");
  EXPECT_EQ(WeekdayOf(leapDay, Zone::Utc), 4);

  // The first moment of the year 10000. Valid times run from 0 up to but not including it; outside
  // them the result is empty text, not an error.
  const UtcTicks end = FromUnix(253'402'300'800);
  EXPECT_EQ(FormatTime(0, "yyyyMMdd", Zone::Utc), "00010101");
  EXPECT_EQ(FormatTime(end - 1, "yyyyMMdd-HHmmss", Zone::Utc), "99991231-235959");
  for (const UtcTicks outside : {UtcTicks{-1}, end, std::numeric_limits<UtcTicks>::max()}) {
    EXPECT_EQ(FormatTime(outside, "yyyy"), "");
  }

  const auto inZone = [&](const char* zone) {
    // The sign in TZ is the reverse of the usual one: -5:30 lies east of Greenwich. There 23:04 on
    // Thursday is already 04:34 on Friday, so date and weekday move along. The C library takes up
    // the new value with tzset.
    setenv("TZ", zone, 1);
    tzset();
    return Concat(FormatTime(leapDay, "dd.MM HH:mm zzz "), WeekdayOf(leapDay));
  };
  EXPECT_EQ(inZone("EAST-5:30"), "01.03 04:34 +05:30 5");
  EXPECT_EQ(inZone("WEST+3:30"), "29.02 19:34 -03:30 4");
  // Later tests in this process must not inherit the zone.
  unsetenv("TZ");
  tzset();
}

}  // namespace
}  // namespace runtime
