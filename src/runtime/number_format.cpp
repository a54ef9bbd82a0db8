#include "runtime/number_format.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <concepts>
#include <optional>
#include <vector>

#include "runtime/errors.h"
#include "runtime/text.h"

namespace runtime::detail {

namespace {

constexpr int groupSize = 3;
constexpr int usualDecimals = 2;
constexpr int mostDigits = 99;

[[noreturn]] void Refuse(std::string_view format) {
  throw FormatError("The number format '" + std::string(format) + "' is not valid here");
}

// A number as its shortest decimal digits: 0.digits × 10^point. All rounding happens on these, never in binary.
class Decimal {
 public:
  explicit Decimal(std::integral auto value) {
    digits = std::to_string(value);
    TakeSign();
    point = static_cast<int>(digits.size());
    DropTrailingZeros();
  }

  explicit Decimal(std::floating_point auto value) {
    char buffer[32];
    char* const end = std::to_chars(buffer, std::end(buffer), value, std::chars_format::scientific).ptr;
    char* const exponent = std::find(buffer, end, 'e');
    digits.assign(buffer, exponent);
    std::erase(digits, '.');
    TakeSign();
    point = *ParseInteger<int>({exponent + 1, end}) + 1;
    DropTrailingZeros();
  }

  bool IsZero() const { return digits.empty(); }
  bool IsNegative() const { return negative && !IsZero(); }
  int Point() const { return point; }
  void Shift(int places) { point += IsZero() ? 0 : places; }

  // Half away from zero.
  void Round(int decimals) {
    const int keep = point + decimals;
    if (keep >= std::ssize(digits)) return;
    const bool up = keep >= 0 && digits[keep] >= '5';
    digits.resize(std::max(keep, 0));
    if (up) {
      while (digits.ends_with('9')) digits.pop_back();
      if (digits.empty()) {
        digits = "0";
        ++point;
      }
      ++digits.back();
    }
    DropTrailingZeros();
  }

  std::string Whole(int atLeast) const { return Digits(point - std::max(point, atLeast), point); }
  std::string Fraction(int atLeast) const { return Digits(point, std::max<int>(std::ssize(digits), point + atLeast)); }

 private:
  std::string Digits(int from, int to) const {
    std::string text;
    for (int at = from; at < to; ++at) text += at >= 0 && at < std::ssize(digits) ? digits[at] : '0';
    return text;
  }

  void TakeSign() {
    negative = digits.starts_with('-');
    if (negative) digits.erase(0, 1);
  }

  void DropTrailingZeros() {
    digits.erase(digits.find_last_not_of('0') + 1);
    if (digits.empty()) point = 0;
  }

  std::string digits;
  int point = 0;
  bool negative = false;
};

// Appends digits of the whole part until only `keep` of them are left, with a separator behind each full group.
void MoveDigits(std::string& out, std::string_view& whole, std::size_t keep, std::string_view separator) {
  while (whole.size() > keep) {
    out += whole.front();
    whole.remove_prefix(1);
    if (!whole.empty() && whole.size() % groupSize == 0) out += separator;
  }
}

// One of the up to three parts of a format such as "+#,0.0;-#,0.0;0".
class Picture {
 public:
  static std::vector<Picture> Parse(std::string_view format) {
    std::vector<Picture> pictures(1);
    for (std::string_view rest = format; !rest.empty();) {
      if (rest.front() == ';') {
        pictures.emplace_back();
        rest.remove_prefix(1);
      } else if (!pictures.back().Take(rest)) {
        Refuse(format);
      }
    }
    return pictures;
  }

  bool IsEmpty() const { return pieces.empty(); }

  // Scales and rounds the number as it will be shown, and gives its exponent.
  int Fit(Decimal& number) const {
    number.Shift(shift);
    if (!scientific || number.IsZero()) {
      number.Round(fractionPlaces);
      return 0;
    }
    number.Round(wholePlaces + fractionPlaces - number.Point());
    const int exponent = number.Point() - wholePlaces;
    number.Shift(-exponent);
    return exponent;
  }

  // Formats the number without its sign.
  std::string Show(Decimal number, const NumberSymbols& symbols) const {
    const int exponent = Fit(number);
    const std::string wholeDigits = number.Whole(wholeZeros), fractionDigits = number.Fraction(fractionZeros);
    std::string_view whole = wholeDigits, fraction = fractionDigits;
    const std::string_view separator = grouped ? std::string_view(symbols.group) : "";
    int placesLeft = wholePlaces;
    std::string out;
    for (const Piece& piece : pieces) {
      switch (piece.role) {
        case Role::WholeDigit: MoveDigits(out, whole, --placesLeft, separator); break;
        case Role::Point:
          MoveDigits(out, whole, 0, separator);
          if (!fraction.empty()) out += symbols.point;
          break;
        case Role::FractionDigit:
          out += fraction.substr(0, 1);
          fraction.remove_prefix(fraction.empty() ? 0 : 1);
          break;
        case Role::Exponent:
          out += piece.text.front();
          out += exponent < 0 ? "-" : piece.text[1] == '+' ? "+" : "";
          out += Decimal(exponent).Whole(static_cast<int>(std::ranges::count(piece.text, '0')));
          break;
        case Role::Literal: out += piece.text; break;
      }
    }
    return out;
  }

 private:
  enum class Role { WholeDigit, Point, FractionDigit, Exponent, Literal };
  struct Piece {
    Role role;
    std::string_view text;
  };

  // The length of "E0", "e+00" and the like at the front, else 0.
  static std::size_t ExponentLength(std::string_view rest) {
    if (rest.size() < 2 || (rest[0] != 'E' && rest[0] != 'e')) return 0;
    const std::size_t zeros = rest[1] == '+' || rest[1] == '-' ? 2 : 1;
    const std::size_t end = std::min(rest.find_first_not_of('0', zeros), rest.size());
    return end > zeros ? end : 0;
  }

