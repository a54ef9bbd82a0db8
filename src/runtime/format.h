#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>

#include "runtime/clock.h"
#include "runtime/culture.h"
#include "runtime/text_numbers.h"

namespace runtime {

// Replaces placeholders of the form {index,width:format}: "{0:00}:{1:00} · {2,8:N0}". `{{` and `}}` are literal braces;
// a negative width pads on the right. A bad pattern or a missing argument is a FormatError.
std::string FormatList(const Culture& culture, std::string_view pattern, std::span<const Value> arguments);

template <class... A>
std::string Format(const Culture& culture, std::string_view pattern, const A&... arguments) {
  const std::array<Value, sizeof...(A)> values{Value(arguments)...};
  return FormatList(culture, pattern, values);
}

enum class Zone { Local, Utc };

// yyyy yy MM dd HH mm ss, f to fffffff, zzz; a single M, d, H, m or s has no leading zero. What is in single quotes,
// and any other character, stands for itself. Empty outside the years 1 to 9999.
std::string FormatTime(UtcTicks time, std::string_view pattern, Zone zone = Zone::Local);
// The time in UTC, as in reports and records: 2026-03-01T07:05:09.0123456Z.
std::string RoundTripTime(UtcTicks time);
// Sunday is 0.
int WeekdayOf(UtcTicks time, Zone zone = Zone::Local);

}  // namespace runtime
