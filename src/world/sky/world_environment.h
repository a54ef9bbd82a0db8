#pragma once

#include "engine/engine.h"
#include "world/sky/world_distance_fog.h"
#include "world/sky/world_glows.h"
#include "world/sky/world_lamps.h"
#include "world/sky/world_sky.h"
#include "world/water/world_sea.h"
#include "world/weather/world_motes.h"
#include "world/weather/world_weather.h"

namespace orvessa {

// Everything in the air and on the water around the player, updated in a fixed order.
class WorldEnvironment {
 public:
  WorldEnvironment(Engine& engine, const Clock& clock);

  // Called after the camera has been placed. `focus` is what it looks at. Sets the camera's far plane.
  void Tick(Camera& camera, Vec3 focus);
  // Called while the camera shows something other than the game's world.
  void Disable();

  ServerWeather serverWeather;
  WorldWeather weather;
  WorldMotes motes;
  WorldSky sky;
  WorldDistanceFog fog;
  WorldSea sea;
  WorldGlows glows;
  WorldLamps lamps;

 private:
  void TickMotes(Camera& camera, Vec3 focus);
  float Darkness() const;

  const Frame& frame;
  Drawing& drawing;
};

}  // namespace orvessa
