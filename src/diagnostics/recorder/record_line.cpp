/*
 * Appends a string or a number as JSON to the end of a growing text.
 */
#include "diagnostics/recorder/record_line.h"

#include <charconv>
#include <cmath>

#include "runtime/text.h"

namespace orvessa {

void RecordLine::Quote(std::string& text, std::string_view value) {
  constexpr std::string_view Special = "\t\n\r\"\\", Letters = "tnr\"\\";
  const std::string wellFormed = IsWellFormed(value) ? std::string() : MakeWellFormed(value);
  text += '"';
  for (const char sign : wellFormed.empty() ? value : wellFormed) {
    if (const std::size_t at = Special.find(sign); at != Special.npos)
      text += {'\\', Letters[at]};
    else if (Byte(sign) < ' ')
      text += "\\u00" + Hex(std::array{Byte(sign)});
    else
      text += sign;
  }
  text += '"';
}

void RecordLine::Number(std::string& text, double value) {
  constexpr int Decimals = 6;
  if (!std::isfinite(value)) {
    text += "null";
    return;
  }
  // The longest case fits: a sign, 309 digits, the point and six decimals make 317 characters.
  std::array<char, std::numeric_limits<double>::max_exponent10 + Decimals + 4> room;
  std::string_view digits(room.data(),
                          std::to_chars(room.begin(), room.end(), value, std::chars_format::fixed, Decimals).ptr);
  // The point is still there, so only decimals lose their zeros: 100.000000 becomes "100." and
  // then 100, while -0.0000001 ends as 0.
  digits = digits.substr(0, digits.find_last_not_of('0') + 1);
  if (digits.ends_with('.')) digits.remove_suffix(1);
  text += digits == "-0" ? "0" : digits;
}

}  // namespace orvessa
