/*
 * Decodes a forecast into a timeline, and throws when a value is out of range or the segments do
 * not join up. The caller's timeline is assigned after the last check, so a failing packet leaves
 * it untouched.
 */
#include "state/world/weather.h"

#include "runtime/text.h"
#include "state/packet_checks.h"
#include "state/world/weather_traits.h"

namespace orvessa {

namespace {

constexpr int LastPhase = 1439;

WeatherSegment ReadSegment(WireReader& reader) {
  WeatherSegment segment;
  // Read as unsigned before it is widened, so minutes from 2147483648 on do not turn negative.
  segment.startMinute = static_cast<std::uint32_t>(reader.D());
  segment.minutes = reader.H();
  segment.kind = WeatherKind(reader.C());
  segment.flags = reader.C();
  segment.intensity = WeatherProtocol::Unit(reader.F32(), "intensity");
  segment.phase = reader.H();
  segment.transitionSeconds = reader.H();
  Demand(segment.minutes > 0 && int(segment.kind) < WeatherKindCount && segment.phase <= LastPhase,
         "Bad weather segment");
  return segment;
}

}  // namespace

float WeatherProtocol::Unit(float value, const char* what) {
  // Written as a negation so that NaN, for which both comparisons are false, is rejected too.
  if (!(value >= 0 && value <= 1)) throw DataError(Concat("Weather ", what, " out of range"));
  return value;
}

bool WeatherProtocol::TryRead(ByteSpan packet, WeatherTimeline& into) {
  if (!Is(packet)) return false;
  WireReader reader = BodyOf(packet);
  if (reader.C() != Version) return false;
  WeatherTimeline next;
  next.areaId = reader.D();
  next.revision = reader.D();
  next.serverUtcMillis = reader.Q();
  next.winter = Unit(reader.F32(), "winter");
  next.snowCover = Unit(reader.F32(), "snow cover");
  next.snowfall = reader.F32();
  Demand(IsMagnitude(next.snowfall), "Weather snowfall out of range");
  next.count = reader.C();
  Demand(next.count <= MaxSegments, "Too many weather segments");
  for (int i = 0; i < next.count; ++i) {
    next.segments[i] = ReadSegment(reader);
    // A segment of 30 minutes from minute 1000 must be followed by one from 1030; gaps and
    // overlaps both fail.
    Demand(i == 0 || next.segments[i].startMinute == next.segments[i - 1].EndMinute(),
           "Weather segments not contiguous");
  }
  reader.End();
  into = next;
  return true;
}

}  // namespace orvessa
