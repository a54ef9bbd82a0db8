#include "runtime/format.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>

#include "runtime/errors.h"
#include "runtime/text.h"

namespace runtime {

namespace {

constexpr int widestHole = 10'000;

[[noreturn]] void Refuse(std::string_view pattern) {
  throw FormatError("The pattern '" + std::string(pattern) + "' is malformed or lacks an argument");
}

// Cuts the text at the mark and gives what stood behind it.
std::optional<std::string_view> CutAt(std::string_view& text, char mark) {
  const std::size_t at = text.find(mark);
  if (at == text.npos) return std::nullopt;
  return std::exchange(text, text.substr(0, at)).substr(at + 1);
}

// `hole` is what stands between the braces.
std::optional<std::string> Fill(const Culture& culture, std::string_view hole, std::span<const Value> arguments) {
  if (hole.find('{') != hole.npos) return std::nullopt;
  const std::string_view format = CutAt(hole, ':').value_or("");
  const std::optional<int> width = ParseInteger<int>(CutAt(hole, ',').value_or("0"));
  const std::optional<int> index = ParseDigits<int>(hole.substr(0, hole.find_last_not_of(' ') + 1));
  if (!index || *index >= std::ssize(arguments) || !width || *width < -widestHole || *width > widestHole) {
    return std::nullopt;
  }
  std::string text = culture.Number(arguments[*index], format);
  if (*width != 0) text.insert(*width > 0 ? 0 : text.size(), std::max(std::abs(*width) - Length16(text), 0), ' ');
  return text;
}

using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, 10'000'000>>;
constexpr int tickDigits = 7;
constexpr std::chrono::sys_days firstDay = std::chrono::year(1) / 1 / 1;
constexpr std::chrono::sys_days dayAfterLast = std::chrono::year(10'000) / 1 / 1;

bool IsInCalendar(UtcTicks time) { return time >= 0 && Ticks(time) < dayAfterLast - firstDay; }

std::string Padded(std::int64_t number, std::size_t width) {
  const std::string digits = std::to_string(number);
  return std::string(width - std::min(width, digits.size()), '0') + digits;
}

struct CalendarTime {
  CalendarTime(UtcTicks shown, UtcTicks utc)
      : date(firstDay + std::chrono::floor<std::chrono::days>(Ticks(shown))),
        time(Ticks(shown) % std::chrono::days(1)),
        offset(std::chrono::duration_cast<std::chrono::minutes>(Ticks(shown - utc)).count()) {}

  // The text for a run of one pattern letter.
  std::string Field(std::string_view run) const {
    const std::size_t width = run.size();
    switch (run.front()) {
      case 'y': return Padded(width <= 2 ? int(date.year()) % 100 : int(date.year()), width);
      case 'M': return Padded(unsigned(date.month()), width);
      case 'd': return Padded(unsigned(date.day()), width);
      case 'H': return Padded(time.hours().count(), width);
      case 'm': return Padded(time.minutes().count(), width);
      case 's': return Padded(time.seconds().count(), width);
      case 'f': return Padded(time.subseconds().count(), tickDigits).substr(0, width);
      case 'z':
        return (offset < 0 ? "-" : "+") + Padded(std::abs(offset) / 60, 2) + ":" + Padded(std::abs(offset) % 60, 2);
      default: return std::string(run);
    }
  }

  std::chrono::year_month_day date;
  std::chrono::hh_mm_ss<Ticks> time;
  std::int64_t offset;  // minutes ahead of UTC
};

UtcTicks InZone(UtcTicks time, Zone zone) { return zone == Zone::Local && IsInCalendar(time) ? ToLocal(time) : time; }

}  // namespace

std::string FormatList(const Culture& culture, std::string_view pattern, std::span<const Value> arguments) {
  std::string out;
  for (std::string_view rest = pattern;;) {
    const std::size_t brace = rest.find_first_of("{}");
    out += rest.substr(0, brace);
    if (brace == rest.npos) return out;
    rest.remove_prefix(brace);
    if (rest.starts_with("{{") || rest.starts_with("}}")) {
      out += rest.front();
      rest.remove_prefix(2);
      continue;
    }
    const std::size_t end = rest.find('}');
    if (end == 0 || end == rest.npos) Refuse(pattern);
    const std::optional<std::string> text = Fill(culture, rest.substr(1, end - 1), arguments);
    if (!text) Refuse(pattern);
    out += *text;
    rest.remove_prefix(end + 1);
  }
}

std::string FormatTime(UtcTicks time, std::string_view pattern, Zone zone) {
  const UtcTicks shown = InZone(time, zone);
  if (!IsInCalendar(shown)) return {};
  const CalendarTime calendar(shown, time);
  std::string out;
  for (std::size_t at = 0, end; at < pattern.size(); at = end) {
    if (pattern[at] == '\'') {
      end = pattern.find('\'', at + 1);
      if (end == pattern.npos) Refuse(pattern);
      out += pattern.substr(at + 1, end++ - at - 1);
    } else {
      end = pattern.find_first_not_of(pattern[at], at);
      out += calendar.Field(pattern.substr(at, end - at));
    }
  }
  return out;
}

std::string RoundTripTime(UtcTicks time) { return FormatTime(time, "yyyy-MM-dd'T'HH:mm:ss.fffffff'Z'", Zone::Utc); }

int WeekdayOf(UtcTicks time, Zone zone) {
  const auto days = std::chrono::floor<std::chrono::days>(Ticks(InZone(time, zone)));
  return static_cast<int>(std::chrono::weekday(firstDay + days).c_encoding());
}

}  // namespace runtime