  // Takes one piece from the front; false when it is broken.
  bool Take(std::string_view& rest) {
    const char c = rest.front();
    std::size_t length = 1;
    if (c == '0' || c == '#') {
      AddDigit(c == '0');
    } else if (c == '.' && !pointSeen) {
      pointSeen = true;
      pieces.push_back({Role::Point});
    } else if (c == ',' && !pointSeen && wholePlaces > 0 && rest.size() > 1 && (rest[1] == '0' || rest[1] == '#')) {
      grouped = true;
    } else if (c == '\'' || c == '"') {
      const std::size_t end = rest.find(c, 1);
      if (end == rest.npos) return false;
      pieces.push_back({Role::Literal, rest.substr(1, end - 1)});
      length = end + 1;
    } else if (c == '\\') {
      if (rest.size() < 2) return false;
      pieces.push_back({Role::Literal, rest.substr(1, 1)});
      length = 2;
    } else if (const std::size_t exponent = ExponentLength(rest)) {
      scientific = true;
      length = exponent;
      pieces.push_back({Role::Exponent, rest.substr(0, length)});
    } else {
      if (c == '%') shift += 2;
      pieces.push_back({Role::Literal, rest.substr(0, 1)});
    }
    rest.remove_prefix(length);
    return true;
  }

  void AddDigit(bool always) {
    pieces.push_back({pointSeen ? Role::FractionDigit : Role::WholeDigit});
    if (pointSeen) {
      ++fractionPlaces;
      if (always) fractionZeros = fractionPlaces;
    } else {
      ++wholePlaces;
      if (always || wholeZeros > 0) ++wholeZeros;
    }
  }

  std::vector<Piece> pieces;
  int wholePlaces = 0, wholeZeros = 0, fractionPlaces = 0, fractionZeros = 0, shift = 0;
  bool pointSeen = false, grouped = false, scientific = false;
};

std::string ShowByPictures(const Decimal& number, std::string_view format, const NumberSymbols& symbols) {
  enum { positive, negative, zero };
  const std::vector<Picture> pictures = Picture::Parse(format);
  const auto has = [&](std::size_t part) { return part < pictures.size() && !pictures[part].IsEmpty(); };
  const bool ownSign = number.IsNegative() && has(negative);
  const Picture& picture = pictures[ownSign ? negative : positive];

  Decimal rounded = number;
  picture.Fit(rounded);
  if (rounded.IsZero()) return pictures[has(zero) ? zero : positive].Show(rounded, symbols);
  return (number.IsNegative() && !ownSign ? "-" : "") + picture.Show(number, symbols);
}

std::string ShowFixed(Decimal number, char style, int decimals, const NumberSymbols& symbols) {
  const bool percent = style == 'P';
  if (percent) number.Shift(2);
  number.Round(decimals);
  std::string out = number.IsNegative() ? "-" : "";
  if (percent) out += symbols.percentBefore;
  const std::string digits = number.Whole(1);
  std::string_view whole = digits;
  MoveDigits(out, whole, 0, style == 'F' ? "" : std::string_view(symbols.group));
  if (decimals > 0) out += symbols.point + number.Fraction(decimals);
  if (percent) out += symbols.percentAfter;
  return out;
}

template <std::integral I>
std::string ShowHex(I value, bool capitals, std::size_t atLeast) {
  char buffer[2 * sizeof(I)];
  std::string text(buffer, std::to_chars(buffer, std::end(buffer), std::make_unsigned_t<I>(value), 16).ptr);
  if (text.size() < atLeast) text.insert(0, atLeast - text.size(), '0');
  return capitals ? ToUpper(text) : text;
}

std::string ShowShortest(auto value, const NumberSymbols& symbols) {
  std::string text = Concat(value);
  if (const std::size_t point = text.find('.'); point != text.npos) text.replace(point, 1, symbols.point);
  return text;
}

// True for a standard format: a letter followed only by digits.
bool IsStandard(std::string_view format) {
  const char lower = format.front() | 0x20;
  return lower >= 'a' && lower <= 'z' && format.find_first_not_of("0123456789", 1) == format.npos;
}

template <class N>
std::string Show(N value, std::string_view format, const NumberSymbols& symbols) {
  if (format.empty() || !std::isfinite(value)) return ShowShortest(value, symbols);
  if (!IsStandard(format)) return ShowByPictures(Decimal(value), format, symbols);

  const std::optional<int> count = ParseDigits<int>(format.substr(1));
  if (format.size() > 1 && (!count || *count > mostDigits)) Refuse(format);
  const char style = format.front() & ~0x20;
  if (style == 'F' || style == 'N' || style == 'P') {
    return ShowFixed(Decimal(value), style, count.value_or(usualDecimals), symbols);
  }
  if ((style == 'R' || style == 'G') && !count) return ShowShortest(value, symbols);
  if constexpr (std::integral<N>) {
    if (style == 'X') return ShowHex(value, format.front() == 'X', count.value_or(0));
    if (style == 'D')
      return (std::cmp_less(value, 0) ? "-" : "") + Decimal(value).Whole(std::max(count.value_or(1), 1));
  }
  Refuse(format);
}

}  // namespace

std::string FormatNumber(const Value& value, std::string_view format, const NumberSymbols& symbols) {
  return std::visit(
      [&]<class T>(const T& held) {
        if constexpr (std::is_same_v<T, std::string> || std::is_same_v<T, bool>) {
          return Concat(held);
        } else {
          return Show(held, format, symbols);
        }
      },
      value.data);
}

}  // namespace runtime::detail
