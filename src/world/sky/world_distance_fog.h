#pragma once

#include <optional>

#include "engine/render/drawing.h"
#include "world/sky/zone_fog.h"

namespace orvessa {

class WorldSky;
class WorldWeather;

// Applies the fog of the player's tile, modified by weather, haze and water, and the sky behind it.
class WorldDistanceFog {
 public:
  WorldDistanceFog(Drawing& drawing, WorldSky& sky, WorldWeather& weather);
  ~WorldDistanceFog() { Disable(); }

  // Returns the distance beyond which nothing is visible.
  float Tick(Vec3 focus, float seconds, float drawDistance, std::optional<Vec3> eye);
  void Disable();

  bool Active() const { return active; }
  // Distance up to which land is needed: the end of the fog that is being blended in. 0 before the first tick.
  float StreamingFarClip() const { return streamingFarClip; }

  float hazeStrength = 1;  // 0: the fog only hides the edge of the world
  ZoneFog zones = ZoneFog::Load();

 private:
  Fog Blend(int tile, float seconds);
  Fog UnderWater(Fog fog, std::optional<Vec3> eye, float seconds);
  Fog InWeather(Fog fog) const;
  void Activate();
  void Apply(const Fog& fog);

  Drawing& drawing;
  WorldSky& sky;
  WorldWeather& weather;
  bool active = false;
  Owned<Material> material;
  Ref<Material> previousSky;
  std::optional<int> currentTile;
  Fog current, from, to;
  float blend = 1, underwater = 0, streamingFarClip = 0;
};

}  // namespace orvessa
