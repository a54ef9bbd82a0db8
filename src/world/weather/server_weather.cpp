/*
 * Holds the server's latest timeline together with the offset from the local clock to the
 * server's. Apply replaces both, and TryAt finds the segment for a minute.
 */
#include "world/weather/server_weather.h"

#include <cmath>

#include "runtime/errors.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

constexpr std::int64_t EndOf2200Millis = 7'289'654'400'000;
constexpr UtcTicks TicksPerMillisecond = TicksPerSecond / 1000;

}  // namespace

bool ServerWeather::Apply(ByteSpan packet, double ageSeconds) {
  if (!WeatherProtocol::Is(packet)) return false;
  WeatherTimeline next;
  // A weather packet that can't be read still counts as handled, and changes nothing.
  if (!WeatherProtocol::TryRead(packet, next)) return true;
  if (next.serverUtcMillis < 0 || next.serverUtcMillis >= EndOf2200Millis) throw DataError("Weather time out of range");
  current = next;
  const auto waited = TruncateTo<UtcTicks>(std::max(ageSeconds, 0.0) * TicksPerSecond);
  // The time the packet waited is added: stamped 10 seconds and aged 2, it means that the server's
  // clock now shows 12.
  clockOffset = FromUnix(0) + current.serverUtcMillis * TicksPerMillisecond + waited - clock.Utc();
  active = true;
  ++generation;
  return true;
}

void ServerWeather::Reset() {
  if (!std::exchange(active, false)) return;
  clockOffset = 0;
  current.count = 0;
  ++generation;
}

bool ServerWeather::TryAt(UtcTicks utc, WorldClimate::Weather& weather) const {
  const auto minute = TruncateTo<std::int64_t>(std::floor(SecondsSince1970(utc) / 60));
  for (const WeatherSegment& segment : std::span(current.segments).first(current.count)) {
    // Relies on segments in order of their start: once one begins later, none after it can match.
    if (minute < segment.startMinute) break;
    if (minute >= segment.EndMinute()) continue;
    weather.kind = segment.kind;
    weather.intensity = WorldClimate::Breathe(MinutesOfDay(utc), segment.phase, weather.kind, segment.intensity);
    weather.winter = current.winter;
    return true;
  }
  return false;
}

}  // namespace orvessa
