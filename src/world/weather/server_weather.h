#pragma once

#include "state/world/weather.h"
#include "world/weather/world_climate.h"

namespace orvessa {

// The server's forecast, and the clock that it has set.
class ServerWeather {
 public:
  explicit ServerWeather(const Clock& clock) : clock(clock) {}

  // Whether the packet is the weather's. After a DataError the old timeline and clock stay.
  bool Apply(ByteSpan packet, double ageSeconds);
  void Reset();

  // Replaces all but the zone. False where the timeline says nothing.
  bool TryAt(UtcTicks utc, WorldClimate::Weather& weather) const;
  UtcTicks UtcNow() const { return clock.Utc() + clockOffset; }

  bool Active() const { return active; }
  // Changes with every timeline, and when it is forgotten.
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
