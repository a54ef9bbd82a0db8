#pragma once

#include <array>
#include <cstdint>

#include "state/world/world_opcodes.h"

namespace orvessa {

struct WeatherTimeline;

// The values are those of the packet.
enum class WeatherKind : std::uint8_t { Clear, Cloudy, Drizzle, Rain, Downpour, Storm, LightSnow, Snow, Blizzard };

// The server's forecast for an area.
struct WeatherProtocol {
  static constexpr int Version = 1, TimelineOpcode = 0x0F10, CapabilityWeather = 1;
  static constexpr int MaxSegments = 64, FlagEvent = 1;

  static bool Is(ByteSpan packet) { return PacketKey(packet) == WorldOpcode::WeatherTimeline; }
  // Returns false for another packet or another version, and then leaves `into` unchanged.
  static bool TryRead(ByteSpan packet, WeatherTimeline& into);
  // Returns `value`, and throws when it is outside 0..1.
  static float Unit(float value, const char* what);
};

struct WeatherSegment {
  std::int64_t startMinute = 0;  // since 1970, UTC
  std::int32_t minutes = 0;
  WeatherKind kind = WeatherKind::Clear;
  std::uint8_t flags = 0;
  float intensity = 0;
  std::int32_t phase = 0;  // a minute of the day that offsets the fluctuation of the intensity
  std::int32_t transitionSeconds = 0;

  std::int64_t EndMinute() const { return startMinute + minutes; }
  bool IsEvent() const { return flags & WeatherProtocol::FlagEvent; }
  bool operator==(const WeatherSegment&) const = default;
};

struct WeatherTimeline {
  std::int32_t areaId = 0, revision = 0;
  std::int64_t serverUtcMillis = 0;
  float winter = 0, snowCover = 0, snowfall = 0;
  int count = 0;  // segments in use; each begins where the one before it ends
  std::array<WeatherSegment, WeatherProtocol::MaxSegments> segments;

  bool operator==(const WeatherTimeline&) const = default;
};

}  // namespace orvessa
