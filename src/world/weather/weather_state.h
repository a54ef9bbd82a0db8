#pragma once

#include "engine/math.h"
#include "settings/base.h"
#include "world/weather/world_climate.h"

namespace orvessa {

// The weather as it is shown. Amounts run from 0 to 1.
struct WeatherState {
  // Wetness of the ground under the open sky; none indoors.
  float ShownWetness() const { return wetness * cover; }

  bool active = false, fromServer = false;
  ClimateZone zone = ClimateZone::Temperate;
  int region = 0;  // one for each block of tiles and zone
  WeatherKind kind = WeatherKind::Clear;
  float rain = 0;  // any precipitation, snow included
  float blizzard = 0, overcast = 0, wetness = 0, snowCover = 0;
  bool storm = false, snowing = false;
  bool covered = false;    // indoors
  bool sheltered = false;  // under a low roof with open sides
  float cover = 1;         // fades from 1 in the open to 0 indoors
  float flash = 0;
  Vec2 wind{};  // along x and z, in metres a second
};

}  // namespace orvessa
