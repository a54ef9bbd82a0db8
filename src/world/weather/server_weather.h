#pragma once

#include "state/world/weather.h"
#include "world/weather/world_climate.h"

namespace orvessa {

// The server's weather forecast, and the clock synchronized with it.
class ServerWeather {
 public:
  explicit ServerWeather(const Clock& clock) : clock(clock) {}

  // Returns whether this is a weather packet. After a DataError the previous timeline and clock stay.
  bool Apply(ByteSpan packet, double ageSeconds);
  void Reset();

  // Replaces everything except the zone. Returns false when the timeline does not cover that time.
  bool TryAt(UtcTicks utc, WorldClimate::Weather& weather) const;
  UtcTicks UtcNow() const { return clock.Utc() + clockOffset; }

  bool Active() const { return active; }
  // Changes with every new timeline, and with Reset.
  int Generation() const { return generation; }
  int AreaId() const { return active ? current.areaId : 0; }
  int Revision() const { return active ? current.revision : 0; }
  float SnowCover() const { return current.snowCover; }
  float Snowfall() const { return current.snowfall; }

 private:
  const Clock& clock;
  WeatherTimeline current;
  bool active = false;
  UtcTicks clockOffset = 0;
  int generation = 0;
};

}  // namespace orvessa
