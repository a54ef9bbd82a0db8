#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "measure/base.h"
#include "runtime/clock.h"
#include "state/world/weather_traits.h"

namespace orvessa {

enum class ClimateZone { Hot, Warm, Temperate, Cool, Cold };

inline constexpr UtcTicks TicksPerMinute = 60 * TicksPerSecond;
double SecondsSince1970(UtcTicks utc);
double MinutesOfDay(UtcTicks utc);

// The weather when the server provides none. It depends only on date and tile, so it is the same for all players. A
// tile's number is its column times 100 plus its row.
class WorldClimate {
 public:
  static constexpr int RegionTiles = 3;  // blocks of this many by this many tiles have the same weather
  static constexpr int DayMinutes = 1440;

  struct Segment {
    int start, end;  // minutes of the day; `end` is exclusive
    WeatherKind kind;
    float intensity;
    bool operator==(const Segment&) const = default;
  };
  struct DayKey {
    int day;  // since the beginning of 2000
    int regionX, regionY;
    ClimateZone zone;
    auto operator<=>(const DayKey&) const = default;
  };
  struct Weather {
    bool IsWet() const { return TraitsOf(kind).falling == Falling::Drops; }
    bool IsSnow() const { return TraitsOf(kind).falling == Falling::Flakes; }
    float Overcast() const;

    WeatherKind kind = WeatherKind::Clear;
    float intensity = 0;
    ClimateZone zone = ClimateZone::Temperate;
    float winter = 0;
  };

  static int BlockColumn(int tile) { return tile / (100 * RegionTiles); }
  static int BlockRow(int tile) { return tile % 100 / RegionTiles; }
  static ClimateZone ZoneOf(int tile);
  static float Winter(UtcTicks utc);
  // Intensity of precipitation, which swells and ebbs; `start` puts neighbouring segments out of step.
  static float Breathe(double minutes, int start, WeatherKind kind, float intensity);
  static std::vector<Segment> Build(DayKey key, float winter);
  static float SnowFloor(ClimateZone zone, float winter);
  static float SnowStep(float cover, const Weather& weather, float minutes);

  Weather At(UtcTicks utc, int tile);
  Segment SegmentAt(UtcTicks utc, int tile, ClimateZone zone);
  // The result is valid until the next call.
  std::span<const Segment> Day(UtcTicks utc, int tile, ClimateZone zone);
  // Snow cover left by the last twelve hours.
  float SnowCoverAt(UtcTicks utc, int tile);
  std::string DaySummary(UtcTicks utcDay, int tile);

 private:
  std::map<DayKey, std::vector<Segment>> days;
};

}  // namespace orvessa
